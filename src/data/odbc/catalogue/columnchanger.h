#pragma once

#include "data/connection.h"
#include "data/odbc/catalogue/servercatalogue.h"

/// Changes one column of a server's table, in a transaction that is rolled back unless `Commit` is
/// called. A server changes no column that an index or a default holds, so these are taken away
/// and put back.
class ColumnChanger {
public:
    /// Throws when there is no such table or column.
    ColumnChanger(Connection& connection, ServerLink& link, const ServerCatalogue& catalogue,
                  const QString& table, const QString& column);

    void SetNullable(bool nullable);
    void SetDefault(const QString& jetText);
    void Rename(const QString& newName);
    /// Puts a column of the new type in the place of the old one. It becomes the table's last.
    void Retype(const QString& definition);
    /// Refuses a column that belongs to a listed index.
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
