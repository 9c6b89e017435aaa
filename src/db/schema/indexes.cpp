/*
 * Makes, finds and drops the indexes of a table, and keeps its fields in step with them. Fields of
 * a unique index are made nullable, because the index ignores Null while repeated empty texts
 * would clash; when the last unique index over a field goes, the field refuses Null again. These
 * changes run in transactions, so that index and field can't get out of step. Before `DeleteIndex`
 * drops anything, `ReasonToStayUnique` searches the views for joins that rely on the index.
 */
#include "db/schema/indexes.h"

#include "db/allornothing.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/schema/columns.h"
#include "db/schema/views.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "sql/text/fieldscope.h"
#include "sql/text/selectlist.h"
#include "sql/text/sqlname.h"
#include "util/messages.h"
#include "util/values/adotype.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

std::vector<CatalogueIndex> UniqueIndexes(const QString& table) {
    using Indexes = std::vector<CatalogueIndex>;
    // An error while reading gives an empty list, so the questions built on it answer as if there
    // were no unique index.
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
        // The primary key is kept whatever the caller asks. An index over several fields goes even
        // when just one of them is the field.
        return index.primary || (uniqueOnly && !index.unique) || !index.columns.contains(field);
    });
    for (const CatalogueIndex& index : indexes)
        catalogue.DeleteIndex(table, index.name);
    return indexes;
}

/// Fields that are unique no more hold empty texts again in place of Null.
void RefillFieldsOf(const QString& table, const CatalogueIndex& dropped) {
    // Asked after the index is gone: a field that another unique index still covers is left as it
    // is.
    for (const QString& field : dropped.columns)
        if (!HasUniqueIndex(table, field))
            Require(SetFieldNullable(table, field, false));
}

/// No window makes a plain index, so the other fields of one keep theirs: sorts rely on it.
void RemakePlainIndex(const QString& table, const QStringList& fields) {
    CDb& db = CDb::Instance();
    const QString name = fields.join(u'_');
    // Nothing is left to index when the deleted field was the only one. The name is made of the
    // fields, so an index that bears it already is taken to do the same work, and a second one
    // would fail.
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
    // Rows with Null in one of the columns are left out, to match the `WITH IGNORE NULL` of the
    // index. For A and B the query groups the rows where both are filled, and returns the size of
    // one repeated group, such as 2. Without repeats no row comes back, and the value converts to
    // 0.
    const QString sql =
        u"SELECT TOP 1 COUNT(*) FROM %1 WHERE %2 IS NOT NULL GROUP BY %3 HAVING COUNT(*) > 1"_s.arg(
            QuoteName(table), columns.join(u" IS NOT NULL AND "), columns.join(u", "));
    if (CDb::Instance().Con().QueryValue(sql).toInt() > 0)
        throw DbError::Duplicate(index, table);
}

/// Returns whether a view has one row for each value of the column, because it is grouped by it.
bool IsGroupedBy(const QString& view, const QString& column) {
    // Grouping by one expression gives one row per value; a second group or a UNION could repeat
    // it, so either rules the view out. The column is matched through the select list because it
    // may be an alias: with `Left(Name, 1) AS Letter` and `GROUP BY Left(Name, 1)`, the column
    // `Letter` qualifies.
    const SelectClauses select = SplitSelectClauses(GetViewDefinition(view));
    const std::vector<SelectItem> groups = SplitSelectItems(select.groupBy);
    return select.unions.isEmpty() && groups.size() == 1 &&
           std::ranges::any_of(SplitSelectItems(select.selectList), [&](const SelectItem& item) {
               return Values::SameText(item.ColumnName(), column) &&
                      Values::SameText(item.expression, groups[0].expression);
           });
}

/// Returns the columns of a view that come from tables joined by this stored field: "Регион"
/// (qdfMain.RegionCalc). A join that gives no column is named by its view.
QStringList ColumnsJoinedBy(const StoredField& key, const QString& view) {
    const QString sql = GetViewDefinition(view);
    const std::vector<JoinedTable> tables = GetJoinedTables(sql);
    const FieldScope scope(tables, GetTableFieldNames);
    const auto isOf = [](const FieldUse& use, const JoinedTable& table) {
        return use.owner && Values::SameText(use.owner->Qualifier(), table.Qualifier());
    };
    // Needs a use that has an owner, so `isOf` must be tested first. A joined view may show the
    // key under another name, hence the way back to the stored field. A view grouped by it gives
    // distinct rows without any index, so it doesn't count.
    const auto isKey = [&](const FieldUse& use) {
        const StoredField stored = GetStoredField(use.owner->table, use.field);
        return Values::SameText(stored.table, key.table) &&
               Values::SameText(stored.field, key.field) &&
               !IsGroupedBy(use.owner->table, use.field);
    };
    QStringList columns;
    // Only a use on the joined table's own side of its ON condition counts, since repeated values
    // there would multiply the rows.
    for (const JoinedTable& table : tables) {
        if (std::ranges::none_of(scope.FindUses(SqlText(table.on)), [&](const FieldUse& use) {
                return isOf(use, table) && isKey(use);
            }))
            continue;
        QStringList shown;
        for (const SelectItem& item : SplitSelectItems(SplitSelectClauses(sql).selectList)) {
            const QString column = item.ColumnName();
            // A calculated column counts as joined as soon as its expression uses one field of the
            // table.
            if (!column.isEmpty() &&
                std::ranges::any_of(scope.FindUses(SqlText(item.expression)),
                                    [&](const FieldUse& use) { return isOf(use, table); }))
                shown += u"\"%1\" (%2.%3)"_s.arg(CaptionOf(view, column), view, column);
        }
        columns += shown.isEmpty() ? QStringList(view) : shown;
    }
    return columns;
}

/// What users call an index: its name tells them something only when it joins several fields.
QString Described(const QString& name, bool unique) {
    return (unique ? u"Уникальный индекс"_s : u"Индекс"_s) +
           (name.contains(u'_') ? u' ' + name : QString());
}

}  // namespace

std::optional<CatalogueIndex> FindFieldIndex(const QString& table, const QString& field) {
    const std::vector<CatalogueIndex> indexes = UniqueIndexes(table);
    // Searches from the end, so of several unique indexes over the field the last one listed is
    // returned.
    const auto index = std::find_if(indexes.rbegin(), indexes.rend(),
                                    [&](const auto& each) { return each.columns.contains(field); });
    return index == indexes.rend() ? std::nullopt : std::optional(*index);
}

bool HasUniqueIndex(const QString& table, const QString& field) {
    return FindFieldIndex(table, field).has_value();
}

bool TellsRowsApart(const QString& table, const QString& field) {
    const StoredField stored = GetStoredField(table, field);
    // The index must cover this field alone. One over A and B lets A repeat as long as B differs.
    return std::ranges::any_of(UniqueIndexes(stored.table), [&](const CatalogueIndex& index) {
        return index.columns == QStringList(stored.field);
    });
}

bool FindsOneRow(const QString& table, const QString& field) {
    return TellsRowsApart(table, field) || IsGroupedBy(table, field);
}

QString ReasonToStayUnique(const QString& table, const QString& field) {
    const StoredField key = GetStoredField(table, field);
    const std::vector<CatalogueIndex> indexes = UniqueIndexes(key.table);
    const auto isOwn = [&](const CatalogueIndex& index) {
        return index.columns == QStringList(key.field);
    };
    // The primary key stays in any case.
    if (std::ranges::none_of(indexes, isOwn) ||
        std::ranges::any_of(indexes, [&](const auto& each) { return each.primary && isOwn(each); }))
        return {};
    QStringList columns;
    // Service views are searched too, since a join in one of them can multiply rows just as well.
    for (const QString& view : GetTablesList({.tables = false, .service = true}))
        columns += ColumnsJoinedBy(key, view);
    columns.removeDuplicates();
    if (columns.isEmpty())
        return {};
    return u"Значения поля \"%1\" таблицы \"%2\" должны оставаться уникальными: по ним "
           u"присоединены поля других таблиц. Иначе записи этих таблиц были бы показаны по "
           u"нескольку раз, и выросли бы все итоги.\n\nСначала удалите эти поля:\n%3"_s.arg(
               CaptionOf(key.table, key.field), CDb::Instance().GetTableCaption(key.table, true),
               columns.join(u'\n'));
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
        const std::optional<SchemaColumn> column = FindTableColumn(table, field);
        // A server has no index over texts of any length.
        if (connection.IsOnServer() && column && Ado::IsText(column->type) && column->size > 4000)
            throw DbError(DbError::Kind::Other,
                          u"На сервере значения поля типа \"Большой текст\" не могут быть "
                          u"уникальными. Выберите тип \"Текстовый\"."_s);
        // Must come before the index is made: the index ignores Null, but would refuse a second
        // empty text.
        Require(SetFieldNullable(table, field, true));
        columns += QuoteName(field);
    }
    // A plain index over the same fields may have the name already.
    QString name = fields.join(u'_');
    // Example: beside a plain index `A_B` the unique one is called `A_B_Unique`.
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
    // By now none of the dropped indexes is left, so `HasUniqueIndex` answers for those that
    // remain.
    for (const CatalogueIndex& index : dropped)
        RefillFieldsOf(table, index);
    transaction.Commit();
    return dropped;
}

bool DeleteIndex(const QString& table, const QString& field) {
    Messages& messages = Messages::Installed();
    messages.ShowStatus(u"Удаляем индекс..."_s, 2);
    std::vector<CatalogueIndex> dropped;
    const bool deleted = AllOrNothing(u"DeleteIndex"_s, [&] {
        // Throwing the reason makes the deletion fail before anything is dropped.
        // `DropUniqueIndexes` doesn't ask for it, so whoever calls that directly has to.
        if (const QString reason = ReasonToStayUnique(table, field); !reason.isEmpty())
            throw DbError(DbError::Kind::Other, reason);
        dropped = DropUniqueIndexes(table, field);
    });
    // A field without a unique index is no failure, but then there is no index to report as
    // deleted.
    if (deleted && !dropped.empty())
        messages.ShowStatus(
            Described(dropped.back().name, dropped.back().unique) + u" успешно удален"_s, 2);
    messages.ShowStatus(u"Готово"_s);
    return deleted;
}

void DeleteFieldIndexes(const QString& table, const QString& field) {
    Transaction transaction(CDb::Instance().Con());
    // Each index is copied, as its columns are cut down to the fields that stay. When B goes, a
    // plain index over A, B and C is made again as `A_C`. A unique one isn't, since A and C may
    // repeat without B; its other fields go back to refusing Null unless another unique index
    // covers them.
    for (CatalogueIndex index : DropIndexesOf(table, field, false)) {
        index.columns.removeAll(field);
        if (index.unique)
            RefillFieldsOf(table, index);
        else
            RemakePlainIndex(table, index.columns);
    }
    transaction.Commit();
}
