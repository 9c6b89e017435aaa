#pragma once

#include "util/files/keyedlist.h"

#include <QString>
#include <QStringList>

#include <optional>

// The text formats of a grid's stored layout. Field names may contain blanks. Older texts name a
// column by its index, so the readers take the fields in the order of the query as `columns`.

/// One number for each column, such as its width or its visibility: "ID=430 Phone=2080".
class ColumnNumbers {
public:
    /// Also reads the older format without names: "430 2080".
    static ColumnNumbers FromText(const QString& text, const QStringList& columns = {});
    QString ToText() const;

    void Add(const QString& field, int number) { m_numbers.Add(field, number); }
    /// Returns no value for a field that is not listed.
    std::optional<int> Of(const QString& field) const;
    bool IsEmpty() const { return m_numbers.Count() == 0; }
    auto begin() const { return m_numbers.begin(); }
    auto end() const { return m_numbers.end(); }

private:
    KeyedList<int> m_numbers{Qt::CaseSensitive};
};

/// The order of all columns, including hidden ones: "Phone=1 ID=2".
struct ColumnOrder {
    QStringList fields;  ///< from left to right

    /// Also reads two older formats: each column's position from 0 ("1 0"), and the fields from
    /// left to right ("Phone ID").
    static ColumnOrder FromText(const QString& text, const QStringList& columns);
    QString ToText() const;
};

/// The columns of a grid in the stored formats. An empty part stands for "as it is".
struct GridLayout {
    QString order = {};
    QString visible = {};
    QString widths = {};
    QString merge = {};
};
