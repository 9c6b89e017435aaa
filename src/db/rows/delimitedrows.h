#pragma once

#include "data/recordset.h"
#include "db/recordview.h"

#include <QString>
#include <QVariant>

#include <memory>
#include <vector>

// Small tables that are kept as one text: rules, filters, menu items, permissions. Fields are
// divided by "|", rows by "~", a carriage return or a line end; yes and no are "1" and "0". While
// they are edited they are lists in memory.

struct ListFormat {
    QString fieldSeparator = QStringLiteral("|");
    QString rowSeparator = QStringLiteral("~");
};

/// What a list's columns are called. The type follows from the name.
struct ListColumns {
    /// Divided by blanks: "TurnOn Field Op Value".
    QString names = {};
    /// Those of the grid that will show it.
    std::vector<ViewField> gridColumns = {};
};
/// Opens the rows of a text as a list; in older texts "~" may stand for the row separator. Without
/// names the columns are "Field0", "Field1", .. An empty text gives a closed one.
std::unique_ptr<Recordset> TextToRecordset(const QString& text, const ListFormat& format = {},
                                           const ListColumns& columns = {});

/// Adds the rows of a text to an open list. What a column can't hold is left out.
void AddTextRowsToRecordset(const QString& text, Recordset& rows, const ListFormat& format = {});

struct RowsTextOptions {
    QString defaultText = {};  ///< when there are no rows
    /// Only the rows with this value, -1 standing for any yes.
    QString filterField = {};
    QVariant filterValue = {};
    /// Only the fields with such a name.
    QString fieldPattern = QStringLiteral("*");
};
QString RecordsetRowsToText(Recordset* rows, const ListFormat& format = {},
                            const RowsTextOptions& options = {});

/// The ADO type of a list's column. `sample`: a value, for names that tell nothing.
int GetFieldTypeByName(const QString& name, const QString& sample = {});
int GetColumnFieldType(const ViewField& column);

/// An open list without rows, one field for each column. Without types all of them are texts.
std::unique_ptr<Recordset> CreateRecordsetFromColumns(const std::vector<ViewField>& columns,
                                                      bool withTypes);

struct RecordTextOptions {
    bool skipEmpty = false;
    /// Captions of this table in place of names.
    QString captionsOf = {};
    QString separator = QStringLiteral("~");
};
/// The current record as "name|value" items. `selection`: names, a pattern, or nothing for all.
QString GetRecordFieldsText(Recordset* rows, const QString& selection,
                            const RecordTextOptions& options = {});

/// "5, 3, 5, 10" gives "3, 5, 10".
QString SortNumberList(const QString& list);
