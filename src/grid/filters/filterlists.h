#pragma once

#include <QString>
#include <QStringList>

class GridColumn;
class GridControl;

// These functions fill the drop-down lists of any grid whose rows are conditions. Such a grid has
// the columns "Conj", "Field", "Op" and "Value", and names a field by its caption or its name.

/// The table whose fields the conditions refer to.
struct FilteredTable {
    QString name;
    /// The grid that shows the table, or null. It knows captions that are not in the settings.
    const GridControl* rows = nullptr;

    /// Returns the name of the field with that caption, or the text itself when there is none.
    QString FieldOf(const QString& captionOrName) const;
    /// Returns the captions of the grid's columns, without those of fields hidden from the user.
    QStringList Captions() const;
};

/// Returns false for fields whose values are not listed: pictures, long notes, passwords and fields
/// hidden from the user.
bool HasFilterValues(const QString& table, const QString& field);
/// Returns the distinct values of the field in the records that the user may see. For a date field,
/// phrases such as "Сегодня" come first. Of a very large table only the first records are read.
QStringList FilterValues(const QString& table, const QString& field);

// The following work on the condition in the current row.

void FillFilterFields(GridControl& conditions, const FilteredTable& table);
void FillFilterOperators(GridControl& conditions, const FilteredTable& table);
/// Queries the table, so call it only when the list is needed.
void FillFilterValueList(GridControl& conditions, const FilteredTable& table);
/// Has phrases completed while the user types a value, and nothing else: a typed date would get the
/// time of some record. `typed` is the first character, or empty.
void CompleteDatePhrases(GridColumn& value, const QString& typed, int fieldType);
/// Keeps the cursor out of "Conj" in the first row, which has no condition before it.
void UpdateConjColumn(GridControl& conditions);
