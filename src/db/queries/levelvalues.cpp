/*
 * Gives the values of a field from two sides: those it offers and those its records hold.
 * OfferedValues prefers the field's own list; otherwise OfferingSql turns the set table or query
 * into SQL, and FirstColumn reads it. StoredValuesSql only builds its query and leaves the reading
 * to the caller.
 */
#include "db/queries/levelvalues.h"

#include "db/queries/lookupsource.h"
#include "db/settings/formulalabel.h"
#include "db/settings/tablesettings.h"
#include "db/statements.h"
#include "db/users/rights.h"
#include "sql/fieldtypes.h"
#include "sql/text/clauses.h"
#include "sql/text/likewildcards.h"
#include "sql/text/sqlname.h"
#include "util/text/match.h"

using namespace Qt::StringLiterals;

namespace {

/// `source` is a table or a query, which may have "Формула: " in front.
QString OfferingSql(const QString& source, const QString& field, bool sorted) {
    const QString text = FormulaBehindLabel(source).value_or(source.trimmed());
    if (!StartsWith(text, u"SELECT "))
        return LookupSource{.table = text, .field = field, .sorted = sorted}.ValuesSql();
    // A query that has its own order keeps it, as a second ORDER BY would not be valid.
    const QString order = SplitSelectClauses(text).orderBy.isEmpty() ? u" ORDER BY 1"_s : QString();
    return LookupSource{
        .query = ConvertLikePatterns(text + order), .field = field, .sorted = sorted}
        .ValuesSql();
}

}  // namespace

QVariantList FirstColumn(const QString& sql) {
    QVariantList values;
    Recordset rows;
    // An empty text stands for a column that may not be offered, so nothing is opened for it.
    if (!sql.isEmpty() &&
        OpenRecordset(rows, sql, {.cursor = Recordset::Static, .clientSide = true})) {
        values.reserve(rows.RecordCount());
        // ValueAt counts rows from 1 but columns from 0.
        for (qint64 row = 1; row <= rows.RecordCount(); ++row)
            values += rows.ValueAt(row, 0);
    }
    return values;
}

QVariantList OfferedValues(const TableSettings& settings, const QString& field) {
    const LookupSource lookup = LookupSource::Of(field, settings);
    if (const QStringList own = lookup.OwnValues(); !own.isEmpty())
        return {own.begin(), own.end()};
    const QString source = settings.FieldValue(field, u"LookupsTable"_s);
    return source.isEmpty() ? QVariantList()
                            : FirstColumn(OfferingSql(source, lookup.field, lookup.sorted));
}

QString StoredValuesSql(const QString& table, const FieldShape& field) {
    constexpr int longestValue = 150;
    constexpr int mostRecords = 500'000;
    const QString name = QuoteName(field.name);
    const QString rules = GetRecordsPermissionWhere(table);
    // The limit stands in the inner query, so it bounds the records that are read. Beside the
    // outer DISTINCT it would bound only the number of different values.
    const QString records =
        u"SELECT TOP %1 %2 FROM %3%4"_s.arg(QString::number(mostRecords), name, QuoteName(table),
                                            rules.isEmpty() ? QString() : u" WHERE "_s + rules);
    // A text field of size 255 is read as its first 150 characters, so longer values that begin
    // alike become one. A field of size 100 is read whole.
    const bool mayBeLong =
        IsTextFieldType(field.type) && (IsMemoFieldType(field.type) || field.size > longestValue);
    const QString value =
        mayBeLong ? u"LEFT(%1, %2)"_s.arg(name, QString::number(longestValue)) : name;
    return u"SELECT DISTINCT %1 FROM (%2) AS Records ORDER BY 1"_s.arg(value, records);
}
