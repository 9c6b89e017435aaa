#pragma once

#include "util/values/decimal.h"
#include "util/values/valueformat.h"

#include <vector>

namespace Values {

/// Formats numbers by a pattern such as "#,##0.00". ";" can separate the patterns for positive
/// numbers, negative numbers and zero.
class NumberFormat : public ValueFormat {
public:
    explicit NumberFormat(QStringView pattern);

    std::optional<QString> Apply(const QVariant& value) const override;

private:
    class Section {
    public:
        /// Removes the section from `pattern`, up to the ";" that ends it.
        explicit Section(QStringView& pattern);

        bool IsEmpty() const { return m_items.empty(); }
        QString ToText(Decimal number) const;

    private:
        struct Item {
            enum Kind { Literal, WholeDigit, DecimalSign, DecimalDigit } kind;
            QString literal = {};
        };

        void AddDigit(bool zero, bool behindSign);

        std::vector<Item> m_items;
        int m_wholePlaces = 0;
        int m_leastWholeDigits = 0;
        int m_decimals = 0;
        int m_leastDecimals = 0;
        int m_percentSigns = 0;
        bool m_groups = false;
    };

    std::vector<Section> m_sections;
};

}  // namespace Values
