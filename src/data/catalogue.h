#pragma once

#include "data/jet/syntax.h"
#include "data/schema.h"

#include <QString>

#include <functional>
#include <vector>

class Connection;
struct ColumnDeclaration;
struct TableDeclaration;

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

    // The statements that shape tables and views. `Connection::Execute` hands them on and holds
    // the transaction.
    void Run(const Jet::CreateTable& statement);
    void Run(const Jet::AddColumn& statement);
    void Run(const Jet::DropColumn& statement);
    void Run(const Jet::CreateIndex& statement);
    void Run(const Jet::DropIndex& statement);
    void Run(const Jet::CreateView& statement);
    void Run(const Jet::Drop& statement);

private:
    using Edit = std::function<void(ColumnDeclaration&)>;

    TableDeclaration Declaration(const QString& table) const;
    void Alter(const QString& table, const QString& column, const Edit& edit);
    void AddIndexes(const QString& table, const Jet::ColumnDefinition& column);
    void AddKey(const QString& table, const std::vector<QString>& columns);
    void RunText(const QString& sql);

    Connection& m_connection;
};
