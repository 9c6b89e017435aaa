#pragma once

#include "util/files/keyedlist.h"

#include <QString>
#include <QStringList>

#include <optional>

class GridControl;

// What is stored of the columns of a grid. Names of fields may hold blanks. Older texts tell a
// column by its index, so `columns` are the fields of the grid by theirs.

QStringList FieldsByIndex(const GridControl& grid);

/// A number for each column, be it a width, a flag or a kind: "ID=430 Phone=2080".
class ColumnNumbers {
public:
    /// Older: "430 2080".
    static ColumnNumbers FromText(const QString& text, const QStringList& columns = {});
    QString ToText() const;

    void Add(const QString& field, int number) { m_numbers.Add(field, number); }
    /// Nothing when the field isn't among them.
    std::optional<int> Of(const QString& field) const;
    bool IsEmpty() const { return m_numbers.Count() == 0; }
    auto begin() const { return m_numbers.begin(); }
    auto end() const { return m_numbers.end(); }

private:
    KeyedList<int> m_numbers{Qt::CaseSensitive};
};

/// Where the columns stand, hidden ones too: "Phone=1 ID=2".
struct ColumnOrder {
    QStringList fields;  ///< from left to right

    /// Older: the place of each column from 0, "1 0", or the columns in their order, "Phone ID".
    static ColumnOrder FromText(const QString& text, const QStringList& columns);
    QString ToText() const;

    /// Columns that are not named come last, but the key then first.
    void ApplyTo(GridControl& grid) const;
};
