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

/// Gives the names of a list's columns. Each type is derived from the name.
struct ListColumns {
    /// The names, separated by blanks: "TurnOn Field Op Value".
    QString names = {};
    /// The columns of the grid that will show the list.
    std::vector<ViewField> gridColumns = {};
};
/// Returns the rows of a text as a list, which is closed if the text is empty. Older texts may
/// separate rows by "~". Columns without names are called "Field0", "Field1" and so on.
std::unique_ptr<Recordset> TextToRecordset(const QString& text, const ListFormat& format = {},
                                           const ListColumns& columns = {});

/// Adds the rows of a text to an open list. What a column can't hold is left out.
void AddTextRowsToRecordset(const QString& text, Recordset& rows, const ListFormat& format = {});

struct RowsTextOptions {
    QString defaultText = {};  ///< Returned when there are no rows.
    /// Keeps only the rows in which this field has the filter value; -1 matches any true value.
    QString filterField = {};
    QVariant filterValue = {};
    /// Keeps only the fields whose names match.
    QString fieldPattern = QStringLiteral("*");
};
QString RecordsetRowsToText(Recordset* rows, const ListFormat& format = {},
                            const RowsTextOptions& options = {});

/// Returns the ADO type for a list's column. `sample` is a value that decides when the name does
/// not.
int GetFieldTypeByName(const QString& name, const QString& sample = {});
int GetColumnFieldType(const ViewField& column);

/// Returns an open, empty list with a field for each column. Without types all fields are texts.
std::unique_ptr<Recordset> CreateRecordsetFromColumns(const std::vector<ViewField>& columns,
                                                      bool withTypes);

struct RecordTextOptions {
    bool skipEmpty = false;
    /// If a table is named here, its captions replace the field names.
    QString captionsOf = {};
    QString separator = QStringLiteral("~");
};
/// Returns the current record as "name|value" items. `selection` is a list of names or a pattern;
/// an empty one selects all fields.
QString GetRecordFieldsText(Recordset* rows, const QString& selection,
                            const RecordTextOptions& options = {});

/// Sorts the numbers and drops repeats: "5, 3, 5, 10" gives "3, 5, 10".
QString SortNumberList(const QString& list);
