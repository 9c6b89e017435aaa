#include "db/schema/indexes.h"

#include "db/allornothing.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/schema/columns.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "sql/text/sqlname.h"
#include "util/messages.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

std::vector<CatalogueIndex> UniqueIndexes(const QString& table) {
    using Indexes = std::vector<CatalogueIndex>;
    return Quietly(Indexes(), [&] {
        Indexes indexes = CDb::Instance().Cat().Indexes(GetBaseTable(table));
        std::erase_if(indexes, [](const CatalogueIndex& index) { return !index.unique; });
        return indexes;
    });
}

std::vector<CatalogueIndex> DropIndexesOf(const QString& table, const QString& field,
                                          bool uniqueOnly) {
    Catalogue& catalogue = CDb::Instance().Cat();
    std::vector<CatalogueIndex> indexes = catalogue.Indexes(table);
    std::erase_if(indexes, [&](const CatalogueIndex& index) {
        return index.primary || (uniqueOnly && !index.unique) || !index.columns.contains(field);
    });
    for (const CatalogueIndex& index : indexes)
        catalogue.DeleteIndex(table, index.name);
    return indexes;
}

/// Fields that are unique no more hold empty texts again in place of Null.
void RefillFieldsOf(const QString& table, const CatalogueIndex& dropped) {
    for (const QString& field : dropped.columns)
        if (!HasUniqueIndex(table, field))
            Require(SetFieldNullable(table, field, false));
}

/// No window makes a plain index, so the other fields of one keep theirs: sorts rely on it.
void RemakePlainIndex(const QString& table, const QStringList& fields) {
    CDb& db = CDb::Instance();
    const QString name = fields.join(u'_');
    if (fields.isEmpty() ||
        std::ranges::count(db.Cat().Indexes(table), name, &CatalogueIndex::name))
        return;
    QStringList columns;
    for (const QString& field : fields)
        columns += QuoteName(field);
    db.Con().Execute(u"CREATE INDEX %1 ON %2 (%3)"_s.arg(QuoteName(name), QuoteName(table),
                                                         columns.join(u", "_s)));
}

/// Throws when several rows have the same values in all the columns.
void RequireDistinctRows(const QString& table, const QString& index, const QStringList& columns) {
    const QString sql =
        u"SELECT TOP 1 COUNT(*) FROM %1 WHERE %2 IS NOT NULL GROUP BY %3 HAVING COUNT(*) > 1"_s.arg(
            QuoteName(table), columns.join(u" IS NOT NULL AND "), columns.join(u", "));
    if (CDb::Instance().Con().QueryValue(sql).toInt() > 0)
        throw DbError::Duplicate(index, table);
}

/// What users call an index: its name tells them something only when it joins several fields.
QString Described(const QString& name, bool unique) {
    return (unique ? u"Уникальный индекс"_s : u"Индекс"_s) +
           (name.contains(u'_') ? u' ' + name : QString());
}

}  // namespace

std::optional<CatalogueIndex> FindFieldIndex(const QString& table, const QString& field) {
    const std::vector<CatalogueIndex> indexes = UniqueIndexes(table);
    const auto index = std::find_if(indexes.rbegin(), indexes.rend(),
                                    [&](const auto& each) { return each.columns.contains(field); });
    return index == indexes.rend() ? std::nullopt : std::optional(*index);
}

bool HasUniqueIndex(const QString& table, const QString& field) {
    return FindFieldIndex(table, field).has_value();
}

bool TellsRowsApart(const QString& table, const QString& field) {
    const StoredField stored = GetStoredField(table, field);
    return std::ranges::any_of(UniqueIndexes(stored.table), [&](const CatalogueIndex& index) {
        return index.columns == QStringList(stored.field);
    });
}

QStringList GetUniqueIndexFields(const QString& table, bool exceptId) {
    QStringList fields;
    for (const CatalogueIndex& index : UniqueIndexes(table))
        for (const QString& column : index.columns)
            if (!exceptId || column.compare(u"ID", Qt::CaseInsensitive) != 0)
                fields += column;
    return fields;
}

void AddUniqueIndex(const QString& table, const QStringList& fields) {
    Connection& connection = CDb::Instance().Con();
    Transaction transaction(connection);
    QStringList columns;
    for (const QString& field : fields) {
        Require(SetFieldNullable(table, field, true));
        columns += QuoteName(field);
    }
    // A plain index over the same fields may have the name already.
    QString name = fields.join(u'_');
    for (const CatalogueIndex& index : CDb::Instance().Cat().Indexes(table))
        if (!index.unique && index.name == fields.join(u'_'))
            name += u"_Unique"_s;
    // A server that refuses the index may end the whole transaction, in which the caller still
    // wants to look for the repeated values.
    if (connection.IsOnServer())
        RequireDistinctRows(table, name, columns);
    connection.Execute(u"CREATE UNIQUE INDEX %1 ON %2 (%3) WITH IGNORE NULL"_s.arg(
        QuoteName(name), QuoteName(table), columns.join(u", "_s)));
    transaction.Commit();
}

bool CreateUniqueIndex(const QString& table, const QStringList& fields) {
    Messages& messages = Messages::Installed();
    messages.ShowStatus(u"Создаем уникальный индекс..."_s, 2);
    const bool created = Guarded(false, [&] {
        AddUniqueIndex(table, fields);
        messages.ShowStatus(Described(fields.join(u'_'), true) + u" успешно создан"_s, 2);
        return true;
    });
    messages.ShowStatus(u"Готово"_s);
    return created;
}

std::vector<CatalogueIndex> DropUniqueIndexes(const QString& table, const QString& field) {
    Transaction transaction(CDb::Instance().Con());
    const std::vector<CatalogueIndex> dropped = DropIndexesOf(table, field, true);
    for (const CatalogueIndex& index : dropped)
        RefillFieldsOf(table, index);
    transaction.Commit();
    return dropped;
}

bool DeleteIndex(const QString& table, const QString& field) {
    Messages& messages = Messages::Installed();
    messages.ShowStatus(u"Удаляем индекс..."_s, 2);
    std::vector<CatalogueIndex> dropped;
    const bool deleted =
        AllOrNothing(u"DeleteIndex"_s, [&] { dropped = DropUniqueIndexes(table, field); });
    if (deleted && !dropped.empty())
        messages.ShowStatus(
            Described(dropped.back().name, dropped.back().unique) + u" успешно удален"_s, 2);
    messages.ShowStatus(u"Готово"_s);
    return deleted;
}

void DeleteFieldIndexes(const QString& table, const QString& field) {
    Transaction transaction(CDb::Instance().Con());
    for (CatalogueIndex index : DropIndexesOf(table, field, false)) {
        index.columns.removeAll(field);
        if (index.unique)
            RefillFieldsOf(table, index);
        else
            RemakePlainIndex(table, index.columns);
    }
    transaction.Commit();
}
