#pragma once

#include <array>

namespace Values {

/// A number as the digits that a person sees: those of its shortest text that reads back.
class Decimal {
public:
    explicit Decimal(double finite);

    bool IsNegative() const { return m_negative && m_count > 0; }
    /// The digit that counts 10 to the power of `place`.
    char DigitAt(int place) const;
    /// How many digits stand before and behind the decimal sign.
    int WholeDigits() const { return m_point > 0 ? m_point : 0; }
    int Decimals() const { return m_count > m_point ? m_count - m_point : 0; }

    void MultiplyByHundred() { m_point += m_count > 0 ? 2 : 0; }
    /// Half to even.
    void RoundTo(int decimals);
    double ToDouble() const;

private:
    // 0.ddd times 10 to the power of m_point, without a 0 at either end.
    std::array<char, 17> m_digits;
    int m_count = 0;
    int m_point = 0;
    bool m_negative = false;
};

}  // namespace Values
