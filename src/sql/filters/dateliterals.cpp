/*
 * Writes dates as SQL literals. Both functions read the value with DateOf and leave the writing to
 * Literal, so what can't be read becomes NULL in either.
 */
#include "sql/filters/dateliterals.h"

#include "util/text/patterns.h"
#include "util/values/date.h"

using namespace Qt::StringLiterals;

namespace {

std::optional<QDateTime> DateOf(const QVariant& value) {
    if (value.typeId() == QMetaType::QDateTime)
        return value.toDateTime();
    // Numbers are refused, although they could be converted to dates.
    return value.typeId() == QMetaType::QString ? Values::ReadDate(value.toString()) : std::nullopt;
}

QString Literal(const std::optional<QDateTime>& date, QStringView format, QChar quote) {
    // NULL gets no quotes, or it would be taken for a date.
    if (!date || !date->isValid())
        return u"NULL"_s;
    const QString text = date->toString(format);
    return quote.isNull() ? text : quote + text + quote;
}

}  // namespace

QString ToSqlDateLiteral(const QVariant& value, QChar quote) {
    return Literal(DateOf(value), u"yyyy-MM-dd", quote);
}

QString ToSqlDateTimeLiteral(const QVariant& value, QChar quote, bool withSeconds) {
    std::optional<QDateTime> date = DateOf(value);
    const QString text = value.toString().trimmed();
    // The longer form goes first, or the time would be lost: "05.03.2005 14:07:09 AND" gives its
    // first 19 characters, with the time, while 10 would give only the day.
    for (int length : {19, 10}) {
        if (!date && IsLike(text, u"##.##.####*"))
            date = Values::ReadDate(text.left(length));
    }
    return Literal(date, withSeconds ? u"yyyy-MM-dd HH:mm:ss" : u"yyyy-MM-dd HH:mm", quote);
}
