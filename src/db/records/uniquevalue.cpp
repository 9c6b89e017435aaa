#include "db/records/uniquevalue.h"

#include "db/statements.h"
#include "db/tables/fields.h"
#include "sql/sqlname.h"
#include "util/messages.h"
#include "util/text/quote.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// A caption and the name behind it.
QString Named(const QString& caption, const QString& name) {
    return QuoteValue(caption, u'"') + u" ("_s + name + u')';
}

/// Which records they are, as far as they have keys.
QString Keys(const Recordset& rows, const QString& keyField) {
    const qint64 count = rows.RecordCount();
    const bool hasKey = keyField.endsWith(u"ID");
    if (count == 1)
        return hasKey ? u" Код существующей записи %1 = %2."_s.arg(
                            keyField, Values::ToText(rows.ValueAt(1, 0)))
                      : QString();
    const QString text = u" Всего уже таких значений: %1."_s.arg(count);
    if (!hasKey)
        return text;
    constexpr qint64 most = 20;
    QStringList keys;
    for (qint64 row = 1; row <= std::min(count, most); ++row)
        keys += Values::ToText(rows.ValueAt(row, 0));
    return text + u" Коды существующих записей %1: %2."_s.arg(keyField, keys.join(u", ")) +
           (count > most ? u".. (много записей)."_s : QString());
}

}  // namespace

void CheckUniqueValue(const TableSettings& settings, const QString& field, const QString& value,
                      const QVariant& key) {
    constexpr QStringView warns = u"2";
    if (value.isEmpty() || settings.FieldValue(field, u"Unique"_s) != warns)
        return;
    const QString table = settings.Table();
    const QString keyField = GetTableFieldNames(table).value(0);
    QString sql = u"SELECT %1 FROM %2 WHERE %3 = "_s.arg(QuoteName(keyField), QuoteName(table),
                                                         QuoteName(field)) +
                  ValueToSqlForField(value, table, field);
    if (Values::HasValue(key))
        sql += u" AND "_s + QuoteName(keyField) + u" <> "_s +
               ToDbLiteral(key, GetFieldType(table, keyField).type);
    Recordset rows;
    if (!OpenRecordset(rows, sql, {.cursor = Recordset::Static}) || rows.RecordCount() == 0)
        return;
    const QString caption = CDb::Instance().GetTableCaption(table, true, &settings.All());
    Messages::Installed().ShowMessage(
        u"Такое значение "_s + QuoteValue(value, u'"') + u" уже присутствует в таблице "_s +
            Named(caption, table) + u" в поле "_s + Named(CaptionOf(table, field), field) + u'.' +
            Keys(rows, keyField) + u" Проверьте и при необходимости измените введенное значение."_s,
        Messages::Icon::Information, u"Повторяющееся значение"_s);
}
