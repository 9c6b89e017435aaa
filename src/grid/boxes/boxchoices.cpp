#include "grid/boxes/boxchoices.h"

#include "db/queries/lookupsource.h"
#include "db/schema/linkfields.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "util/values/compare.h"
#include "util/values/value.h"

#include <algorithm>

namespace {

constexpr qsizetype longestList = 32767;

QStringList OwnChoices(const QString& lines) {
    QStringList choices;
    for (const QString& line : lines.split(u'\r'))
        choices += line.section(u'|', 0, 0).remove(u'\n');
    return choices;
}

/// Returns the wanted field, or else the first one that is not a key in front of others.
QString OfferedField(const QStringList& fields, const QString& wanted) {
    if (fields.contains(wanted, Qt::CaseInsensitive))
        return wanted;
    return fields.value(fields.size() > 1 && fields.first() == u"ID" ? 1 : 0);
}

QStringList QueriedChoices(LookupSource lookup) {
    if (lookup.query.isEmpty() && lookup.field.isEmpty())
        lookup.field = OfferedField(GetTableFieldNames(lookup.table), {});
    // A drop-down offers the first column of its query; a checked list may name another.
    const bool picksColumn = lookup.multiple && !lookup.query.isEmpty();
    const QString sql = picksColumn ? lookup.Sql({}) : lookup.ValuesSql();
    const auto rows =
        sql.isEmpty() ? nullptr : GetRecordset(sql, {.cursor = Recordset::ForwardOnly});
    QStringList choices;
    if (!RecordsetIsOpen(rows.get()))
        return choices;
    const int column =
        picksColumn
            ? rows->FieldIndex(OfferedField(GetRecordsetFieldNames(rows.get()), lookup.field))
            : 0;
    for (; !rows->Eof() && choices.size() < longestList; rows->MoveNext())
        choices += Values::ToText(rows->Fields(column).Value());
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
        lookup.texts.isEmpty() ? QueriedChoices(resolved) : OwnChoices(lookup.texts);
    choices.removeAll(QString());
    choices.removeDuplicates();
    if (lookup.sorted)
        std::ranges::sort(choices, [](QStringView left, QStringView right) {
            return Values::compareText(left, right) < 0;
        });
    return choices;
}
