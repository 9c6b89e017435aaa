/*
 * Tells which tables and views there are and which table holds a view's records. Much rests on
 * prefixes: a `tbl` table and a `qdf` view with the same remainder form a pair, and the type of
 * such names is told without asking the database. Most lookups run through `Quietly`, which turns
 * a failure into an empty or false answer; `FindTableOrThrow` is for callers who must tell a
 * failure from a missing table. `DeleteTempTables` changes the database and then refreshes what
 * depends on it.
 */
#include "db/tables/tables.h"

#include "db/currenterror.h"
#include "sql/server/outline.h"
#include "sql/text/clauses.h"
#include "sql/text/likewildcards.h"
#include "sql/text/sqlname.h"
#include "util/text/listedtexts.h"
#include "util/text/patterns.h"
#include "util/text/quote.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

bool IsServiceName(const QString& name) {
    return name.startsWith(u'~') || name.contains(u'_');
}

std::vector<CatalogueTable> AllTables() {
    return Quietly(std::vector<CatalogueTable>(), [] { return CDb::Instance().Cat().Tables(); });
}

// A prefix settles the type even if no such table exists, so this is no test of existence.
QString TypeOf(const QString& name) {
    if (name.startsWith(u"tbl"))
        return u"TABLE"_s;
    if (name.startsWith(u"qdf"))
        return u"VIEW"_s;
    for (const CatalogueTable& each : AllTables())
        if (each.name == name)
            return each.type;
    return {};
}

/// Only a server runs views that our parser can't read.
bool IsUnreadableView(const QString& name, Connection& connection) {
    const SchemaView* view =
        connection.IsOnServer() ? Catalogue(connection).FindView(name) : nullptr;
    return view && !view->query;
}

}  // namespace

// `tblA` gives `qdfA` and the reverse; a name with neither prefix has no pair and gives an empty
// text.
QString PairName(const QString& name) {
    if (name.startsWith(u"tbl"))
        return u"qdf"_s + name.sliced(3);
    return name.startsWith(u"qdf") ? u"tbl"_s + name.sliced(3) : QString();
}

bool TableExists(const QString& name, Connection& connection) {
    return Quietly(false, [&] { return FindTableOrThrow(name, connection); });
}

bool FindTableOrThrow(const QString& name, Connection& connection) {
    const ReadLock lock(connection);
    const Catalogue catalogue(connection);
    // Views come first. One found under another spelling answers false at once, without a look at
    // the tables, because the name must match exactly.
    if (const SchemaView* view = catalogue.FindView(name))
        return view->name == name;
    const SchemaTable* table = catalogue.FindTable(name);
    return table && table->name == name;
}

QString GetCounterpartTable(const QString& name, Connection& connection) {
    const QString pair = PairName(name);
    return TableExists(pair, connection) ? pair : QString();
}

QStringList GetTablesList(const TablesFilter& filter) {
    QStringList tables;
    QStringList views;
    for (const CatalogueTable& each : AllTables()) {
        if (each.type == u"SYSTEM TABLE" || (IsServiceName(each.name) && !filter.service))
            continue;
        if (each.type == u"VIEW" && filter.views)
            views += each.name;
        else if (each.type == u"TABLE" && filter.tables)
            tables += each.name;
    }
    return tables + views;
}

// The caption comes from a function so that it is looked up only for items that show it.
QString ItemText(const QString& name, TableItem item, const std::function<QString()>& captionOf) {
    switch (item) {
        case TableItem::Caption:
            return captionOf();
        case TableItem::CaptionAndName:
            return NamedItem(captionOf(), name);
        default:
            return name;
    }
}

QStringList GetTablesCollection(const TablesFilter& filter, TableItem item,
                                const QStringList& excluded) {
    std::vector<std::pair<QString, QString>> tables;
    for (const QString& table : GetTablesList(filter))
        if (!IsLikeAny(table, true, excluded))
            tables.emplace_back(CDb::Instance().GetTableCaption(table, true), table);
    // "qdf" comes before "tbl": a view shows the patient's name where its table has a number.
    std::ranges::sort(tables, [](const auto& left, const auto& right) {
        const int captions = Values::compareText(left.first, right.first);
        return captions ? captions < 0 : left.second < right.second;
    });
    QStringList items;
    for (const auto& [caption, table] : tables)
        items += ItemText(table, item, [&] { return caption; });
    return items;
}

QString GetDbObjectType(const QString& name, bool russian) {
    const QString type = TypeOf(name);
    if (russian && type == u"TABLE")
        return u"таблица (TABLE)"_s;
    if (russian && type == u"VIEW")
        return u"представление (VIEW)"_s;
    return type;
}

QString GetBaseTable(const QString& name, Connection& connection) {
    if (name.isEmpty())
        return {};
    const QString bare = RemoveEnclosing(name, u"[", u"]");
    const QString pair =
        bare.startsWith(u"qdf") ? GetCounterpartTable(bare, connection) : QString();
    // An existing pair settles the matter before the query is described: `qdfA` belongs to `tblA`
    // even if its FROM begins with another table.
    if (!pair.isEmpty())
        return pair;
    return Quietly(QString(), [&] {
        const QStringList tables =
            connection.Describe(u"SELECT * FROM "_s + QuoteName(bare)).tables;
        if (!IsUnreadableView(bare, connection))
            return tables.value(0);
        // The server tells where each column comes from, but not which table stands first.
        const QString first = GetSqlSourceTable(OutlineAsJet(Catalogue(connection).ViewText(bare)));
        // The first source may itself be a view, so the search goes on from there. A source with
        // the view's own name would recurse endlessly and gives an empty text instead.
        return Values::SameText(first, bare) ? QString() : GetBaseTable(first, connection);
    });
}

bool IsSameBaseTable(const QString& name, const QString& otherName) {
    const QString table = GetBaseTable(name);
    // Two unknown names both have an empty base table and must not count as the same.
    return !table.isEmpty() && table == GetBaseTable(otherName);
}

bool IsUpdatableSource(const QString& sql) {
    return Quietly(false, [&] { return CDb::Instance().Con().Describe(sql).updatable; });
}

bool DeleteTempTables() {
    CDb& db = CDb::Instance();
    CurrentError::Last().Clear();
    bool dropped = false;
    // `service` is needed because names with an underscore, such as `_Tmp1`, are otherwise left
    // out of the list.
    for (const QString& table : GetTablesList({.views = false, .service = true})) {
        if (!table.startsWith(u"#Tmp") && !table.startsWith(u"_Tmp"))
            continue;
        // Each table has its own transaction: the table and its settings go together, and a later
        // failure leaves earlier drops committed.
        dropped |= Step([&] {
            Transaction transaction(db.Con());
            db.Con().Execute(u"DROP TABLE "_s + QuoteName(table));
            // The underscore is a wildcard in LIKE. Unescaped, the pattern for `_Tmp1` would also
            // delete the settings of a table named `aTmp1`.
            db.Con().Execute(u"DELETE FROM tblSettings WHERE SettingName LIKE "_s +
                             QuoteValue(EscapeLike(table) + u".%"_s));
            transaction.Commit();
        });
        db.DeleteAllSettingsInRegistry(table);
    }
    if (dropped) {
        db.SetCompactNeeded(true);
        db.RefreshDictionary();
    }
    return dropped;
}
