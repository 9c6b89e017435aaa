#pragma once

#include <QString>
#include <QStringView>

#include <optional>

namespace Values {

/// Reads as a number: sign, digits, groups divided by blanks or character 160, "," as decimal
/// sign; a single "." is taken too. Exponents as in "1,5E+20" read as well.
std::optional<double> ReadNumber(QStringView text);

/// The leading number of a text: blanks skipped, only "." as decimal sign; "40abc" is 40,
/// "8,25" is 8, none 0.
double Val(QStringView text);

/// Half to even, in the decimal digits that a person sees: 2.675 to two decimals is 2.68.
double Round(double number, int decimals = 0);

/// The double nearest to four decimals: how money is kept.
double RoundMoney(double number);

/// Adds money in whole ten-thousandths: exact up to 500 thousand million.
class MoneySum {
public:
    void Add(double amount);
    double Total() const;
    /// The total by the count, rounded half to even to four decimals.
    double Average(qint64 count) const;

private:
    __extension__ typedef __int128 Wide;
    Wide m_tenThousandths = 0;
};

/// Adds fractions with compensation: ten thousand times 0.1 is 1000.
class CompensatedSum {
public:
    void Add(double number);
    double Total() const;

private:
    double m_sum = 0;
    double m_lost = 0;
};

}  // namespace Values
