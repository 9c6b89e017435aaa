#include "db/schema/design/fieldplaces.h"

#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "util/values/compare.h"

QString RequireFieldName(const QString& table, const QString& field) {
    for (const Jet::ResultColumn& column : ColumnsOf(table))
        if (Values::SameText(column.name, field))
            return column.name;
    throw DbError::NoField(field);
}

bool IsStoredField(const QString& table, const QString& field) {
    const StoredField stored = GetStoredField(table, field);
    return stored.table == GetBaseTable(table) && Values::SameText(stored.field, field);
}

FieldRenaming RenamingOf(const QString& table, const QString& field, const QString& newName) {
    FieldRenaming renaming{.tables = {IsStoredField(table, field) ? GetBaseTable(table) : table},
                           .from = field,
                           .to = newName,
                           .fieldsOf = GetTableFieldNames};
    const Catalogue& catalogue = CDb::Instance().Cat();
    const std::vector<CatalogueTable> views = catalogue.Views();
    for (qsizetype known = 0; known != renaming.tables.size();) {
        known = renaming.tables.size();
        for (const CatalogueTable& view : views)
            if (!renaming.Concerns(view.name) &&
                PassesOnField(catalogue.ViewText(view.name), renaming))
                renaming.tables += view.name;
    }
    return renaming;
}
