/*
 * Turns database values into typed cells with Excel number formats. CellFormat translates a
 * field's pattern once, and ToCell then makes a number, a date or a text of each value. A pattern
 * without an Excel counterpart yields no number format, and the values are then written as text
 * formatted by the pattern itself. An empty format is different: it leaves the choice to Excel,
 * except for dates and long numbers, which get a format here.
 */
#include "formats/workbook/cellvalue.h"

#include "util/values/date.h"
#include "util/values/value.h"
#include "util/values/valueformat.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

/// Excel keeps fifteen digits, and from twelve on its default format shows an exponent.
constexpr double SixteenDigits = 1e15;
// The smallest number with twelve digits before the point.
constexpr double TwelveDigits = 1e11;

/// Collects a format, in which what stands for itself is put into quotes.
class FormatText {
public:
    // Flushes the waiting literal before the code, which keeps the order and puts neighbouring
    // literals into one pair of quotes.
    void AddCode(const QString& code) { m_text += TakeQuoted() + code; }
    void AddLiteral(const QString& literal) { m_literal += literal; }
    QString Finish() { return m_text + TakeQuoted(); }

private:
    QString TakeQuoted() {
        QString literal = std::exchange(m_literal, {});
        if (literal.isEmpty())
            return {};
        // A quote inside the literal closes the quotes, stands escaped, and opens them again: a"b
        // becomes "a"\""b".
        return u'"' + literal.replace(u'"', uR"("\"")"_s) + u'"';
    }

    QString m_text;
    QString m_literal;
};

// Returns nothing for a pattern without a digit placeholder.
std::optional<QString> TranslateNumberPattern(QStringView pattern) {
    FormatText format;
    bool hasDigits = false;
    QChar previous;
    while (!pattern.empty()) {
        const QChar character = pattern[0];
        const bool isDigit = "0#"_L1.contains(character);
        // A point or comma is code only beside a placeholder: in "0.0 r." the first is the decimal
        // point and the last is plain text. This must be read before TakeLiteral moves the pattern
        // on.
        const bool nearDigit =
            "0#"_L1.contains(previous) || (pattern.size() > 1 && "0#"_L1.contains(pattern[1]));
        const QString piece = Values::TakeLiteral(pattern);
        if (isDigit || "%;"_L1.contains(character) || (".,"_L1.contains(character) && nearDigit))
            format.AddCode(piece);
        else
            format.AddLiteral(piece);
        hasDigits |= isDigit;
        previous = character;
    }
    return hasDigits ? std::optional(format.Finish()) : std::nullopt;
}

// `previous` holds the last date letter and skips separators, so the minutes in "hh:nn" still see
// the hours and become "hh:mm", while "nn:ss" can't be translated.
std::optional<QString> TranslateDatePattern(QStringView pattern) {
    FormatText format;
    QChar previous;
    bool hasNames = false;
    while (!pattern.empty()) {
        const QChar letter = pattern[0].toLower();
        // Excel has no weeks and quarters, and knows minutes only by the hours before them.
        if ("wq0#"_L1.contains(letter) || (letter == u'n' && previous != u'h'))
            return {};
        if (".: -"_L1.contains(letter) && !previous.isNull()) {
            // The point is escaped to stand for itself: "dd.mm.yyyy" becomes "dd\.mm\.yyyy".
            format.AddCode((letter == u'.' ? u"\\"_s : QString()) + Values::TakeLiteral(pattern));
        } else if ("dmyhns"_L1.contains(letter)) {
            qsizetype length = 1;
            while (length < pattern.size() && pattern[length].toLower() == letter)
                ++length;
            pattern = pattern.sliced(length);
            format.AddCode(QString(length, letter == u'n' ? QChar(u'm') : letter));
            // Three or more letters, as in "mmm" or "dddd", ask for names; a long year doesn't.
            hasNames |= length > 2 && letter != u'y';
            previous = letter;
        } else {
            format.AddLiteral(Values::TakeLiteral(pattern));
        }
    }
    if (previous.isNull())
        return {};
    // The code of Russian, in which months and weekdays are then named on every computer.
    return (hasNames ? u"[$-419]"_s : QString()) + format.Finish();
}

QString DefaultDateFormat(const QDateTime& date, bool isBareTime) {
    static const QString day = uR"(dd\.mm\.yyyy)"_s;
    static const QString time = u"hh:mm:ss"_s;
    static const QString dayAndTime = day + u' ' + time;
    if (isBareTime)
        return time;
    return date.time() == QTime(0, 0) ? day : dayAndTime;
}

}  // namespace

// Nothing means that the pattern can't be expressed in Excel; an empty text means that none was
// set.
std::optional<QString> ToExcelNumberFormat(const QString& pattern, bool forDates) {
    const QString plain = Values::ExpandFormatName(pattern);
    if (plain.isEmpty())
        return QString();
    return forDates ? TranslateDatePattern(plain) : TranslateNumberPattern(plain);
}

// Takes the format by value, since `remove` changes it: "[Red]0.00" is applied as "0.00".
QString FormatAsExcel(const QVariant& value, QString numberFormat) {
    static const QRegularExpression colorOrLanguage(uR"(\[[^\]]*\])"_s);
    return Values::Format(value, numberFormat.remove(colorOrLanguage));
}

CellFormat::CellFormat(int adoType, const QString& pattern)
    : m_type(adoType),
      m_pattern(adoType == Ado::Boolean ? u"Да/Нет"_s : pattern),
      m_numberFormat(ToExcelNumberFormat(pattern, Ado::IsDate(adoType))) {}

// Values whose type doesn't match the field, such as a number that arrives as a string, fall
// through to text.
CellValue CellFormat::ToCell(const QVariant& value) const {
    if (!Values::HasValue(value) || m_type == Ado::LongVarBinary)
        return {};
    if (m_numberFormat && Ado::IsNumber(m_type) && value.typeId() != QMetaType::QString)
        return NumberCell(value);
    if (m_numberFormat && Ado::IsDate(m_type) && value.typeId() == QMetaType::QDateTime)
        return DateCell(value.toDateTime());
    return {m_pattern.Apply(value)};
}

CellValue CellFormat::NumberCell(const QVariant& value) const {
    const double number = value.toDouble();
    // Written as a negation so that NaN, which fails every comparison, becomes text too.
    if (!(std::abs(number) < SixteenDigits))
        return {m_pattern.Apply(value)};
    // With no format set, 123456789012 gets "0" and 123456789012.5 gets "0.0###".
    if (m_numberFormat->isEmpty() && std::abs(number) >= TwelveDigits)
        return {number, number == std::trunc(number) ? u"0"_s : u"0.0###"_s};
    return {number, *m_numberFormat};
}

CellValue CellFormat::DateCell(const QDateTime& date) const {
    const double days = Values::ToDayNumber(date);
    // A day number from 0 up to 1 holds no whole day, so only the time is shown, even at midnight.
    const bool isBareTime = days >= 0 && days < 1;
    return {date,
            m_numberFormat->isEmpty() ? DefaultDateFormat(date, isBareTime) : *m_numberFormat};
}
