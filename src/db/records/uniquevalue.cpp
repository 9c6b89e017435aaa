/*
 * Before a save, counts the records of the table that already hold the typed value and, if there
 * are any, shows one message with the count and up to a handful of record names. The same WHERE
 * condition serves the count and the names, so both speak of the same rows. The function returns
 * nothing, so the caller carries on either way.
 */
#include "db/records/uniquevalue.h"

#include "db/records/recordname.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "sql/text/sqlname.h"
#include "util/messages.h"
#include "util/text/literals.h"
#include "util/text/quote.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

/// Returns the sentence that says how many records there are and whose those are that the user may
/// see.
QString DescribeRecords(qint64 count, const QStringList& names) {
    // A count of 7 with five names gives " (записей: 7): a; b; c; d; e и другие". A single record
    // gets no count, and without names only the count remains.
    const QString total = count > 1 ? u" (записей: %1)"_s.arg(count) : QString();
    const QString more = count > names.size() ? u" и другие"_s : QString();
    return names.isEmpty() ? total : total + u": "_s + names.join(u"; ") + more;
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
    // An edited record would otherwise match its own stored value. A new record has no key to
    // leave out.
    if (Values::HasValue(key))
        isSame += u" AND "_s + QuoteName(keyField) + u" <> "_s +
                  ToSqlLiteral(key, GetFieldType(table, keyField).type);
    const QString from = u" FROM "_s + QuoteName(table) + u" WHERE "_s;
    const qint64 count = ExecuteSql(u"SELECT COUNT(1)"_s + from + isSame).value.toLongLong();
    if (count == 0)
        return;
    constexpr int most = 5;
    const QStringList names = NamesOfRecords(table, isSame, field, most);
    const auto quoted = [](const QString& text) { return QuoteValue(text, u'"'); };
    Messages::Installed().ShowMessage(
        u"Значение %1 поля %2 уже есть в таблице %3"_s.arg(
            quoted(value), quoted(CaptionOf(table, field)),
            quoted(CDb::Instance().GetTableCaption(table, true, &settings.All()))) +
            DescribeRecords(count, names) +
            u".\n\nПроверьте и при необходимости измените введенное значение."_s,
        Messages::Icon::Information, u"Повторяющееся значение"_s);
}
