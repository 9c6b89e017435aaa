/*
 * Gives an index to the fields by which sub-tables are found. Every function ends in
 * `IndexLinkField`, which first finds the stored table and field behind a name, and does nothing
 * if there is none or the structure is fixed. `IndexAllLinkFields` goes through the stored
 * sub-table definitions and then through the tables whose names mark them as links.
 */
#include "db/settings/linkindexes.h"

#include "db/settings/subtabledefinition.h"
#include "db/tables/fields.h"
#include "util/text/patterns.h"

using namespace Qt::StringLiterals;

void IndexLinkField(CDb& db, const QString& table, const QString& field) {
    const StoredField stored = GetStoredField(table, field, db.Con());
    if (!stored.field.isEmpty() && !db.HasFixedStructure())
        db.Cat().EnsureIndexed(stored.table, stored.field);
}

void IndexBoundFields(CDb& db, const QString& definitions) {
    for (const SubTableDefinition& definition : SubTableDefinition::FromText(definitions)) {
        const QString table = db.GetTableByCaption(definition.table);
        // Definitions may name tables and fields by caption, so both are resolved before indexing.
        if (!table.isEmpty())
            IndexLinkField(db, table, db.GetFieldByCaptionOrField(table, definition.boundField));
    }
}

void IndexLinkTable(CDb& db, const QString& table) {
    IndexLinkField(db, table, u"MainTableID"_s);
    IndexLinkField(db, table, u"BoundID"_s);
}

void IndexAllLinkFields(CDb& db) {
    // A copy, because looking up a caption may read the settings again.
    const SettingsList settings = db.Settings();
    for (const auto& [name, value] : settings) {
        if (name.endsWith(u".SubTables"))
            IndexBoundFields(db, value);
    }
    for (const CatalogueTable& table : db.Cat().Tables()) {
        // A link table is known by its name alone, such as "tblBook_tblAuthor".
        if (IsLike(table.name, u"tbl*_tbl*", true))
            IndexLinkTable(db, table.name);
    }
}
