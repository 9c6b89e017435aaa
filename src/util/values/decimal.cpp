#include "util/values/decimal.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace Values {

Decimal::Decimal(double finite) : m_negative(finite < 0) {
    if (finite == 0)
        return;
    char text[32];  // "1.2345e-08"
    char* end = std::to_chars(std::begin(text), std::end(text), std::abs(finite),
                              std::chars_format::scientific)
                    .ptr;
    const char* exponent = std::find(std::begin(text), end, 'e');
    m_digits[m_count++] = text[0];
    for (const char* next = text + 2; next < exponent; ++next)
        m_digits[m_count++] = *next;
    // `from_chars` refuses a plus sign. 1234.5 is written as 1.2345e+03, and the increment turns
    // that into 0.12345 times 10 to the power of 4.
    std::from_chars(exponent[1] == '+' ? exponent + 2 : exponent + 1, end, m_point);
    ++m_point;
}

char Decimal::DigitAt(int place) const {
    const int i = m_point - 1 - place;
    return i >= 0 && i < m_count ? m_digits[i] : '0';
}

void Decimal::RoundTo(int decimals) {
    const int kept = m_point + decimals;
    if (kept >= m_count)
        return;
    // Only a 5 that is the last digit is a tie: 2.5 gives 2 and 3.5 gives 4, but 2.51 gives 3.
    const bool tie = kept >= 0 && m_digits[kept] == '5' && kept + 1 == m_count;
    const bool odd = kept > 0 && m_digits[kept - 1] % 2 != 0;
    const bool up = kept >= 0 && (tie ? odd : m_digits[kept] >= '5');
    const char dropped = up ? '9' : '0';
    m_count = std::max(kept, 0);
    // Rounding up carries through nines, and rounding down drops zeros at the end. 9.99 to one
    // decimal loses all its nines and becomes a single 1 with the point moved, which is 10.
    while (m_count > 0 && m_digits[m_count - 1] == dropped)
        --m_count;
    if (up && m_count > 0) {
        ++m_digits[m_count - 1];
    } else if (up) {
        m_digits[m_count++] = '1';
        ++m_point;
    } else if (m_count == 0) {
        m_point = 0;
    }
}

double Decimal::ToDouble() const {
    char text[32];
    char* to = text;
    if (m_negative)
        *to++ = '-';
    *to++ = '0';
    to = std::copy_n(m_digits.begin(), m_count, to);
    *to++ = 'e';
    to = std::to_chars(to, std::end(text), m_point - m_count).ptr;
    double number = 0;
    std::from_chars(text, to, number);
    return m_count == 0 ? 0 : number;
}

}  // namespace Values
