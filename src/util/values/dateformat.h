/*
 * Holds a date pattern as a list of parsed items, so that one object can format many dates without
 * reading the pattern again.
 */
#pragma once

#include "util/values/valueformat.h"

#include <QDateTime>

#include <vector>

namespace Values {

/// Formats dates by a pattern such as "dd.MM.yyyy, ddd".
class DateFormat : public ValueFormat {
public:
    enum Part {
        Literal,
        Day,
        Weekday,
        WeekdayFromSunday,
        Week,
        Month,
        Quarter,
        Year,
        YearOfCentury,
        Hour,
        Minute,
        Second
    };

    // `literal` matters only for the part `Literal`; for the others `name`, if set, takes
    // precedence over `digits`.
    struct Item {
        Part part;
        int digits = 0;
        QString (*name)(int) = nullptr;
        QString literal = {};
    };

    explicit DateFormat(QStringView pattern);

    const std::vector<Item>& Items() const { return m_items; }
    QString ToText(const QDateTime& date) const;
    std::optional<QString> Apply(const QVariant& value) const override;

private:
    std::vector<Item> m_items;
};

}  // namespace Values
