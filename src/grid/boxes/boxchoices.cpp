#include "grid/boxes/boxchoices.h"

#include "db/queries/lookupsource.h"
#include "db/schema/linkfields.h"
#include "db/statements.h"
#include "util/values/compare.h"
#include "util/values/value.h"

#include <algorithm>

namespace {

constexpr qsizetype longestList = 32767;

QStringList QueriedChoices(const LookupSource& lookup) {
    const QString sql = lookup.ValuesSql();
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
    QStringList choices = lookup.texts.isEmpty() ? QueriedChoices(resolved) : lookup.OwnValues();
    choices.removeAll(QString());
    choices.removeDuplicates();
    if (lookup.sorted)
        std::ranges::sort(choices, [](QStringView left, QStringView right) {
            return Values::compareText(left, right) < 0;
        });
    return choices;
}
