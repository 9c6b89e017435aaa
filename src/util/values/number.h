#pragma once

#include <QString>
#include <QStringView>

#include <optional>

namespace Values {

/// Reads a number with an optional sign, "," or a single "." as decimal sign, blanks or character
/// 160 between groups of digits, and an exponent as in "1,5E+20". Returns null for any other text.
std::optional<double> ReadNumber(QStringView text);

/// Returns the number that the text begins with, or 0. Skips blanks and accepts only "." as decimal
/// sign: "40abc" gives 40, and "8,25" gives 8.
double Val(QStringView text);

/// Rounds half to even, by the decimal digits that a person sees: 2.675 becomes 2.68.
double Round(double number, int decimals = 0);

/// Rounds to four decimals, the precision of money fields.
double RoundMoney(double number);

/// Adds money in whole ten-thousandths, so that totals up to 500 thousand million are exact.
class MoneySum {
public:
    void Add(double amount);
    double Total() const;
    /// Returns the total divided by the count, rounded half to even to four decimals.
    double Average(qint64 count) const;

private:
    __extension__ typedef __int128 Wide;
    Wide m_tenThousandths = 0;
};

/// Adds fractions and corrects the rounding errors, so that ten thousand times 0.1 is exactly 1000.
class CompensatedSum {
public:
    void Add(double number);
    double Total() const;

private:
    double m_sum = 0;
    double m_lost = 0;
};

}  // namespace Values
