#pragma once

#include "data/connection.h"
#include "data/odbc/catalogue/servercatalogue.h"

/// Changes one column of a table on a server. The transaction is rolled back unless `Commit` is
/// called. A server refuses to change a column that has an index or a default, so these are dropped
/// first and created again afterwards.
class ColumnChanger {
public:
    /// Throws when there is no such table or column.
    ColumnChanger(Connection& connection, ServerLink& link, const ServerCatalogue& catalogue,
                  const QString& table, const QString& column);

    void SetNullable(bool nullable);
    void SetDefault(const QString& jetText);
    void Rename(const QString& newName);
    /// Replaces the column by one of the new type, which becomes the last one of the table.
    void Retype(const QString& definition);
    /// Throws when the column belongs to an index that `Indexes` returns.
    void Drop();

    /// Refreshes the views that show the table, and commits.
    void Commit();

private:
    const ChangeTexts& Texts() const { return m_link.Texts().changes; }
    void Run(const QString& statement);
    void RunJet(const QString& sql);
    QString Ask(const QString& query, const QString& column);

    /// Drops the column's indexes, except the key, and returns them under their short names.
    std::vector<SchemaIndex> TakeIndexes();
    void PutIndexes(const std::vector<SchemaIndex>& indexes);
    /// Returns the name that the default had.
    QString DropDefault();
    void RenameColumn(const QString& column, const QString& newName);
    void DropColumn();
    void CopyValuesTo(const QString& column);

    Connection& m_connection;
    ServerLink& m_link;
    const ServerCatalogue& m_catalogue;
    Transaction m_transaction;
    SchemaTable m_table;  ///< As it was before the change, like the column.
    SchemaColumn m_column;
};
