#include "db/queries/levelvalues.h"

#include "db/settings/tablesettings.h"
#include "db/statements.h"
#include "db/users/rights.h"
#include "sql/clauses.h"
#include "sql/likewildcards.h"
#include "sql/sqlname.h"
#include "util/text/match.h"
#include "util/text/trim.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// `source`: a table, or "Формула: " and a query.
QString OfferingSql(const QString& source, const QString& field, bool sorted) {
    const QString query = CutAnyPrefix(source, true, {u"Формула: "_s, u"FORMULA: "_s}).trimmed();
    const QString order = u" ORDER BY 1"_s;
    if (StartsWith(query, u"SELECT "))
        return ConvertLikePatterns(SplitSelectClauses(query).orderBy.isEmpty() ? query + order
                                                                               : query);
    const QString where = GetRecordsPermissionWhere(query);
    return u"SELECT "_s + (field.isEmpty() ? u"*"_s : QuoteName(field)) + u" FROM "_s +
           QuoteName(query) + (where.isEmpty() ? where : u" WHERE "_s + where) +
           (sorted ? order : QString());
}

}  // namespace

QVariantList FirstColumn(const QString& sql) {
    QVariantList values;
    Recordset rows;
    if (OpenRecordset(rows, sql, {.cursor = Recordset::Static, .clientSide = true})) {
        values.reserve(rows.RecordCount());
        for (qint64 row = 1; row <= rows.RecordCount(); ++row)
            values += rows.ValueAt(row, 0);
    }
    return values;
}

QVariantList OfferedValues(const TableSettings& settings, const QString& field) {
    const bool sorted = settings.IsFieldOn(field, u"SortLookups"_s);
    QStringList own = settings.FieldValue(field, u"Lookups"_s).split(u'\r', Qt::SkipEmptyParts);
    if (!own.isEmpty()) {
        if (sorted)
            std::ranges::sort(own, [](const QString& left, const QString& right) {
                return Values::compareText(QStringView(left), QStringView(right)) < 0;
            });
        return {own.begin(), own.end()};
    }
    const QString source = settings.FieldValue(field, u"LookupsTable"_s);
    if (source.isEmpty())
        return {};
    return FirstColumn(
        OfferingSql(source, settings.FieldValue(field, u"LookupsTableField"_s), sorted));
}
