#pragma once

#include "data/cataloguebackend.h"
#include "data/odbc/link/serverlink.h"

#include <list>
#include <map>

class ColumnChanger;
class Connection;

/// The tables and views of a server's database. What was read is kept until the link's schema
/// version rises, or until `Tables` or the search for an unknown name finds that another user has
/// changed something.
class ServerCatalogue : public CatalogueBackend {
public:
    ServerCatalogue(Connection& connection, ServerLink& link)
        : m_connection(connection), m_link(link) {}

    std::vector<CatalogueTable> Tables() const override;
    const SchemaTable* FindTable(QStringView name) const override;
    /// The text is in the server's dialect, and the query is parsed from its outline.
    const SchemaView* FindView(QStringView name) const override;
    std::vector<CatalogueIndex> Indexes(const QString& table) const override;

    /// Returns the columns of a table or view, or null when there is neither.
    const SchemaTable* FindTableOrView(QStringView name) const;
    /// Returns a column of the server's type, with its ADO type and size.
    SchemaColumn ColumnOfType(const QString& type, int length) const;

    /// Returns all indexes under the names that the server has for them.
    std::vector<SchemaIndex> ReadIndexes(const QString& table) const;
    /// Removes the table's name from the name of an index. On some servers index names must be
    /// unique in the whole database, so they begin with it.
    static QString ShortIndexName(const QString& table, const QString& stored);
    /// Returns whether every value of the column fits into an index.
    static bool SuitsIndex(const SchemaColumn& column);

    /// Pointers that this class has returned stay valid from `Hold` to the matching `Release`.
    void Hold() { ++m_holds; }
    void Release();

    // Changes: servercataloguechanges.cpp

    void SetNullable(const QString& table, const QString& column, bool nullable) override;
    void SetDefault(const QString& table, const QString& column, const QString& jetText) override;
    void SetPosition(const QString& table, const QString& column, int position) override;
    void RenameColumn(const QString& table, const QString& column, const QString& newName) override;
    void RetypeColumn(const QString& table, const QString& definition) override;
    void EnsureIndexed(const QString& table, const QString& column) override;
    void DeleteIndex(const QString& table, const QString& index) override;
    /// Drops the column together with its default and its automatic index.
    void DropColumn(const QString& table, const QString& column);
    /// Refreshes all views that use this table or view, except those that can't be opened. A server
    /// fixes the columns of a view when it is created, so after a change below it a "*" would show
    /// values under the wrong names.
    void RefreshViewsOver(const QString& name) const;

private:
    struct Entry {
        QString name;
        bool isView = false;
        QString stamp;
        std::optional<SchemaTable> table;
        std::optional<SchemaView> view;
    };
    using Entries = std::map<QString, Entry>;  ///< By their names in one letter case.

    void Refresh() const;
    Entry* Find(QStringView name) const;
    SchemaTable ReadTable(const Entry& entry) const;
    SchemaView ReadView(const QString& name) const;
    void Change(const QString& table, const QString& column,
                const std::function<void(ColumnChanger&)>& change);

    Connection& m_connection;
    ServerLink& m_link;
    mutable Entries m_entries;
    mutable std::optional<quint64> m_version;  ///< The link's, when the entries were read.
    mutable std::list<Entries> m_outdated;
    int m_holds = 0;
};
