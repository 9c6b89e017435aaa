/*
 * Traces a field from the table that stores it through the views that show it or calculate with
 * it. RenamingOf collects the views by repeated passes over their texts. FindFieldsCalculatedFrom
 * builds on that: it renames a field on trial and takes a select item as dependent when its text
 * would change.
 */
#include "db/schema/design/fieldplaces.h"

#include "db/schema/views.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "sql/text/selectlist.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

QString RequireFieldName(const QString& table, const QString& field) {
    for (const Jet::ResultColumn& column : ColumnsOf(table))
        if (Values::SameText(column.name, field))
            return column.name;
    throw DbError::NoField(field);
}

bool IsStoredField(const QString& table, const QString& field) {
    const StoredField stored = GetStoredField(table, field);
    // A view column that comes from another table, or shows the field under a different name, does
    // not count as stored.
    return stored.table == GetBaseTable(table) && Values::SameText(stored.field, field);
}

FieldRenaming RenamingOf(const QString& table, const QString& field, const QString& newName) {
    FieldRenaming renaming{.tables = {IsStoredField(table, field) ? GetBaseTable(table) : table},
                           .from = field,
                           .to = newName,
                           .fieldsOf = GetTableFieldNames};
    const Catalogue& catalogue = CDb::Instance().Cat();
    const std::vector<CatalogueTable> views = catalogue.Views();
    // A view can pass on the field from a view added later in the same pass, so passes repeat
    // until one adds nothing. With B standing on A and the order B, A, the first pass adds A, the
    // second adds B and the third ends the loop.
    for (qsizetype known = 0; known != renaming.tables.size();) {
        known = renaming.tables.size();
        for (const CatalogueTable& view : views)
            if (!renaming.Concerns(view.name) &&
                PassesOnField(catalogue.ViewText(view.name), renaming))
                renaming.tables += view.name;
    }
    return renaming;
}

QStringList FindFieldsCalculatedFrom(const QString& table, const QString& field) {
    QStringList calculated;
    std::vector<std::pair<QString, QString>> columns{{table, field}};
    // Found columns are appended and searched for in their turn, and the count check below keeps
    // out repeats, so the loop ends. The index and the copied pair stay valid when push_back moves
    // the elements.
    for (size_t i = 0; i < columns.size(); ++i) {
        // A formula uses the column when renaming the column would change the formula.
        const auto [owner, name] = columns[i];
        const FieldRenaming renaming = RenamingOf(owner, name, u"MSysGone"_s);
        for (const CatalogueTable& view : CDb::Instance().Cat().Views()) {
            const QString text = GetEditableViewText(view.name);
            const TextContext context{.tables = GetJoinedTables(text)};
            for (const SelectItem& item : SplitSelectItems(SplitSelectClauses(text).selectList)) {
                const std::pair column(view.name, item.alias);
                if (item.alias.isEmpty() || std::ranges::count(columns, column) > 0 ||
                    RenameFieldInSql(item.expression, renaming, context) == item.expression)
                    continue;
                columns.push_back(column);
                // Columns that only pass the value on are followed too, but not reported.
                if (!GetViewFieldExpression(item.alias, text).isEmpty())
                    calculated += view.name + u'.' + item.alias;
            }
        }
    }
    return calculated;
}
