/*
 * Reads numbers from text, rounds them and adds them up. `ReadNumber` refuses a text that is not a
 * number as a whole, while `Val` reads as far as it can; both fill a buffer for `std::from_chars`.
 * Rounding works on decimal digits. `MoneySum` counts whole ten-thousandths and so adds without
 * drift, and `CompensatedSum` keeps the rounding errors of ordinary doubles apart until the total
 * is asked for.
 */
#include "util/values/number.h"

#include "util/values/decimal.h"
#include "util/values/take.h"

#include <QVarLengthArray>

#include <algorithm>
#include <charconv>
#include <cmath>

using namespace Qt::StringLiterals;

namespace Values {

namespace {

constexpr double TenThousandths = 10'000;

/// A number in the notation of `std::from_chars`.
using Buffer = QVarLengthArray<char, 64>;

/// Moves the leading digits of the text into the buffer and returns their number.
qsizetype TakeDigits(QStringView& text, Buffer& buffer) {
    const qsizetype before = buffer.size();
    for (int digit; (digit = TakeDigit(text)) >= 0;)
        buffer.append(char('0' + digit));
    return buffer.size() - before;
}

std::optional<double> ToDouble(const char* begin, const char* end) {
    double number = 0;
    if (std::from_chars(begin, end, number).ec != std::errc())
        return {};
    return number;
}

}  // namespace

std::optional<double> ReadNumber(QStringView text) {
    text = text.trimmed();
    Buffer buffer;
    if (Take(text, u'-'))
        buffer.append('-');
    else
        Take(text, u'+');

    qsizetype digits = TakeDigits(text, buffer);
    // Groups are read only behind one to three digits, and each needs exactly three: "1 234,5"
    // gives 1234.5, while "1234 567" and "1 23" give no number.
    if (digits > 0 && digits <= 3) {
        while (Take(text, u' ') || Take(text, QChar::Nbsp)) {
            if (TakeDigits(text, buffer) != 3)
                return {};
        }
    }
    if (Take(text, u',') || Take(text, u'.')) {
        buffer.append('.');
        digits += TakeDigits(text, buffer);
    }
    if (digits > 0 && (Take(text, u'E') || Take(text, u'e'))) {
        buffer.append('e');
        if (Take(text, u'-'))
            buffer.append('-');
        else
            Take(text, u'+');
        if (TakeDigits(text, buffer) == 0)
            return {};
    }
    if (digits == 0 || !text.empty())
        return {};
    return ToDouble(buffer.begin(), buffer.end());
}

double Val(QStringView text) {
    Buffer buffer;
    // Blanks are skipped even between digits, so "1 2 kg" gives 12. A comma ends the number.
    for (const QChar character : text) {
        if ("0123456789+-.eE"_L1.contains(character))
            buffer.append(char(character.unicode()));
        else if (!character.isSpace())
            break;
    }
    // `from_chars` refuses a leading plus. In "+-5" it is kept, so that the text gives 0 and not
    // -5.
    const bool plus = buffer.size() > 1 && buffer[0] == '+' && buffer[1] != '-';
    return ToDouble(buffer.begin() + plus, buffer.end()).value_or(0);
}

double Round(double number, int decimals) {
    if (!std::isfinite(number))
        return number;
    // 2.675 is slightly less in binary, yet it rounds as its digits read, to 2.68.
    Decimal decimal(number);
    decimal.RoundTo(std::clamp(decimals, -300, 400));
    return decimal.ToDouble();
}

double RoundMoney(double number) {
    return Round(number, 4);
}

void MoneySum::Add(double amount) {
    // The limit is far above any amount of money, yet low enough that no number of rows can
    // overflow the sum.
    constexpr double Limit = 1e27;
    // NaN would pass through the clamp and cannot become an integer; infinity is cut to the limit.
    if (!std::isnan(amount))
        m_tenThousandths +=
            Wide(std::clamp(std::nearbyint(amount * TenThousandths), -Limit, Limit));
}

double MoneySum::Total() const {
    return double(m_tenThousandths) / TenThousandths;
}

double MoneySum::Average(qint64 count) const {
    if (count <= 0)
        return 0;
    Wide quotient = m_tenThousandths / count;
    const Wide rest = m_tenThousandths % count;
    const Wide twice = 2 * (rest < 0 ? -rest : rest);
    // Rounds half to even: 5 / 2 stays at 2, and 7 / 2 goes from 3 to 4. The direction comes from
    // the sum because the quotient can be 0: -3 / 4 becomes -1.
    if (twice > count || (twice == count && quotient % 2 != 0))
        quotient += m_tenThousandths < 0 ? -1 : 1;
    return double(quotient) / TenThousandths;
}

void CompensatedSum::Add(double number) {
    const double sum = m_sum + number;
    // Recovers what the addition rounded away, starting from the larger operand. 1e16 + 1 leaves
    // the sum at 1e16 and puts 1 into `m_lost`, so adding -1e16 afterwards gives a total of 1.
    if (std::abs(m_sum) >= std::abs(number))
        m_lost += (m_sum - sum) + number;
    else
        m_lost += (number - sum) + m_sum;
    m_sum = sum;
}

double CompensatedSum::Total() const {
    // Once the sum is infinite, `m_lost` is NaN and must be left out.
    return std::isfinite(m_sum) ? m_sum + m_lost : m_sum;
}

}  // namespace Values
