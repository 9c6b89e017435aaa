/*
 * Converts values between the field types of the database, writes them as text and compares them.
 * `Convert` picks a helper by the target type, and most helpers get their number from `ToNumber`.
 * An empty optional means that the value can't be converted or compared, while a missing value
 * converts successfully to Null. `Compare` uses `Convert` to bring a text to the type of the other
 * side, so a change in what `Convert` accepts also changes which values count as equal.
 */
#include "util/values/value.h"

#include "util/values/compare.h"
#include "util/values/date.h"
#include "util/values/dateformat.h"
#include "util/values/number.h"

#include <algorithm>
#include <charconv>
#include <cmath>

using namespace Qt::StringLiterals;

namespace Values {

namespace {

bool IsText(const QVariant& value) {
    return value.typeId() == QMetaType::QString;
}

bool IsWhole(const QVariant& value) {
    return value.typeId() == QMetaType::Int || value.typeId() == QMetaType::LongLong;
}

// The common way from a value to a double: a text goes through `ReadNumber`, Yes is -1, and a date
// is its day number. Bytes give null, as do values that don't convert or aren't finite.
std::optional<double> ToNumber(const QVariant& value) {
    double number = 0;
    bool reads = true;
    switch (value.typeId()) {
        case QMetaType::QString:
            return ReadNumber(value.toString());
        case QMetaType::Bool:
            return value.toBool() ? -1 : 0;
        case QMetaType::QDateTime:
            number = ToDayNumber(value.toDateTime());
            break;
        case QMetaType::QByteArray:
            return {};
        default:
            number = value.toDouble(&reads);
    }
    if (!reads || !std::isfinite(number))
        return {};
    return number;
}

/// Rounds half to even. Texts and integers are read with all 64 bits, which a double can't hold.
std::optional<qint64> ToWhole(const QVariant& value) {
    if (IsWhole(value))
        return value.toLongLong();
    if (IsText(value)) {
        bool whole = false;
        // A text such as "9007199254740993" would lose its last digit as a double. What isn't a
        // plain integer, such as "1,5E3", falls through to `ToNumber`.
        const qint64 number = value.toString().toLongLong(&whole);
        if (whole)
            return number;
    }
    // Infinity stands in for a missing number and fails the range check below, so both cases leave
    // by the same return. The check must precede the cast, which is undefined for numbers outside
    // 64 bits. With the default rounding mode 2.5 gives 2 and 3.5 gives 4.
    const double number = std::nearbyint(ToNumber(value).value_or(HUGE_VAL));
    if (std::abs(number) >= 0x1p63)
        return {};
    return qint64(number);
}

std::optional<QVariant> ConvertToWhole(const QVariant& value, int adoType) {
    const std::optional<qint64> number = ToWhole(value);
    if (!number)
        return {};
    if (adoType == Ado::BigInt)
        return QVariant(qlonglong(*number));
    const int bits = adoType == Ado::TinyInt ? 8 : adoType == Ado::SmallInt ? 16 : 32;
    // With 8 bits the limit is 128, so -128 to 127 fit and 200 is refused rather than cut off.
    const qint64 limit = qint64(1) << (bits - 1);
    if (*number < -limit || *number >= limit)
        return {};
    return QVariant(int(*number));
}

std::optional<QVariant> ConvertToFraction(const QVariant& value, int adoType) {
    const std::optional<double> number = ToNumber(value);
    if (!number || adoType != Ado::Currency)
        return number;
    // A money field holds whole ten-thousandths in 64 bits.
    if (std::abs(*number) >= 0x1p63 / 10'000)
        return {};
    return RoundMoney(*number);
}

// The words are tried first. Another text must be a number, so "0" is No, "5" is Yes, and "abc"
// gives null.
std::optional<QVariant> ConvertToYesNo(const QVariant& value) {
    if (IsText(value)) {
        const QString text = value.toString().trimmed();
        if (SameText(text, u"True") || SameText(text, u"Да"))
            return true;
        if (SameText(text, u"False") || SameText(text, u"Нет"))
            return false;
    }
    const std::optional<double> number = ToNumber(value);
    if (!number)
        return {};
    return *number != 0;
}

std::optional<QVariant> ConvertToDate(const QVariant& value) {
    if (IsText(value))
        return ReadDate(value.toString());
    const std::optional<double> number = ToNumber(value);
    const QDateTime date = FromDayNumber(number.value_or(HUGE_VAL));
    // Yes would otherwise pass as day number -1. A value without a number arrives here as infinity
    // and must come out as an invalid date.
    if (!date.isValid() || value.typeId() == QMetaType::Bool)
        return {};
    return date;
}

// Leaves out the part that says nothing: midnight shows the day alone, and 30.12.1899 shows the
// time alone. Midnight is tested first, so midnight on that very day still gives a text with the
// day.
QString DateToText(const QDateTime& date) {
    static const DateFormat day(u"dd.MM.yyyy");
    static const DateFormat dayAndTime(u"dd.MM.yyyy HH:mm:ss");
    static const DateFormat time(u"HH:mm:ss");
    if (!date.isValid())
        return {};
    if (date.time() == QTime(0, 0))
        return day.ToText(date);
    return date.date() == QDate(1899, 12, 30) ? time.ToText(date) : dayAndTime.ToText(date);
}

/// Returns the type as which a text is read when it is compared with the value.
int TypeBeside(const QVariant& value) {
    switch (value.typeId()) {
        case QMetaType::Bool:
            return Ado::Boolean;
        case QMetaType::QDateTime:
            return Ado::Date;
        default:
            // Whole numbers are included: beside 1 the text "1,5" must stay 1.5 and not be rounded
            // to a whole number.
            return Ado::Double;
    }
}

// Returns 1, 0 or -1 without subtracting, which could overflow for 64-bit integers.
template <class Number>
int Order(Number left, Number right) {
    return int(left > right) - int(left < right);
}

}  // namespace

// Null is a variant that holds a null pointer, and is distinct from an invalid variant, which
// holds nothing. `HasValue` excludes both.
bool IsNull(const QVariant& value) {
    return value.metaType().id() == QMetaType::Nullptr;
}

bool HasValue(const QVariant& value) {
    return value.isValid() && !IsNull(value);
}

QString ToText(const QVariant& value) {
    switch (value.typeId()) {
        case QMetaType::UnknownType:
        case QMetaType::Nullptr:
            return {};
        case QMetaType::Bool:
            return value.toBool() ? u"True"_s : u"False"_s;
        case QMetaType::Double:
            return NumberToText(value.toDouble());
        case QMetaType::QDateTime:
            return DateToText(value.toDateTime());
        default:
            return value.toString();
    }
}

// Writes the number with fifteen digits, reads that back, and then writes the shortest text that
// gives the same double: 0.30000000000000004 becomes 3.00000000000000e-01, then 0.3, then "0,3".
// Infinity and NaN give an empty text.
QString NumberToText(double number) {
    if (!std::isfinite(number))
        return {};
    char text[32];
    // Shows at most fifteen digits, so that 0.1 + 0.2 gives "0,3".
    char* end =
        std::to_chars(std::begin(text), std::end(text), number, std::chars_format::scientific, 14)
            .ptr;
    std::from_chars(std::begin(text), end, number);
    const double size = std::abs(number);
    // Outside this range an exponent is used, as in "1E+15". The limits also keep the plain form
    // well within the 32 characters of the buffer.
    const bool plain = size == 0 || (size >= 1e-7 && size < 1e15);
    // The literal 0 replaces a negative zero, which would be written as "-0".
    end = std::to_chars(std::begin(text), std::end(text), size == 0 ? 0 : number,
                        plain ? std::chars_format::fixed : std::chars_format::scientific)
              .ptr;
    std::replace(text, end, '.', ',');
    std::replace(text, end, 'e', 'E');
    return QString::fromLatin1(text, end - text);
}

std::optional<QVariant> Convert(const QVariant& value, int adoType) {
    if (!HasValue(value))
        return Null();
    if (Ado::IsWhole(adoType))
        return ConvertToWhole(value, adoType);
    if (Ado::IsFractional(adoType))
        return ConvertToFraction(value, adoType);
    if (adoType == Ado::Boolean)
        return ConvertToYesNo(value);
    if (Ado::IsDate(adoType))
        return ConvertToDate(value);
    // Bytes and text don't convert into each other, and `LongVarBinary` takes nothing but bytes.
    // For types that no branch names the value passes unchanged.
    const bool bytes = value.typeId() == QMetaType::QByteArray;
    if (Ado::IsText(adoType) && !bytes)
        return ToText(value);
    if (Ado::IsText(adoType) || (adoType == Ado::LongVarBinary && !bytes))
        return {};
    return value;
}

std::optional<int> Compare(const QVariant& left, const QVariant& right) {
    // A missing value sorts before every present one, and two missing values are equal.
    if (!HasValue(left) || !HasValue(right))
        return int(HasValue(left)) - int(HasValue(right));
    if (IsText(left) && IsText(right))
        return compareText(left.toString(), right.toString());
    // Both sides can't be texts here, and the converted side no longer is one, so the recursion
    // goes one level deep. A text that can't be read as the other side's type makes the result
    // null, which differs from "not equal".
    if (IsText(left)) {
        const std::optional<QVariant> read = Convert(left, TypeBeside(right));
        return read ? Compare(*read, right) : std::nullopt;
    }
    if (IsText(right)) {
        const std::optional<QVariant> read = Convert(right, TypeBeside(left));
        return read ? Compare(left, *read) : std::nullopt;
    }
    // As doubles, large integers that differ by one could come out equal.
    if (IsWhole(left) && IsWhole(right))
        return Order(left.toLongLong(), right.toLongLong());

    // The remaining pairs are compared as numbers, for example a date by its day number. Bytes
    // have no number, so comparing them gives null.
    std::optional<double> leftNumber = ToNumber(left);
    std::optional<double> rightNumber = ToNumber(right);
    if (!leftNumber || !rightNumber)
        return {};
    // Yes is stored as -1, but any number except 0 counts as Yes: [f] = 1 finds the same rows as
    // [f] = True.
    if (left.typeId() == QMetaType::Bool || right.typeId() == QMetaType::Bool) {
        leftNumber = *leftNumber != 0 ? -1 : 0;
        rightNumber = *rightNumber != 0 ? -1 : 0;
    }
    return Order(*leftNumber, *rightNumber);
}

}  // namespace Values
