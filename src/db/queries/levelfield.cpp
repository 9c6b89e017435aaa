/*
 * Builds the SQL texts behind one tree level, without running them. ValuesSql lists the values
 * that become nodes, and Condition turns one such value back into the filter for its records. With
 * a groupFormat both use the expression from Grouped, so the text compared has the same form as
 * the text listed.
 */
#include "db/queries/levelfield.h"

#include "db/queries/viewquery.h"
#include "db/tables/fields.h"
#include "sql/text/sqlname.h"
#include "util/text/literals.h"
#include "util/text/patterns.h"
#include "util/text/quote.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

QString LevelField::Grouped() const {
    return u"FORMAT(%1, %2)"_s.arg(QuoteName(name), QuoteValue(groupFormat));
}

QString LevelField::ValuesSql(const QString& table, const QString& condition,
                              bool descending) const {
    const QString where = ViewQuery{.table = table, .filters = condition}.Where();
    const QString from =
        u" FROM "_s + QuoteName(table) + (where.isEmpty() ? QString() : u" WHERE "_s + where);
    const QString order = descending ? u" DESC"_s : QString();
    if (groupFormat.isEmpty())
        return u"SELECT DISTINCT "_s + QuoteName(name) + from + u" ORDER BY 1"_s + order;
    // By time: the names of months have no order of their own.
    return u"SELECT "_s + Grouped() + from + u" GROUP BY "_s + Grouped() + u" ORDER BY MIN("_s +
           QuoteName(name) + u')' + order;
}

QString LevelField::Condition(const QVariant& value) const {
    const QString field = QuoteName(name);
    const bool isEmpty = Values::ToText(value).isEmpty();
    // The empty node is left to the tests below, which look at the bare field and not at its
    // formatted text.
    if (!groupFormat.isEmpty() && !isEmpty)
        return Grouped() + u" = "_s + QuoteValue(Values::ToText(value));
    if (Ado::IsText(type))
        // A field that was emptied may hold either.
        return isEmpty ? u"%1 IS NULL OR %1 = ''"_s.arg(field)
                       : field + u" = "_s + QuoteValue(Values::ToText(value));
    return isEmpty ? field + u" IS NULL"_s : field + u" = "_s + ToSqlLiteral(value, type);
}

QString LevelField::NodeText(const QVariant& value) const {
    if (type == Ado::Boolean && value.typeId() == QMetaType::Bool)
        return value.toBool() ? u"Да"_s : u"Нет"_s;
    return Values::ToText(value);
}

bool GroupsDates(const QString& format) {
    const bool isDay = IsLike(format, u"??.??.??", true);
    // "mmmm yyyy" has nine characters and so groups dates. "dd.mm.yy" is shorter still but names a
    // single day, and goes on to the last test.
    if (format.size() < 10 && !isDay)
        return !format.isEmpty();
    const QStringList moments = {u"??.??.???? ??:??"_s, u"??.??.???? ??:??:??"_s,
                                 u"??.??.?? ??:??"_s, u"??.??.?? ??:??:??"_s};
    // "dd.mm.yyyy" has neither comma nor space and gives false. "dd.mm.yyyy hh:nn" has a space but
    // fits a moment, so it gives false too, while "dd mmmm yyyy" gives true.
    return format.contains(u',') || (format.contains(u' ') && !IsLikeAny(format, true, moments));
}
