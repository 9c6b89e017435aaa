#pragma once

#include <QString>
#include <QVariant>

class GridControl;
class MyGrid;

// What the commands share that work on the main grid of `owner` and on its sub-tables alike.

/// Where the values of a column are stored, and how a shown row names its record there.
struct ShownField {
    /// The grid's table, or the link table whose fields a many-to-many sub-table also shows.
    QString table;
    QString field;
    /// The index of the key among the fields of the grid's recordset; -1 when it is not there.
    int keyIndex = -1;

    static ShownField Of(const GridControl& grid, const QString& dataField);
};

/// Returns false where the grid only shows its rows, or the user's "Edit" button is switched off.
/// The rights to each record are left to the write.
bool OffersChanges(const MyGrid& owner, const GridControl& grid);

/// Reads the rows again after records were written, and keeps the user's place.
void ShowChangedRecords(MyGrid& owner, GridControl& grid);
/// Reads the rows again and goes to the record with this key, if it is shown.
void ShowNewRecord(MyGrid& owner, GridControl& grid, const QVariant& key);
