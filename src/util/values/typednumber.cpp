/*
 * Reads numbers as people type them, with currency signs, units and separators between thousands,
 * and writes stored numbers for editing. `NumberLook` formats a sample to learn what the field
 * puts around its numbers. `ReadTypedNumber` strips that, refuses what has two meanings, and
 * compares the parsed number with the converted one to notice any loss. `NumberToEdit` is its
 * counterpart and avoids texts that the reader would refuse or misread.
 */
#include "util/values/typednumber.h"

#include "util/values/decimal.h"
#include "util/values/format.h"
#include "util/values/number.h"
#include "util/values/value.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace Values {

namespace {

/// "$ " before a number; "₽", "р.", "руб." or "рублей" behind one.
const QRegularExpression& Currency() {
    // Behind a number the sign must follow a digit, a separator or a blank, so the last letter of
    // some other word isn't cut off as "р".
    static const QRegularExpression currency(
        u"^\\p{Sc} ?|(?<=[\\d., ])(\\p{Sc}|р(уб(л[ьяей]+)?)?\\.?)$"_s,
        QRegularExpression::CaseInsensitiveOption);
    return currency;
}

/// How a field shows its numbers.
struct NumberLook {
    explicit NumberLook(const TypedField& field) {
        // The number 1 serves as a sample: "1,00 кг" gives the unit " кг", and "100%" shows that
        // the field multiplies by a hundred.
        const QString one = Format(1, field.format).simplified();
        unit = one.sliced(one.lastIndexOf(QRegularExpression(u"\\d"_s)) + 1);
        isPercent = unit == u"%" && one.startsWith(u"100");
        isMoney = field.type == Ado::Currency || one.contains(Currency());
    }

    QString unit;  ///< Stands behind each: "%", "р.", " кг".
    bool isPercent = false;
    bool isMoney = false;
};

/// Returns the number as `ReadNumber` takes it, or an empty text when it is none.
QString WithoutGroups(QString number) {
    static const QRegularExpression plain(u"^[-+]?(\\d+([.,]\\d*)?|[.,]\\d+)(E[-+]?\\d+)?$"_s,
                                          QRegularExpression::CaseInsensitiveOption);
    // The back reference demands the same separator throughout and a different one as decimal
    // sign: "1.500,25" becomes "1500,25", but "1.500 000" is refused. `plain` is tried first, so
    // "1.500" keeps its decimal sign.
    static const QRegularExpression grouped(
        u"^[-+]?\\d{1,3}([ .,])\\d{3}(\\1\\d{3})*((?!\\1)[.,]\\d*)?$"_s);
    if (plain.match(number).hasMatch())
        return number;
    const QRegularExpressionMatch groups = grouped.match(number);
    return groups.hasMatch() ? number.remove(groups.captured(1)) : QString();
}

/// "1.500" is one and a half or fifteen hundred. Where there are no thousandths, either may be
/// meant.
bool MayBeThousands(const QString& number, const TypedField& field, const NumberLook& look) {
    // The first digit can't be 0, so "0,500" is never in doubt. Neither is "1500,250", which has
    // four digits before the sign.
    static const QRegularExpression thousands(u"^[-+]?[1-9]\\d{0,2}[.,]\\d{3}$"_s);
    return (look.isMoney || Ado::IsWhole(field.type)) && thousands.match(number).hasMatch();
}

}  // namespace

TypedValue ReadTypedNumber(const QString& text, const TypedField& field) {
    static const QRegularExpression minus(u"^[-−–] ?"_s);
    static const QRegularExpression noDecimals(u"[.,]0*$"_s);
    const NumberLook look(field);
    QString number = text;
    // Makes a hyphen of a dash or a minus sign and drops the blank behind it, as the patterns
    // below know only the hyphen.
    number.replace(minus, u"-"_s);
    const bool hasUnit = !look.unit.isEmpty() && number.endsWith(look.unit, Qt::CaseInsensitive);
    if (hasUnit)
        number = number.chopped(look.unit.size()).trimmed();
    else if (!look.isPercent)
        number = number.remove(Currency()).trimmed();
    // Must come before `WithoutGroups`, which would quietly take "1.500" as one and a half.
    if (MayBeThousands(number, field, look))
        return {
            .problem = u"%1 — это %2 или %3? Введите число без разделителя тысяч."_s.arg(
                text, NumberToText(*ReadNumber(number)), NumberToText(*ReadNumber(number) * 1000))};

    // Without ",00" a whole number can be read by `Convert` with 64 bits instead of through a
    // double. A text that is no number is empty here, and `ReadNumber` refuses it below.
    number = WithoutGroups(number).remove(noDecimals);
    // "35%" becomes "35E-2", which is 0.35. Without the percent sign the number is taken as it is
    // stored.
    if (hasUnit && look.isPercent)
        number += u"E-2"_s;
    const std::optional<double> typed = ReadNumber(number);
    if (!typed)
        return {.problem = u"\"%1\" — не число. Введите, например, %2."_s.arg(
                    text, look.isPercent             ? u"35%"_s
                          : Ado::IsWhole(field.type) ? u"1500"_s
                                                     : u"1500,50"_s)};
    const std::optional<QVariant> value = Convert(number, field.type);
    if (!value)
        return {.problem = u"Число %1 слишком велико для поля \"%2\"."_s.arg(text, field.caption)};
    // `Convert` rounds to what the field can hold, so a difference means lost digits: 1,5 in a
    // whole field becomes 2 and is refused.
    if (value->toDouble() == *typed)
        return {.value = *value};
    return {.problem = (Ado::IsWhole(field.type)
                            ? u"В поле \"%1\" бывают только целые числа."_s
                            : u"В поле \"%1\" не больше четырёх знаков после запятой."_s)
                           .arg(field.caption)};
}

QString NumberToEdit(const QVariant& value, const TypedField& field) {
    const NumberLook look(field);
    const QString text = ToText(value);
    // "1,234" in a money field would be refused as a possible 1234. With a fourth decimal,
    // "1,2340" has one meaning.
    if (MayBeThousands(text, field, look))
        return text + u'0';
    const std::optional<QVariant> share = Convert(value, Ado::Double);
    if (!look.isPercent || !share)
        return text;
    Decimal number(share->toDouble());
    number.MultiplyByHundred();
    const QString percent = NumberToText(number.ToDouble());
    // "%" is read by appending an exponent, and a number can't have two. So a very large or small
    // share is offered as the stored number, without "%".
    return percent.contains(u'E') ? text : percent + u'%';
}

}  // namespace Values
