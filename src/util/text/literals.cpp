#include "util/text/literals.h"

#include "util/text/numbers.h"
#include "util/text/parts.h"
#include "util/text/quote.h"
#include "util/values/adotype.h"
#include "util/values/date.h"
#include "util/values/number.h"
#include "util/values/value.h"

#include <QLocale>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

/// Returns a number as an SQL literal. For a whole-number field the decimals are cut off, not
/// rounded.
QString NumberLiteral(QString text, bool whole) {
    // In "1.5E3" the part before the decimal sign would be a different number.
    if (whole && !text.contains(u'E', Qt::CaseInsensitive))
        text = TrimAtAnyOf(text, true, {u","_s, u"."_s});
    bool isExact = false;
    // Reads 64-bit integers exactly, since keys can be too long for a double.
    const qlonglong exact = text.toLongLong(&isExact);
    if (isExact)
        return QString::number(exact);
    const std::optional<double> number = Values::ReadNumber(text);
    if (!number)
        return u"NULL"_s;
    return QString::number(whole ? std::trunc(*number) : *number, 'f',
                           QLocale::FloatingPointShortest);
}

QString DateLiteral(const QVariant& value) {
    const QDateTime date =
        value.typeId() == QMetaType::QDateTime
            ? value.toDateTime()
            : Values::ReadDate(Values::ToText(value).simplified()).value_or(QDateTime());
    if (!date.isValid())
        return u"NULL"_s;
    const bool hasTime = date.time() >= QTime(0, 0, 1);
    return date.toString(hasTime ? u"#yyyy-MM-dd HH:mm:ss#" : u"#yyyy-MM-dd#");
}

}  // namespace

QString ToSqlLiteral(const QVariant& value, int adoType, QStringView emptyNumber) {
    const QString text = Values::ToText(value);
    if (text == u"NULL")
        return text;
    if (Ado::IsText(adoType))
        return QuoteValue(text);
    // All digits are written, otherwise `=` would not find the value again.
    if (Ado::IsFractional(adoType) && value.typeId() == QMetaType::Double &&
        std::isfinite(value.toDouble()))
        return QString::number(value.toDouble(), 'f', QLocale::FloatingPointShortest);
    if (Ado::IsNumber(adoType))
        return text.isEmpty() ? emptyNumber.toString() : NumberLiteral(text, Ado::IsWhole(adoType));
    if (Ado::IsDate(adoType))
        return DateLiteral(value);
    if (adoType == Ado::Boolean)
        return TextToBoolean(QString(text).replace(u',', u'.')) ? u"1"_s : u"0"_s;
    return adoType == Ado::Unknown && text.isEmpty() ? QString() : u"NULL"_s;
}
