#include "db/records/uniquevalue.h"

#include "db/queries/levelvalues.h"
#include "db/queries/viewquery.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/users/rights.h"
#include "sql/text/sqlname.h"
#include "util/messages.h"
#include "util/text/literals.h"
#include "util/text/quote.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

/// A caption and the name behind it.
QString Named(const QString& caption, const QString& name) {
    return QuoteValue(caption, u'"') + u" ("_s + name + u')';
}

/// Returns the sentences that say how many records there are and name those that the user may see.
QString DescribeRecords(qint64 count, const QVariantList& visibleKeys, const QString& keyField) {
    constexpr qsizetype most = 20;
    QStringList keys;
    for (const QVariant& key : visibleKeys.mid(0, most))
        keys += Values::ToText(key);
    const QString total = count > 1 ? u" Всего уже таких значений: %1."_s.arg(count) : QString();
    if (keys.isEmpty())
        return total;
    if (count == 1)
        return u" Код существующей записи %1 = %2."_s.arg(keyField, keys.first());
    return total + u" Коды существующих записей %1: %2."_s.arg(keyField, keys.join(u", ")) +
           (visibleKeys.size() > most ? u".. (много записей)."_s : QString());
}

}  // namespace

void CheckUniqueValue(const TableSettings& settings, const QString& field, const QString& value,
                      const QVariant& key) {
    constexpr QStringView warns = u"2";
    if (value.isEmpty() || settings.FieldValue(field, u"Unique"_s) != warns)
        return;
    const QString table = settings.Table();
    const QString keyField = KeyFieldOf(table);
    QString isSame = QuoteName(field) + u" = "_s + ValueToSqlForField(value, table, field);
    if (Values::HasValue(key))
        isSame += u" AND "_s + QuoteName(keyField) + u" <> "_s +
                  ToSqlLiteral(key, GetFieldType(table, keyField).type);
    const QString from = u" FROM "_s + QuoteName(table) + u" WHERE "_s;
    const qint64 count = ExecuteSql(u"SELECT COUNT(1)"_s + from + isSame).value.toLongLong();
    if (count == 0)
        return;
    QVariantList keys;
    if (keyField.endsWith(u"ID") && !IsFieldHidden(table, keyField))
        keys = FirstColumn(u"SELECT "_s + QuoteName(keyField) + from +
                           ViewQuery{.table = table, .filters = isSame}.Where());
    const QString caption = CDb::Instance().GetTableCaption(table, true, &settings.All());
    Messages::Installed().ShowMessage(
        u"Такое значение "_s + QuoteValue(value, u'"') + u" уже присутствует в таблице "_s +
            Named(caption, table) + u" в поле "_s + Named(CaptionOf(table, field), field) + u'.' +
            DescribeRecords(count, keys, keyField) +
            u" Проверьте и при необходимости измените введенное значение."_s,
        Messages::Icon::Information, u"Повторяющееся значение"_s);
}
