/*
 * Turns the lookup set for a field into queries or a list of values. Of reads the settings; then
 * Sql serves lists of whole rows, ValuesSql single values, and OwnValues the typed list. Both
 * query builders describe the columns of a query before they use it, to learn which one would be
 * offered and whether it is confidential. For rows, a refusal is a condition that matches nothing,
 * so the list keeps its columns; for single values it is an empty text.
 */
#include "db/queries/lookupsource.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/queries/viewquery.h"
#include "db/queries/visiblerows.h"
#include "db/settings/formulalabel.h"
#include "db/settings/tablesettings.h"
#include "db/tables/confidentialfield.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "sql/filters/filtercondition.h"
#include "sql/text/likewildcards.h"
#include "sql/text/selectlist.h"
#include "sql/text/sqlname.h"
#include "util/text/listedtexts.h"
#include "util/text/quote.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// What stands behind FROM, and the condition that keeps hidden rows out.
struct VisibleSource {
    QString from;
    QString condition = {};
};

bool IsConfidential(const Jet::ResultColumn& column) {
    return !column.table.isEmpty() && IsConfidentialField(column.table, column.field);
}

/// Returns the place of the wanted column, or else of the first one that is not the key in front of
/// others.
size_t OfferedColumn(const std::vector<Jet::ResultColumn>& columns, const QString& wanted) {
    // Names are compared as the database does, without regard to how a setting spells their case.
    const auto found = std::ranges::find_if(
        columns, [&](const auto& column) { return Values::SameText(column.name, wanted); });
    if (found != columns.end())
        return size_t(found - columns.begin());
    // The columns ID and City give 1, so City is offered. City and ID give 0, and so does ID
    // alone, since nothing else is left to offer.
    return columns.size() > 1 && columns[0].name == u"ID" ? 1 : 0;
}

/// Returns the lines of an own list. Older lists are separated by "~".
QStringList LinesOf(const QString& texts) {
    // Line feeds go first, so "a\r\nb" and "a\rb" both give two lines. "a~b" is split only when
    // the text has no "\r"; otherwise "~" is part of a value.
    return QString(texts).remove(u'\n').split(texts.contains(u'\r') ? u'\r' : u'~',
                                              Qt::SkipEmptyParts);
}

/// A line may have further cells behind its value.
QString ValueOf(const QString& line) {
    return line.section(u'|', 0, 0);
}

/// A hidden or confidential field is not offered, since choosing would copy its value. A hidden key
/// is, as it only stands for the record.
VisibleSource VisibleTable(const QString& table, const QString& field) {
    // The fallback is true, so a table whose fields cannot be checked offers no rows. Without a
    // set field, the first text field is the one checked for confidentiality.
    const bool offersHidden = Quietly(true, [&] {
        const QString offered = field.isEmpty() ? GetFirstTextField(table) : field;
        if (!offered.isEmpty() && IsConfidentialField(table, offered))
            return true;
        return !field.isEmpty() && IsFieldHidden(table, field) &&
               !Values::SameText(field, KeyFieldOf(table));
    });
    return {QuoteName(table),
            offersHidden ? matchesNothing.toString() : GetRecordsPermissionWhere(table)};
}

QString AsSource(const QString& query) {
    return u'(' + query + u") AS Offered"_s;
}

/// A faulty query stays as it is, so that running it reports the fault.
VisibleSource VisibleQuery(const QString& query, const QString& field) {
    // The query still stands behind FROM, and only the condition empties it.
    const VisibleSource nothing{AsSource(query), matchesNothing.toString()};
    return Quietly(nothing, [&]() -> VisibleSource {
        const QStringList hidden = GetHiddenQueryColumns(query);
        // The record rules are worked into the query itself, which is why the sources returned
        // below need no condition of their own.
        const QString rows = AsSource(WithRecordRules(query));
        const auto columns = CDb::Instance().Con().Describe(query).columns;
        // This looks at the one column whose value would be copied into the cell, by the same
        // choice that ValuesSql makes.
        if (IsConfidential(columns.at(OfferedColumn(columns, field))))
            return nothing;
        if (hidden.isEmpty())
            return {rows};
        QStringList shown;
        for (const Jet::ResultColumn& column : columns)
            if (!hidden.contains(column.name))
                shown += QuoteName(column.name);
        // Without the value column there is nothing to choose. If only Salary is hidden among ID,
        // Name and Salary, the source becomes a SELECT of ID and Name from the query.
        if (shown.isEmpty() || hidden.contains(field, Qt::CaseInsensitive))
            return nothing;
        return {AsSource(u"SELECT %1 FROM %2"_s.arg(shown.join(u", "), rows))};
    });
}

}  // namespace

LookupSource LookupSource::Of(const QString& field, const TableSettings& settings) {
    const QString table = settings.FieldValue(field, u"LookupsTable"_s).trimmed();
    // A labelled formula shares the setting with table names. It goes to `query` and leaves
    // `table` empty, so the two are not set together.
    const std::optional<QString> query = FormulaBehindLabel(table);
    return {.texts = settings.FieldValue(field, u"Lookups"_s),
            .table = query ? QString() : table,
            .query = query.value_or(QString()),
            .field = settings.FieldValue(field, u"LookupsTableField"_s),
            .sorted = settings.IsFieldOn(field, u"SortLookups"_s),
            .onlyListed = settings.IsFieldOn(field, u"DropDownList"_s),
            .multiple = settings.IsFieldOn(field, u"MultipleCheck"_s)};
}

bool LookupSource::IsSecret(const TableSettings& shown) const {
    // A query has no table here and gives false; its columns are checked when its SQL is built.
    if (!texts.isEmpty() || table.isEmpty() || field.isEmpty())
        return false;
    // For the shown table or its pair, the settings already at hand are passed along.
    const bool isOwn = table == shown.Table() || table == PairName(shown.Table());
    return Quietly(
        true, [&] { return IsConfidentialField(table, field, isOwn ? &shown.All() : nullptr); });
}

bool LookupSource::HasColumns() const {
    if (!texts.isEmpty() || multiple)
        return false;
    if (query.isEmpty())
        return !table.isEmpty();
    const std::vector<SelectItem> items = SplitSelectItems(SplitSelectClauses(query).selectList);
    // "SELECT Name" offers a single column, but "SELECT c.*" has one item that can stand for many.
    return items.size() > 1 || (items.size() == 1 && items[0].expression.endsWith(u'*'));
}

QString LookupSource::BaseName() const {
    return query.isEmpty() ? table : GetSqlSourceTable(query);
}

QString LookupSource::Sql(const OfferedRows& wanted) const {
    QString sql = u"SELECT "_s;
    if (wanted.most > 0)
        sql += u"TOP %1 "_s.arg(wanted.most);
    const VisibleSource source =
        query.isEmpty() ? VisibleTable(table, field) : VisibleQuery(query, field);
    sql += u"* FROM "_s + source.from;
    // The caller's condition and the one that hides rows are joined, so a search can narrow the
    // visible rows but not widen them.
    if (const QString where = JoinConditions(wanted.condition, source.condition); !where.isEmpty())
        sql += u" WHERE "_s + where;
    if (const QString order = ViewQuery{.table = table, .sort = wanted.sort}.OrderBy();
        !order.isEmpty())
        sql += u" ORDER BY "_s + order;
    return sql;
}

QString LookupSource::ValuesSql() const {
    return Quietly(QString(), [&] {
        // Columns are described from the plain query; the record rules are added only to the text
        // that is returned.
        const QString all = query.isEmpty() ? u"SELECT * FROM "_s + QuoteName(table) : query;
        const auto columns = CDb::Instance().Con().Describe(all).columns;
        const size_t place = OfferedColumn(columns, field);
        const Jet::ResultColumn& column = columns.at(place);
        if (IsConfidential(column) || GetHiddenQueryColumns(all).contains(column.name))
            return QString();
        // The wanted column is already the first, so the query can run unwrapped and keeps its own
        // order.
        if (!query.isEmpty() && place == 0)
            return WithRecordRules(query);
        // For a query with the columns ID and City this selects City from the query as Offered,
        // which brings the value to the first column where callers read it.
        return WithRecordRules(u"SELECT %1 FROM %2%3"_s.arg(
            QuoteName(column.name), query.isEmpty() ? QuoteName(table) : AsSource(query),
            sorted ? u" ORDER BY 1"_s : QString()));
    });
}

QStringList LookupSource::OwnValues() const {
    QStringList values;
    for (const QString& line : LinesOf(texts))
        values += ValueOf(line);
    if (sorted)
        std::ranges::sort(values, [](QStringView left, QStringView right) {
            return Values::compareText(left, right) < 0;
        });
    return values;
}

QString LookupSource::TextsWith(const QString& value) const {
    // Only the part before "|" is compared, so adding "red" to a list with "Red|1" changes
    // nothing.
    if (OwnValues().contains(ValueOf(value), Qt::CaseInsensitive))
        return texts;
    // The line ends of the list are kept, but a list separated by "~" moves to lines: "a~b" with
    // "c" becomes "a\rb\rc".
    return (LinesOf(texts) << value).join(texts.contains(u"\r\n") ? u"\r\n"_s : u"\r"_s);
}

QString TextCondition(const QString& field, const QString& text, TypedMatch match) {
    // Escaping comes before the "%" is added. A typed "50%" therefore looks for a real percent
    // sign, and only the added one stands for any ending.
    const QString pattern = WithEitherYo(EscapeLike(text));
    return QuoteName(field) + u" LIKE "_s +
           QuoteValue(match == TypedMatch::Beginning ? pattern + u'%' : pattern);
}
