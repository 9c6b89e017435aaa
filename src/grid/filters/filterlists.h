#pragma once

#include <QString>
#include <QStringList>

class GridControl;

// What the cells of a condition offer. Grids whose rows are conditions have the columns "Conj",
// "Field", "Op" and "Value"; a field is named by its caption or its name.

/// Where the conditions look for their fields.
struct FilteredTable {
    QString name;
    /// The grid that shows it: some captions are known to it alone.
    const GridControl* rows = nullptr;

    /// Empty for an empty text.
    QString FieldOf(const QString& captionOrName) const;
    /// Of the fields that the user may see.
    QStringList Captions() const;
};

/// The words that suit a field of that ADO type; none for pictures.
QStringList FilterOperators(int fieldType);

/// Long notes have no list: nobody looks for a whole one.
bool HasFilterValues(const QString& table, const QString& field);
/// What the field holds in the records that the user may see, dates after the phrases for them. Of
/// a long table only the values of its first records.
QStringList FilterValues(const QString& table, const QString& field);

// For the condition in the current row.

void FillFilterFields(GridControl& conditions, const FilteredTable& table);
void FillFilterOperators(GridControl& conditions, const FilteredTable& table);
/// Asks the table: call it when the list is wanted, not when the cursor comes by.
void FillFilterValueList(GridControl& conditions, const FilteredTable& table);
/// The first condition has nothing to be linked to.
void UpdateConjColumn(GridControl& conditions);
