#pragma once

#include "data/recordset.h"
#include "db/recordview.h"

#include <QString>

#include <functional>

// Where the values of references come from. Administrators write SQL and formulas about "the
// current record"; before they run, each reference becomes a literal of its value.

/// Who shows the table or its pair: the context when it does, else an open grid.
const RecordView* GetViewOfTable(const QString& table, const RecordView* context = nullptr);

/// [Price] from the view's current record and [Price_Footer] from the total under that column.
/// Empty without a record. A name that is no field ends it: the rest stays as written.
QString SubstituteRecordValues(const QString& text, const RecordView* view);

/// [tblClients].[Name] from the view of that table, where it stands as a word of its own. Raises
/// when the view has no such field.
QString SubstituteTableFieldValues(const QString& text, const RecordView* context = nullptr);

/// The value side of a record's condition: a single [Name] gives the plain value.
QString SubstituteRecordsetValues(const QString& text, Recordset* rows);

struct FieldReferenceOptions {
    /// Whose current record is meant; without one, the current grid's.
    const RecordView* context = nullptr;
    /// For a statement that stores something: what is unknown or empty is NULL there, not 0.
    bool forStoring = false;
    /// Plain values, for a path.
    bool plainText = false;
};
/// <Name>, a global constant or a field of the context, and <tblClients>.<Name>.
QString ResolveFieldReferences(const QString& text, const FieldReferenceOptions& options = {});

/// Who shows a field of the current table; by default its main grid, else one of its sub-grids.
using ViewOfField = std::function<const RecordView*(const QString& field)>;
/// [tblClients].[Name] or, in a text without such, [Name]. For file names and captions: of a text
/// its first line counts.
QString ResolveRecordFieldReferences(const QString& text, const ViewOfField& viewOf = {});

/// A field of the view's current record, by its name or caption; empty when it has none.
QString GetSourceFieldValue(const RecordView* view, const QString& field, bool asLiteral = false);
