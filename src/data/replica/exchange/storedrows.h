#pragma once

#include "data/dberror.h"
#include "data/replica/member/layout.h"
#include "data/sqlite/statement.h"

#include <QVariantList>

#include <map>
#include <optional>

namespace Replica {

/// Reads and writes whole rows of one table in one file. Values stand in the order of the fields
/// of `table`, which may come from another member with the same fields.
class StoredRows {
public:
    StoredRows(Database& file, const MemberTable& table);

    QVariantList Read(qint64 key);
    void Delete(qint64 key);
    /// Adds the row that `source` has under `sourceKey`, with its values exactly as they are
    /// stored. Without `key` the file gives one. Returns the key.
    qint64 CopyFrom(StoredRows& source, qint64 sourceKey, std::optional<qint64> key);

private:
    void Seek(qint64 key);
    DbError ClashWith(const QVariantList& values);

    Database& m_file;
    const MemberTable& m_table;
    Statement m_select;
    Statement m_insert;
    Statement m_delete;
};

/// Returns the fields of each unique index of the table, by the name of the index.
std::map<QString, QStringList> UniqueIndexes(Database& file, const QString& table);

/// Returns an error for the user: two records have these values in fields that must be unique.
DbError ClashError(const QString& table, const QStringList& fields, const QVariantList& values);

}  // namespace Replica
