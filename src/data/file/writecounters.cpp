/*
 * Keeps a number per table in the file and compares it with what this connection expects, to find
 * tables that others have written. `Note` collects tables in the set of the innermost transaction,
 * `Committed` merges that set into the one around it, and `Raise` writes the outermost set to the
 * file before its commit. `FindOthersWrites` then reports the differences to the log.
 */
#include "data/file/writecounters.h"

#include "data/sqlite/database.h"
#include "data/writelog.h"

#include <QtEndian>

#include <sqlite3.h>

#include <array>

using namespace Qt::StringLiterals;

namespace {

/// The row of the file's count of transactions. No table has such a name.
const QString transactions = u"*"_s;

}  // namespace

// The version is read before the numbers. A write by others in between then leaves an old version
// here, and the next `FindOthersWrites` looks again.
WriteCounters::WriteCounters(Database& file)
    : m_file(file), m_dataVersion(DataVersion()), m_expected(Read()) {}

void WriteCounters::Create(Database& file) {
    // A table with row ids would need a second page for its index, and raising a number would
    // change `sqlite3_last_insert_rowid`.
    file.Run(
        "CREATE TABLE IF NOT EXISTS MSysWrites (TableName TEXT PRIMARY KEY, Writes INTEGER) "
        "WITHOUT ROWID");
}

void WriteCounters::Note(const QString& table) {
    if (!m_written.empty())
        m_written.back().insert(table);
}

void WriteCounters::Raise() {
    if (m_written.front().empty())
        return;
    Create(m_file);
    const qint64 before = Transactions();
    Statement noted(m_file, "SELECT 1 FROM MSysWrites WHERE TableName = ? AND Writes = ?");
    noted.BindText(1, transactions);
    noted.Bind(2, before);
    // The stored count differs from the file's, so something was written without raising a number.
    // The empty name passes this on to the others, because the new count stored below would hide
    // it.
    if (!noted.Step())
        m_written.front().insert(QString());
    noted.Reset();
    Statement raise(m_file,
                    "INSERT INTO MSysWrites VALUES (?1, coalesce(?2, 1)) "
                    "ON CONFLICT DO UPDATE SET Writes = coalesce(?2, Writes + 1)");
    // ?2 is not bound yet and therefore Null: a new table starts at 1, and a known one goes up by
    // one.
    for (const QString& table : m_written.front()) {
        raise.BindText(1, table);
        raise.Step();
    }
    raise.BindText(1, transactions);
    // Stores the count that the file will have after this commit. If it is 41 now, the row gets
    // 42.
    raise.Bind(2, before + 1);
    raise.Step();
}

void WriteCounters::Committed() {
    std::set<QString> written = std::move(m_written.back());
    m_written.pop_back();
    // Only the outermost commit counts, and once per table, just as `Raise` does. Otherwise this
    // connection would take its own writes for those of others.
    if (!m_written.empty())
        m_written.back().merge(written);
    else
        for (const QString& table : written)
            ++m_expected[table];
}

void WriteCounters::RolledBack() {
    m_written.pop_back();
}

void WriteCounters::FindOthersWrites(WriteLog& log) {
    const qint64 version = DataVersion();
    // SQLite changes this version only for commits of other connections, so the table is not read
    // after our own.
    if (version == m_dataVersion)
        return;
    std::map<QString, qint64> numbers = Read();
    const auto noted = numbers.extract(transactions);
    // Without a stored count, or with one that is not the file's, a write of unknown tables has
    // happened, and the log is told without a name.
    if (!noted || noted.mapped() != Transactions())
        log.Note();
    for (const auto& [table, number] : numbers)
        if (m_expected[table] != number)
            log.Note(table);
    m_expected = std::move(numbers);
    m_dataVersion = version;
}

qint64 WriteCounters::DataVersion() {
    Statement version(m_file, "PRAGMA data_version");
    version.Step();
    return version.Int64(0);
}

qint64 WriteCounters::Transactions() {
    sqlite3_file* file = nullptr;
    std::array<char, 4> count{};
    sqlite3_file_control(m_file.Handle(), "main", SQLITE_FCNTL_FILE_POINTER, &file);
    const int code = file->pMethods->xRead(file, count.data(), int(count.size()), 24);
    if (code != SQLITE_OK)
        throw m_file.Error(code);
    return qFromBigEndian<quint32>(count.data());
}

std::map<QString, qint64> WriteCounters::Read() {
    std::map<QString, qint64> numbers;
    if (!Statement(m_file, "SELECT 1 FROM pragma_table_info('MSysWrites')").Step())
        return numbers;
    for (Statement rows(m_file, "SELECT TableName, Writes FROM MSysWrites"); rows.Step();)
        numbers[rows.Text(0)] = rows.Int64(1);
    return numbers;
}
