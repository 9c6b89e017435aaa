#pragma once

#include "data/sqlite/statement.h"

#include <QString>

#include <map>
#include <set>
#include <vector>

class WriteLog;

/// Lets the programs that have a file open know which tables the others write. `MSysWrites` has a
/// number for each table, which every transaction that writes the table raises by one. The empty
/// name stands for anything. Older versions and other kinds of programs raise none, so the table
/// also holds the file's own count of transactions as of the last raise. All numbers lie in one
/// page, and a save hardly becomes slower.
class WriteCounters {
public:
    /// Remembers the present numbers, so call it before anything is read that may become old.
    explicit WriteCounters(Database& file);

    /// Creates the missing table of the numbers.
    static void Create(Database& file);

    // Follow the transactions of this connection, nested ones included.

    void Begin() { m_written.emplace_back(); }
    /// Notes that the innermost transaction writes the table.
    void Note(const QString& table);
    /// Raises the numbers in the file. Call it right before the outermost commit.
    void Raise();
    void Committed();
    void RolledBack();

    /// Adds to the log what others have written since the last call. Call it in a `ReadLock`.
    void FindOthersWrites(WriteLog& log);

private:
    qint64 DataVersion();
    qint64 Transactions();
    std::map<QString, qint64> Read();

    Database& m_file;
    /// The tables that each open transaction has written, the outermost first.
    std::vector<std::set<QString>> m_written;
    qint64 m_dataVersion = 0;
    /// What the numbers are unless others have written since they were read.
    std::map<QString, qint64> m_expected;
};
