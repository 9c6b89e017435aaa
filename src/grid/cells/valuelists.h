#pragma once

#include "db/cdb.h"

#include <QString>
#include <QStringList>

class GridColumn;
class Recordset;

// What the cells of a column may hold. Each call puts a new list in the place of the old one; how
// it is shown and searched is the matter of `ValueItems`.

void FillColumnValueItems(GridColumn& column, const QStringList& values);
/// "value|shown text", or a value that shows itself. Those without a value are left out.
void FillColumnValueItemsWithDisplay(GridColumn& column, const QStringList& texts);

struct ValueSource {
    QString field = {};  ///< Empty: the first one.
    bool sorted = false;
    /// Offers an empty value first, where the rows have none.
    bool addEmpty = false;
};
/// The current row stays. Of long tables the first 32767 rows.
void FillColumnValueItemsFromRecordset(GridColumn& column, Recordset* rows,
                                       const ValueSource& source = {});
/// Empty when the query fails.
void FillColumnValueItemsFromSql(GridColumn& column, const QString& sql, bool addEmpty = false);

struct FieldChoice {
    /// Users choose by captions. They are what is stored, unless `translate` stores the names.
    bool captions = true;
    bool translate = false;
    bool withId = false;
    bool onlyDates = false;
    /// Those of the table, when they are at hand.
    const SettingsList* settings = nullptr;
};
/// The fields of a table, named by its name or caption, without pictures and those that the user
/// has no right to see.
void FillColumnWithFieldCaptions(GridColumn& column, const QString& table,
                                 const FieldChoice& choice = {});
