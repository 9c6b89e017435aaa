/*
 * Gives `Catalogue` one interface to the schema, whatever the engine; it gets the implementation
 * from `Backend::GetCatalogue`. `Catalogue` derives its list of views, their texts and the columns
 * of a table itself from the first three functions.
 */
#pragma once

#include "data/catalogue.h"

/// The part of `Catalogue` that depends on the database engine. Each function behaves as the one of
/// the same name there.
class CatalogueBackend {
public:
    virtual ~CatalogueBackend() = default;

    // Views must have exactly the type "VIEW", by which `Catalogue::Views` picks them out.
    virtual std::vector<CatalogueTable> Tables() const = 0;
    // Must return null for an unknown name: `Catalogue::Columns` builds its error on that.
    virtual const SchemaTable* FindTable(QStringView name) const = 0;
    virtual const SchemaView* FindView(QStringView name) const = 0;

    virtual void SetNullable(const QString& table, const QString& column, bool nullable) = 0;
    virtual void SetDefault(const QString& table, const QString& column,
                            const QString& jetText) = 0;
    virtual void SetPosition(const QString& table, const QString& column, int position) = 0;
    virtual void RenameColumn(const QString& table, const QString& column,
                              const QString& newName) = 0;
    virtual void RetypeColumn(const QString& table, const QString& definition) = 0;

    virtual std::vector<CatalogueIndex> Indexes(const QString& table) const = 0;
    virtual void EnsureIndexed(const QString& table, const QString& column) = 0;
    virtual void DeleteIndex(const QString& table, const QString& index) = 0;
};
