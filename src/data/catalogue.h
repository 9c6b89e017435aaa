#pragma once

#include "data/schema.h"

#include <QString>

#include <vector>

class CatalogueBackend;
class Connection;

struct CatalogueTable {
    QString name;
    QString type;  ///< "TABLE", "VIEW" or "SYSTEM TABLE"
};

struct CatalogueIndex {
    QString name;  ///< short: without the table's name
    bool unique = false;
    bool primary = false;
    QStringList columns;
};

/// Lists and changes the tables, views, columns and indexes of an open database. Each call reads
/// them anew, since other users may have changed them.
class Catalogue {
public:
    explicit Catalogue(Connection& connection) : m_connection(connection) {}

    /// Returns tables and views together, sorted by name, including the service tables ("MSys..").
    std::vector<CatalogueTable> Tables() const;
    std::vector<CatalogueTable> Views() const;

    /// Return null when there is no such table or view. Letter case is ignored. Use the result at
    /// once or inside one `ReadLock`, since a change of the schema destroys it.
    const SchemaTable* FindTable(QStringView name) const;
    const SchemaView* FindView(QStringView name) const;

    /// Returns the SQL of a view exactly as it was written.
    QString ViewText(const QString& view) const;

    /// Returns the columns in the order of the table. Text columns always accept an empty text.
    std::vector<SchemaColumn> Columns(const QString& table) const;
    /// Throws when Null is to be forbidden but some rows contain it. Does nothing for counters and
    /// yes/no columns, which never contain Null.
    void SetNullable(const QString& table, const QString& column, bool nullable);
    /// Changes no existing row. An empty `jetText` removes the default.
    void SetDefault(const QString& table, const QString& column, const QString& jetText);
    /// Moves the column to a position, counted from 1. Rows, keys, indexes and views stay as they
    /// are.
    void SetPosition(const QString& table, const QString& column, int position);
    /// Changes no row. Indexes that are named after the column are renamed too; the SQL of views is
    /// not changed.
    void RenameColumn(const QString& table, const QString& column, const QString& newName);
    /// Changes the type of a column. `definition` contains its name and new type, as in "[Code]
    /// INTEGER". Values are converted as in any write, and empty texts become Null. Position and
    /// indexes stay. If a value can't be converted, throws an error that names the key of its row,
    /// and changes nothing.
    void RetypeColumn(const QString& table, const QString& definition);

    /// Returns the indexes of the table, except those that `EnsureIndexed` made.
    std::vector<CatalogueIndex> Indexes(const QString& table) const;
    /// Creates an index on the column unless one begins with it already. The new index only makes
    /// searches faster: `Indexes` does not return it, and it is dropped together with its column.
    void EnsureIndexed(const QString& table, const QString& column);
    void DeleteIndex(const QString& table, const QString& index);

private:
    CatalogueBackend& Engine() const;

    Connection& m_connection;
};
