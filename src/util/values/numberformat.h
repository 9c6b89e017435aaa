#pragma once

#include "util/values/decimal.h"
#include "util/values/valueformat.h"

#include <vector>

namespace Values {

/// Patterns such as "#,##0.00", with a section each for positive and negative numbers and zero
/// when ";" divides them.
class NumberFormat : public ValueFormat {
public:
    explicit NumberFormat(QStringView pattern);

    std::optional<QString> Apply(const QVariant& value) const override;

private:
    class Section {
    public:
        /// Takes the pattern up to the ";" that ends the section.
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
