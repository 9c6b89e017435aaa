/*
 * Finds out before a save whether a unique index would refuse a record, and words the message for
 * the user. For a field with such an index, SameValues builds a condition from the record's
 * values, and the base table is searched with it. A hit is looked up again under the user's record
 * rules, which decides whether Explain may name the other record. The first conflict found ends
 * the search.
 */
#include "db/records/duplicatevalue.h"

#include "db/queries/viewquery.h"
#include "db/records/confidential.h"
#include "db/records/recordname.h"
#include "db/schema/indexes.h"
#include "db/tables/confidentialfield.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/users/rights.h"
#include "sql/text/sqlname.h"
#include "util/text/literals.h"
#include "util/text/quote.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

/// Returns an empty text when one of the values is missing or does not fit its field.
QString LiteralOf(const RecordView& record, const QString& field) {
    const std::optional<ViewField> shown = record.FindField(field);
    // The shown value is converted to the field's type first, so that the literal suits the column
    // it is compared with. A value that doesn't convert counts as missing.
    const auto value = shown ? Values::Convert(shown->value, shown->type) : std::nullopt;
    return value && !Values::ToText(*value).isEmpty() ? ToSqlLiteral(*value, shown->type)
                                                      : QString();
}

QString Explain(const RecordView& record, const DuplicateValue& found, const QStringList& columns) {
    const QString table = record.DbTable();
    const auto quoted = [](const QString& text) { return QuoteValue(text, u'"'); };
    QStringList captions;
    for (const QString& column : columns)
        captions += quoted(CaptionOf(table, column));
    QString text = u"Такие значения полей %1 уже есть"_s.arg(captions.join(u", "));
    // Only a message about a single column quotes the value, and a confidential one is masked. An
    // index over several columns gets just their captions.
    if (columns.size() == 1) {
        const bool isSecret = IsConfidentialField(table, found.field);
        text = u"Значение %1 поля %2 уже есть"_s.arg(
            isSecret ? maskedValue : Values::ToText(record.FindField(found.field)->value),
            captions.first());
    }
    text += u" в таблице "_s + quoted(CDb::Instance().GetTableCaption(table, true));
    // The key is null when the other record is hidden from the user. The message then says that
    // the value exists, but not where.
    if (Values::HasValue(found.key)) {
        const QString repeated = columns.size() == 1 ? found.field : QString();
        const QString name =
            NamesOfRecords(table, KeyCondition(table, found.key), repeated).value(0);
        text += name.isEmpty() ? QString() : u": "_s + name;
    }
    text += u".\n\nВведите другое значение"_s;
    // Only an administrator is told that the uniqueness can be switched off.
    if (IsAdministrator())
        text += u" или отключите \"Уникальные значения\" в свойствах поля"_s;
    return text + u'.';
}

/// Returns the condition for the other records with the same values, or an empty text when there
/// can be none.
QString SameValues(const RecordView& record, const QStringList& columns, const QVariant& key) {
    QStringList parts;
    for (const QString& column : columns) {
        const QString literal = LiteralOf(record, column);
        // One missing value rules out a conflict for the whole index, even if the other columns
        // match.
        if (literal.isEmpty())
            return {};
        parts += QuoteName(column) + u" = "_s + literal;
    }
    // Without this part a saved record would be found as its own duplicate. For key 7 the
    // condition reads like City = 'Rome' AND Year = 2020 AND NOT (ID = 7).
    if (Values::HasValue(key))
        parts += u"NOT (%1)"_s.arg(KeyCondition(record.BaseDbTable(), key));
    return parts.join(u" AND ");
}

}  // namespace

std::optional<DuplicateValue> FindDuplicateValue(const RecordView& record,
                                                 const QStringList& fields, const QVariant& key) {
    Connection& connection = CDb::Instance().Con();
    const QString table = record.DbTable();
    const QString stored = record.BaseDbTable();
    const QString keyField = KeyFieldOf(table);
    for (const QString& field : fields) {
        const std::optional<CatalogueIndex> index = FindFieldIndex(stored, field);
        const QString same = index ? SameValues(record, index->columns, key) : QString();
        if (same.isEmpty())
            continue;
        // The search covers the base table without the user's rules, because the index also counts
        // records that he can't see.
        const QVariant other = connection.QueryValue(u"SELECT TOP 1 %1 FROM %2 WHERE %3"_s.arg(
            QuoteName(KeyFieldOf(stored)), QuoteName(stored), same));
        if (!Values::HasValue(other))
            continue;
        DuplicateValue found{.field = field, .key = Values::Null()};
        // The record is looked up by its stored key in the user's table, where ViewQuery adds his
        // record rules. No row leaves the key null, as does a table without a key field or with a
        // hidden one.
        if (!keyField.isEmpty() && !IsFieldHidden(table, keyField))
            found.key = connection.QueryValue(u"SELECT TOP 1 %1 FROM %2 WHERE %3"_s.arg(
                QuoteName(keyField), QuoteName(table),
                ViewQuery{.table = table, .filters = KeyCondition(table, other)}.Where()));
        found.message = Explain(record, found, index->columns);
        return found;
    }
    return {};
}
