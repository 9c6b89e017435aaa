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

/// Tells and changes the tables, views, columns and indexes of an open database. Fresh at every
/// call: other users change them too.
class Catalogue {
public:
    explicit Catalogue(Connection& connection) : m_connection(connection) {}

    /// Tables and views together, ordered by name; service tables ("MSys..") are among them.
    std::vector<CatalogueTable> Tables() const;
    std::vector<CatalogueTable> Views() const;

    /// Return null when there is no such table or view; letter case does not count. Use the result
    /// at once or inside one `ReadLock`, since a change of the schema destroys it.
    const SchemaTable* FindTable(QStringView name) const;
    const SchemaView* FindView(QStringView name) const;

    /// The Jet text of a view, word for word.
    QString ViewText(const QString& view) const;

    /// In table order. Texts always allow zero length.
    std::vector<SchemaColumn> Columns(const QString& table) const;
    /// Rows that hold Null stand in the way of `false`. A counter and a yes/no never hold one, and
    /// stay as they are.
    void SetNullable(const QString& table, const QString& column, bool nullable);
    /// Empty: none. Values that rows have already stay.
    void SetDefault(const QString& table, const QString& column, const QString& jetText);
    /// From 1. The rows, keys, indexes and views stay as they are.
    void SetPosition(const QString& table, const QString& column, int position);
    /// Touches no row. Indexes that are named after the column follow; views keep their texts.
    void RenameColumn(const QString& table, const QString& column, const QString& newName);
    /// Gives the column that `definition` names, as in "[Code] INTEGER", its type there. The values
    /// are converted as in any write, and an empty text counts as Null. Position and indexes stay.
    /// Throws when a value is refused, and names the key of its row; nothing has changed then.
    void RetypeColumn(const QString& table, const QString& definition);

    /// Returns the indexes of the table, except those that `EnsureIndexed` made.
    std::vector<CatalogueIndex> Indexes(const QString& table) const;
    /// Gives the column a plain index unless one begins with it already. That index serves speed
    /// alone: no list shows it, and it is dropped together with its column.
    void EnsureIndexed(const QString& table, const QString& column);
    void DeleteIndex(const QString& table, const QString& index);

private:
    CatalogueBackend& Engine() const;

    Connection& m_connection;
};
