/*
 * Answers questions about the schema and changes it by handing the calls to the engine of the open
 * connection. Nothing is cached here. `Views`, `ViewText` and `Columns` are put together from the
 * engine's list and lookups, and the latter two turn a missing name into an error, where
 * `FindTable` and `FindView` return null.
 */
#include "data/catalogue.h"

#include "data/backend.h"
#include "data/cataloguebackend.h"
#include "data/connection.h"

std::vector<CatalogueTable> Catalogue::Tables() const {
    return Engine().Tables();
}

const SchemaTable* Catalogue::FindTable(QStringView name) const {
    return Engine().FindTable(name);
}

const SchemaView* Catalogue::FindView(QStringView name) const {
    return Engine().FindView(name);
}

std::vector<CatalogueTable> Catalogue::Views() const {
    std::vector<CatalogueTable> views = Tables();
    // The order is kept, so the views stay sorted by name as `Tables` returned them.
    std::erase_if(views, [](const CatalogueTable& table) { return table.type != u"VIEW"; });
    return views;
}

QString Catalogue::ViewText(const QString& view) const {
    const SchemaView* found = FindView(view);
    if (!found)
        throw DbError::NoTable(view);
    return found->text;
}

std::vector<SchemaColumn> Catalogue::Columns(const QString& table) const {
    const SchemaTable* found = FindTable(table);
    if (!found)
        throw DbError::NoTable(table);
    // Returned as a copy, which stays valid after a schema change, unlike what `found` points to.
    return found->columns;
}

void Catalogue::SetNullable(const QString& table, const QString& column, bool nullable) {
    Engine().SetNullable(table, column, nullable);
}

void Catalogue::SetDefault(const QString& table, const QString& column, const QString& jetText) {
    Engine().SetDefault(table, column, jetText);
}

void Catalogue::SetPosition(const QString& table, const QString& column, int position) {
    Engine().SetPosition(table, column, position);
}

void Catalogue::RenameColumn(const QString& table, const QString& column, const QString& newName) {
    Engine().RenameColumn(table, column, newName);
}

void Catalogue::RetypeColumn(const QString& table, const QString& definition) {
    Engine().RetypeColumn(table, definition);
}

std::vector<CatalogueIndex> Catalogue::Indexes(const QString& table) const {
    return Engine().Indexes(table);
}

void Catalogue::EnsureIndexed(const QString& table, const QString& column) {
    Engine().EnsureIndexed(table, column);
}

void Catalogue::DeleteIndex(const QString& table, const QString& index) {
    Engine().DeleteIndex(table, index);
}

// Asked for anew each time, since closing the connection destroys its backend and a kept reference
// would dangle. Throws when nothing is open.
CatalogueBackend& Catalogue::Engine() const {
    return m_connection.GetBackend().GetCatalogue();
}
