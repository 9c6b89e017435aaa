#pragma once

#include "data/recordset.h"
#include "db/recordview.h"

#include <QString>

#include <functional>

// Administrators write SQL and formulas that refer to the current record. These functions replace
// each reference with a literal of its value before the text is run. With `visibleOnly`, which
// texts by the user himself need, a field that is hidden from him does not exist.

/// Returns `context` if it shows the table or its pair, else its own row of that sub-table, else an
/// open grid that does.
const RecordView* GetViewOfTable(const QString& table, const RecordView* context = nullptr);

/// Replaces [Price] with the value in the view's current record and [Price_Footer] with that
/// column's total. Returns an empty text without a record. It stops at a name that is not a field
/// and leaves the rest as written.
QString SubstituteRecordValues(const QString& text, const RecordView* view,
                               bool visibleOnly = false);

/// Replaces [tblClients].[Name], where it stands as a separate word, with the value in that table's
/// view. Throws when the view has no such field.
QString SubstituteTableFieldValues(const QString& text, const RecordView* context = nullptr,
                                   bool visibleOnly = false);

/// Resolves the value side of a record condition. A lone [Name] gives the plain value, not a
/// literal.
QString SubstituteRecordsetValues(const QString& text, Recordset* rows);

struct FieldReferenceOptions {
    /// The view whose current record is meant. Null means the current grid.
    const RecordView* context = nullptr;
    /// Makes unknown and empty values NULL instead of 0, for statements that store them.
    bool forStoring = false;
    /// Inserts plain values instead of literals, as a path needs.
    bool plainText = false;
    bool visibleOnly = false;
};
/// Replaces <Name>, which is a global constant or a field of the context, and <tblClients>.<Name>.
QString ResolveFieldReferences(const QString& text, const FieldReferenceOptions& options = {});

/// Returns the view that shows a field. The default looks in the current main grid, then in its
/// sub-tables.
using ViewOfField = std::function<const RecordView*(const QString& field)>;
/// Replaces [tblClients].[Name] or, in a text without such references, [Name]. It is meant for file
/// names and captions, so only the first line of a value is used.
QString ResolveRecordFieldReferences(const QString& text, const ViewOfField& viewOf = {});

struct FieldValueOptions {
    bool asLiteral = false;
    bool visibleOnly = false;
};
/// Returns a field of the view's current record by name or caption, or an empty text.
QString GetSourceFieldValue(const RecordView* view, const QString& field,
                            const FieldValueOptions& options = {});
