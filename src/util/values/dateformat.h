#pragma once

#include "util/values/valueformat.h"

#include <QDateTime>

#include <vector>

namespace Values {

/// Patterns such as "dd.MM.yyyy, ddd".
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

    explicit DateFormat(QStringView pattern);

    QString ToText(const QDateTime& date) const;
    std::optional<QString> Apply(const QVariant& value) const override;

private:
    struct Item {
        Part part;
        int digits = 0;
        QString (*name)(int) = nullptr;
        QString literal = {};
    };

    std::vector<Item> m_items;
};

}  // namespace Values
