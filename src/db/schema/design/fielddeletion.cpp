/*
 * Finds out what a field takes with it, and deletes the field together with its traces in the
 * settings. The preview and the deletion work from the same list of lost columns, so they agree on
 * what goes. A stored field leaves the views, then its indexes, then the base table; a field of a
 * view is only taken out of SQL texts.
 */
#include "db/schema/design/fielddeletion.h"

#include "db/currenterror.h"
#include "db/schema/columns.h"
#include "db/schema/design/fieldmentions.h"
#include "db/schema/design/fieldplaces.h"
#include "db/schema/design/finding.h"
#include "db/schema/design/structurechange.h"
#include "db/schema/indexes.h"
#include "db/schema/views.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "sql/text/sqlname.h"

using namespace Qt::StringLiterals;

namespace {

const QString deletionTitle = u"Удаление поля"_s;

/// Returns the field itself and the columns of views that go with it.
std::vector<StoredField> LostColumns(const QString& table, const QString& field) {
    // A field that only the view has is followed from that view. A stored one is followed from the
    // base table, with its own column put first.
    if (!IsStoredField(table, field))
        return GetColumnsLostWithColumn(table, field);
    const QString base = GetBaseTable(table);
    std::vector<StoredField> columns = GetColumnsLostWithField(base, field);
    columns.insert(columns.begin(), {base, field});
    return columns;
}

void DropStoredField(const QString& table, const QString& field) {
    CDb& db = CDb::Instance();
    // The order matters: views and indexes that still use the column could keep the database from
    // dropping it.
    Require(DeleteFieldFromViews(table, field));
    DeleteFieldIndexes(table, field);
    db.Con().Execute(u"ALTER TABLE %1 DROP COLUMN %2"_s.arg(QuoteName(table), QuoteName(field)));
    db.SetCompactNeeded(true);
}

void DropViewColumn(const QString& view, const QString& field,
                    const std::vector<StoredField>& lost) {
    Require(RemoveFieldFromViewSql(view, field));
    // On a server only the stored formulas told what is calculated from it, and they are gone.
    for (const StoredField& column : lost)
        if (column.table == view && FieldExistsInTable(view, column.field))
            Require(RemoveFieldFromViewSql(view, column.field));
    // The removal may succeed and the view still show the field. Throwing here ends the whole
    // change instead of reporting a deletion that didn't happen.
    if (FieldExistsInTable(view, field))
        throw DesignError({.text = u"Представление %1 не может обойтись без поля %2. Сначала "
                                   u"измените его выражение SQL."_s.arg(view, field),
                           .title = deletionTitle});
}

}  // namespace

FieldDependents FindFieldDependents(const QString& table, const QString& field) {
    const std::vector<StoredField> lost = LostColumns(table, field);
    FieldDependents dependents{.settings = FindSettingsThatNeed(lost)};
    for (const StoredField& column : lost) {
        // When tblMain.Age goes, a lost qdfMain.Age adds only the view to the answer, while a lost
        // qdfMain.AgeCalc is listed as a field too.
        if (column.table != GetBaseTable(table) && !dependents.views.contains(column.table))
            dependents.views += column.table;
        if (column.field != field)
            dependents.fields += column.table + u'.' + column.field;
    }
    return dependents;
}

void DeleteField(const QString& table, const QString& fieldInAnyCase) {
    RequireOwnStructure();
    ChangeStructure([&] {
        const QString field = RequireFieldName(table, fieldInAnyCase);
        const QString base = GetBaseTable(table);
        const bool isStored = IsStoredField(table, field);
        // The column is looked up only for a stored field; for one of a view the lookup gives
        // nothing that could be dereferenced.
        if (base == u"tblSettings" || (isStored && FindTableColumn(base, field)->counter))
            throw DesignError({.text = u"Нельзя удалить поле %1: без него записи таблицы %2 "
                                       u"невозможно различать."_s.arg(field, base),
                               .title = deletionTitle});
        Messages::Installed().ShowStatus(u"Удаляем поле \"%1\"..."_s.arg(CaptionOf(table, field)));
        // The list and the settings are dealt with while the column still exists; after the drop,
        // the views could no longer tell what depended on it.
        const std::vector<StoredField> lost = LostColumns(table, field);
        RemoveColumnsFromSettings(lost);
        if (isStored)
            DropStoredField(base, field);
        else
            DropViewColumn(table, field, lost);
    });
}
