/*
 * Declares the schema side of a database in a file: lookups, edits that commit by themselves, and
 * the `Run` overloads, which need an open transaction. The overloads also call one another, for
 * example to create the indexes of a new table. No schema is kept here; lookups ask the connection
 * or the file each time.
 */
#pragma once

#include "data/cataloguebackend.h"
#include "data/jet/syntax.h"

#include <functional>

struct ColumnDeclaration;
struct TableDeclaration;

/// Lists and changes the tables, views, columns and indexes of a database in a file.
class FileCatalogue final : public CatalogueBackend {
public:
    explicit FileCatalogue(Connection& connection) : m_connection(connection) {}

    std::vector<CatalogueTable> Tables() const override;
    // This and `FindView` return null for an unknown name. The pointer refers into the
    // connection's schema, so do not keep it across a schema change.
    const SchemaTable* FindTable(QStringView name) const override;
    const SchemaView* FindView(QStringView name) const override;

    void SetNullable(const QString& table, const QString& column, bool nullable) override;
    void SetDefault(const QString& table, const QString& column, const QString& jetText) override;
    void SetPosition(const QString& table, const QString& column, int position) override;
    void RenameColumn(const QString& table, const QString& column, const QString& newName) override;
    void RetypeColumn(const QString& table, const QString& definition) override;

    std::vector<CatalogueIndex> Indexes(const QString& table) const override;
    void EnsureIndexed(const QString& table, const QString& column) override;
    void DeleteIndex(const QString& table, const QString& index) override;

    // These run statements that change tables and views. `FileBackend::Execute` calls them inside a
    // transaction.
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
    // Hands `edit` a copy of the column's declaration and writes the table back afterwards.
    void Alter(const QString& table, const QString& column, const Edit& edit);
    void AddIndexes(const QString& table, const Jet::ColumnDefinition& column);
    void AddKey(const QString& table, const std::vector<QString>& columns);
    void RunText(const QString& sql);

    // Not owned; it must outlive this object.
    Connection& m_connection;
};
