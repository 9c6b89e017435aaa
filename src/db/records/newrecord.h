#pragma once

#include "data/recordset.h"
#include "db/recordview.h"
#include "sql/text/selectlist.h"

#include <functional>
#include <optional>

/// Gives each field of the new row that was not assigned its default, marked as automatic, and
/// calls `filled` with its name. Formulas read the record from `view`. A default that does not fit
/// its field is skipped. Throws when the database can't be read.
void FillDefaults(const QString& table, Recordset& rows, const RecordView& view,
                  const std::function<void(const QString& field)>& filled = {});

/// How a row of a sub-table names the record that it belongs to.
struct ParentLink {
    QString parentTable;
    QString parentField;
    QString linkField;  ///< The sub-table's field that holds the value of `parentField`.
};

/// Throws when no parent record has this value any more. Call it inside the transaction that adds
/// the row, so that nobody can delete the parent in between.
void RequireParent(const ParentLink& link, const QVariant& value);

/// A column that shows a text of the record that a foreign key names.
struct JoinedColumn {
    QString column;
    ViewFieldSource source;
};

/// Returns the first such column of the view. Finds only joins to a counter.
std::optional<JoinedColumn> FindJoinedColumn(const QString& view, const Field& foreignKey);

/// Throws when `foreignKey`, a changed field of the view's row, names a joined record that does not
/// exist. Only joins to a counter are tested, since other fields may hold values of their own, and
/// 0 names no record. Call it inside the transaction that writes the row.
void RequireJoinedRecord(const QString& view, const Field& foreignKey);
