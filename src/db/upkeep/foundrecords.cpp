#include "db/upkeep/foundrecords.h"

#include "db/currenterror.h"
#include "db/dictionary.h"
#include "db/schema/design/finding.h"
#include "db/schema/linkfields.h"
#include "db/schema/views.h"
#include "db/settings/subtabledefinition.h"
#include "db/tables/columnorigins.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"
#include "sql/text/clauses.h"
#include "sql/text/sqlname.h"
#include "sql/text/sqltext.h"
#include "util/values/compare.h"
#include "util/values/value.h"

#include <algorithm>
#include <optional>

using namespace Qt::StringLiterals;

namespace {

/// Calls `visit` with each row of a query.
template <class Visit>
void ForEachRow(const QString& sql, const Visit& visit) {
    Recordset rows;
    rows.Open(sql, CDb::Instance().Con(), Recordset::ForwardOnly);
    for (; !rows.Eof(); rows.MoveNext())
        visit(rows);
}

QString Qualified(const QString& qualifier, const QString& field) {
    return QuoteName(qualifier) + u'.' + QuoteName(field);
}

QString ViewCaption(const QString& view) {
    return u"представление \"%1\""_s.arg(CDb::Instance().GetTableCaption(view, true));
}

}  // namespace

FoundRecords::FoundRecords(const StoredField& key) : m_key(key) {
    const QString name = QuoteName(key.field);
    ForEachRow(u"SELECT %1 FROM %2 ORDER BY %1"_s.arg(name, QuoteName(key.table)),
               [&](Recordset& row) { m_oldKeys.push_back(row.Fields(0).Value().toLongLong()); });
    AddViews();
    AddSubTables();
    // A view that can't be read now shows nothing that could change.
    std::erase_if(m_joins, [&](Join& join) {
        return !Quietly(false, [&] {
            join.found = Read(join, false);
            return true;
        });
    });
}

void FoundRecords::RequireSame() const {
    QStringList changed;
    for (const Join& join : m_joins)
        if (Read(join, true) != join.found)
            changed += join.caption;
    changed.removeDuplicates();
    if (!changed.isEmpty())
        throw DesignError(
            {.text = u"Операция отменена, все данные остались прежними: иначе записи оказались бы "
                     u"связаны не со своими записями таблицы \"%1\".\n\nЭти связи нарушились "
                     u"бы:\n%2\n\nОтметьте в списке все поля, в которых хранятся значения поля "
                     u"\"%3\"."_s.arg(CDb::Instance().GetTableCaption(m_key.table, true),
                                      changed.join(u'\n'), m_key.field)});
}

void FoundRecords::AddViews() {
    for (const QString& view : GetTablesList({.tables = false, .service = true})) {
        QString sql = GetViewDefinition(view);
        while (!sql.isEmpty()) {
            const SelectClauses select = SplitSelectClauses(sql);
            // Tables behind a "," are joined by the condition.
            const SqlText from(select.from);
            const bool hasCommas = from.SplitAtCommas(from.All()).size() > 1;
            Add(ViewCaption(view), GetJoinedTables(sql),
                select.from + (hasCommas && !select.where.isEmpty() ? u" WHERE "_s + select.where
                                                                    : QString()));
            // The next SELECT of a UNION.
            const qsizetype next = select.unions.indexOf(u"SELECT"_s, 0, Qt::CaseInsensitive);
            sql = next < 0 ? QString() : select.unions.sliced(next);
        }
        AddSubSelects(view);
    }
}

void FoundRecords::AddSubSelects(const QString& view) {
    const auto isKey = [&](const StoredField& field) {
        return Values::SameText(field.table, m_key.table) &&
               Values::SameText(field.field, m_key.field);
    };
    // A link table has no key, but it still tells how many rows each record finds.
    for (const auto& [first, second] : GetJoinedFields(view))
        if (isKey(first) || isKey(second))
            Add(ViewCaption(view), {{first.table, u"a"_s}, {second.table, u"b"_s}},
                u"%1 AS a INNER JOIN %2 AS b ON %3 = %4"_s.arg(
                    QuoteName(first.table), QuoteName(second.table), Qualified(u"a"_s, first.field),
                    Qualified(u"b"_s, second.field)),
                1);
}

void FoundRecords::AddSubTables() {
    CDb& db = CDb::Instance();
    SettingsList settings;
    Require(TableToDictionary(settings,
                              u"SELECT SettingName, SettingValue FROM tblSettings "
                              u"WHERE SettingName LIKE '%.SubTables'"_s));
    for (const auto& [name, text] : settings) {
        const QString above = name.section(u'.', -2, -2);
        for (const SubTableDefinition& tab : SubTableDefinition::FromText(text)) {
            const QString table = db.GetTableByCaption(tab.table);
            const QString main =
                Qualified(u"a"_s, db.GetFieldByCaptionOrField(above, tab.mainTableField));
            const QString bound =
                Qualified(u"b"_s, db.GetFieldByCaptionOrField(table, tab.boundField));
            QString from = u"%1 AS a INNER JOIN %2 AS b ON %3 = %4"_s.arg(
                QuoteName(above), QuoteName(table), main, bound);
            if (tab.isManyToMany) {
                const MiddleTable links = GetMiddleTableName(above, table);
                const QString other =
                    links.mainField == u"BoundID" ? u"MainTableID"_s : u"BoundID"_s;
                from =
                    u"(%1 AS a INNER JOIN %2 AS c ON %3 = %4) INNER JOIN %5 AS b ON %6 = %7"_s.arg(
                        QuoteName(above), QuoteName(links.table), main,
                        Qualified(u"c"_s, links.mainField), QuoteName(table),
                        Qualified(u"c"_s, other), bound);
            }
            Add(u"подтаблица \"%1\" таблицы \"%2\""_s.arg(db.GetTableCaption(table, true),
                                                          db.GetTableCaption(above, true)),
                {{above, u"a"_s}, {table, u"b"_s}}, from);
        }
    }
}

void FoundRecords::Add(const QString& caption, const std::vector<JoinedTable>& tables,
                       const QString& from, qsizetype fewestKeys) {
    Join join{.caption = caption};
    QStringList keys;
    for (const JoinedTable& table : tables) {
        const QString field = Quietly(QString(), [&] { return KeyFieldOf(table.table); });
        const StoredField stored = GetStoredField(table.table, field);
        if (!GetFieldType(stored.table, stored.field).counter)
            continue;
        keys += Qualified(table.Qualifier(), field) + u" AS k"_s + QString::number(keys.size());
        join.isRenumbered.push_back(Values::SameText(stored.table, m_key.table));
    }
    join.sql = u"SELECT %1 FROM %2"_s.arg(keys.join(u", "), from);
    if (keys.size() >= fewestKeys &&
        std::ranges::find(m_joins, join.sql, &Join::sql) == m_joins.end())
        m_joins.push_back(join);
}

size_t FoundRecords::Read(const Join& join, bool isRenumbered) const {
    size_t sum = 0;
    ForEachRow(join.sql, [&](Recordset& row) {
        size_t hash = 0;
        for (size_t i = 0; i < join.isRenumbered.size(); ++i) {
            const QVariant value = row.Fields(int(i)).Value();
            // An outer join that finds nothing gives Null.
            std::optional<qint64> key;
            if (Values::HasValue(value))
                key = value.toLongLong();
            if (key && join.isRenumbered[i] && !isRenumbered)
                key = std::ranges::lower_bound(m_oldKeys, *key) - m_oldKeys.begin() + 1;
            hash = qHashMulti(hash, key.has_value(), key.value_or(0));
        }
        sum += hash;
    });
    return sum;
}
