#include "grid/boxes/boxchoices.h"

#include "db/queries/lookupsource.h"
#include "db/schema/linkfields.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "sql/text/sqlname.h"
#include "util/values/compare.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype longestList = 32767;

QStringList FirstColumn(const QString& sql) {
    const auto rows =
        sql.isEmpty() ? nullptr : GetRecordset(sql, {.cursor = Recordset::ForwardOnly});
    QStringList choices;
    if (!RecordsetIsOpen(rows.get()))
        return choices;
    for (; !rows->Eof() && choices.size() < longestList; rows->MoveNext())
        choices += Values::ToText(rows->Fields(0).Value());
    return choices;
}

}  // namespace

QStringList ReadChoices(const LookupSource& lookup, const RecordView& record) {
    if (lookup.IsEmpty())
        return {};
    LookupSource resolved = lookup;
    if (!lookup.query.isEmpty())
        resolved.query = GetSqlLinkField(lookup.query, record);
    QStringList choices =
        lookup.texts.isEmpty() ? FirstColumn(resolved.ValuesSql()) : lookup.OwnValues();
    choices.removeAll(QString());
    choices.removeDuplicates();
    if (lookup.sorted)
        std::ranges::sort(choices, [](QStringView left, QStringView right) {
            return Values::compareText(left, right) < 0;
        });
    return choices;
}

QStringList ChoicesBeginning(const LookupSource& lookup, const QString& text, int mostRows) {
    const QString field = lookup.field.isEmpty() ? GetFirstTextField(lookup.table) : lookup.field;
    if (field.isEmpty() || text.isEmpty())
        return {};
    const QString rows = lookup.Sql(
        {.condition = TextCondition(field, text, TypedMatch::Beginning), .most = mostRows});
    return FirstColumn(u"SELECT DISTINCT TOP 100 %1 FROM (%2) AS Offered ORDER BY 1"_s.arg(
        QuoteName(field), rows));
}
