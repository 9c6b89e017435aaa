/*
 * Parses a number pattern once into sections of items and then writes numbers by walking through
 * those items. The constructor hands the same pattern view to one `Section` after another, and
 * each removes its own part up to the ";". `Apply` turns the value into a double, picks the
 * section by its sign and passes it on as a `Decimal`, so that `ToText` scales, rounds and reads
 * digits in decimal.
 */
#include "util/values/numberformat.h"

#include "util/values/take.h"
#include "util/values/value.h"

#include <algorithm>
#include <cmath>

namespace Values {

namespace {

bool IsPlaceholder(QChar character) {
    return character == u'0' || character == u'#';
}

}  // namespace

NumberFormat::NumberFormat(QStringView pattern) {
    // The loop body runs before the test, so even an empty pattern gives one section and `Apply`
    // can rely on `m_sections[0]`.
    do {
        m_sections.emplace_back(pattern);
    } while (Take(pattern, u';'));
}

NumberFormat::Section::Section(QStringView& pattern) {
    bool behindSign = false;
    while (!pattern.empty() && pattern[0] != u';') {
        // "." and "," have a meaning only directly before a placeholder. Elsewhere, as in "0.",
        // and for a second ".", they are literals.
        const bool beforeDigit = pattern.size() > 1 && IsPlaceholder(pattern[1]);
        if (IsPlaceholder(pattern[0])) {
            AddDigit(pattern[0] == u'0', behindSign);
            pattern = pattern.sliced(1);
        } else if (beforeDigit && !behindSign && Take(pattern, u'.')) {
            behindSign = true;
            m_items.push_back({Item::DecimalSign});
        } else if (beforeDigit && Take(pattern, u',')) {
            m_groups = true;
        } else {
            if (pattern[0] == u'%')
                ++m_percentSigns;
            m_items.push_back({Item::Literal, TakeLiteral(pattern)});
        }
    }
}

void NumberFormat::Section::AddDigit(bool zero, bool behindSign) {
    m_items.push_back({behindSign ? Item::DecimalDigit : Item::WholeDigit});
    if (behindSign) {
        ++m_decimals;
        if (zero)
            m_leastDecimals = m_decimals;
    } else {
        ++m_wholePlaces;
        // Places behind the first "0" count too, whichever sign they have: "#,##0" needs one whole
        // digit, "0##" needs three.
        if (zero || m_leastWholeDigits > 0)
            ++m_leastWholeDigits;
    }
}

QString NumberFormat::Section::ToText(Decimal number) const {
    // Scaling comes before rounding, so 0.256 with "0%" becomes 25.6 and then 26.
    for (int i = 0; i < m_percentSigns; ++i)
        number.MultiplyByHundred();
    number.RoundTo(m_decimals);

    QString text;
    text.reserve(24);
    if (number.IsNegative())
        text += u'-';
    int place = std::max(number.WholeDigits(), m_leastWholeDigits);
    const auto writeWholeDigits = [&](int downTo) {
        while (place > downTo) {
            text += QLatin1Char(number.DigitAt(--place));
            // `place` is now the number of whole digits still to come, so 1234567 gets its gaps
            // when 6 and 3 are left.
            if (m_groups && place > 0 && place % 3 == 0)
                text += QChar::Nbsp;
        }
    };
    const int decimals = std::max(number.Decimals(), m_leastDecimals);
    int placesLeft = m_wholePlaces;
    int decimal = 0;
    for (const Item& item : m_items) {
        switch (item.kind) {
            case Item::Literal:
                text += item.literal;
                break;
            case Item::WholeDigit:
                // The first place shows all digits for which the pattern has no places.
                writeWholeDigits(--placesLeft);
                break;
            case Item::DecimalSign:
                // Writes what is left when the pattern has no place before the sign, so ".00"
                // doesn't lose the whole digits of 12.5.
                writeWholeDigits(0);
                if (decimals > 0)
                    text += u',';
                break;
            case Item::DecimalDigit:
                if (++decimal <= decimals)
                    text += QLatin1Char(number.DigitAt(-decimal));
                break;
        }
    }
    return text;
}

std::optional<QString> NumberFormat::Apply(const QVariant& value) const {
    const std::optional<QVariant> converted = Convert(value, Ado::Double);
    if (!converted)
        return {};
    const double number = converted->toDouble();
    const size_t section = number < 0 ? 1 : number == 0 ? 2 : 0;
    if (section == 0 || section >= m_sections.size() || m_sections[section].IsEmpty())
        return m_sections[0].ToText(Decimal(number));
    // These sections get the number without its sign and must bring their own: "0;(0)" shows -5 as
    // "(5)".
    return m_sections[section].ToText(Decimal(std::abs(number)));
}

}  // namespace Values
