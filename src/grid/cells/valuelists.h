#pragma once

#include "db/cdb.h"

#include <QString>
#include <QStringList>

class GridColumn;
class Recordset;

// Each of these replaces the value list of a column. `ValueItems` decides how the list is shown and
// searched.

void FillColumnValueItems(GridColumn& column, const QStringList& values);
/// Each text is "value|shown text" or just a value. Texts without a value are skipped.
void FillColumnValueItemsWithDisplay(GridColumn& column, const QStringList& texts);

struct ValueSource {
    QString field = {};  ///< Empty means the first field.
    bool sorted = false;
    /// Offers an empty value first, where the rows have none.
    bool addEmpty = false;
};
/// Takes at most the first 32767 rows, and does not move the current row.
void FillColumnValueItemsFromRecordset(GridColumn& column, Recordset* rows,
                                       const ValueSource& source = {});
/// Leaves the list empty when the query fails.
void FillColumnValueItemsFromSql(GridColumn& column, const QString& sql, bool addEmpty = false);

struct FieldChoice {
    /// Lists the captions. They are also what is stored, unless `translate` stores the names.
    bool captions = true;
    bool translate = false;
    bool withId = false;
    bool onlyDates = false;
    /// The table's settings, if the caller has already loaded them.
    const SettingsList* settings = nullptr;
};
/// Lists the fields of a table, given by name or caption, except pictures and fields hidden from
/// the user.
void FillColumnWithFieldCaptions(GridColumn& column, const QString& table,
                                 const FieldChoice& choice = {});
