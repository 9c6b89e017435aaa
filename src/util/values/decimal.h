#pragma once

#include <array>

namespace Values {

/// The decimal digits of a number as a person sees them: those of the shortest text that reads back
/// as the same number.
class Decimal {
public:
    explicit Decimal(double finite);

    bool IsNegative() const { return m_negative && m_count > 0; }
    /// Returns the digit that stands for 10 to the power of `place`.
    char DigitAt(int place) const;
    /// Return the number of digits before and behind the decimal sign.
    int WholeDigits() const { return m_point > 0 ? m_point : 0; }
    int Decimals() const { return m_count > m_point ? m_count - m_point : 0; }

    void MultiplyByHundred() { m_point += m_count > 0 ? 2 : 0; }
    /// Rounds half to even.
    void RoundTo(int decimals);
    double ToDouble() const;

private:
    // The value is 0.ddd times 10 to the power of m_point. The digits neither begin nor end with 0.
    std::array<char, 17> m_digits;
    int m_count = 0;
    int m_point = 0;
    bool m_negative = false;
};

}  // namespace Values
