#include "data/file/writecounters.h"

#include "data/sqlite/database.h"
#include "data/writelog.h"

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
    Statement raise(m_file,
                    "INSERT INTO MSysWrites VALUES (?, 1) "
                    "ON CONFLICT DO UPDATE SET Writes = Writes + 1");
    for (const QString& table : m_written.front()) {
        raise.BindText(1, table);
        raise.Step();
    }
}

void WriteCounters::Committed() {
    std::set<QString> written = std::move(m_written.back());
    m_written.pop_back();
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
    if (version == m_dataVersion)
        return;
    std::map<QString, qint64> numbers = Read();
    // Whoever has raised no number may have written anything, as other kinds of programs do.
    if (numbers == m_expected)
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

std::map<QString, qint64> WriteCounters::Read() {
    std::map<QString, qint64> numbers;
    if (!Statement(m_file, "SELECT 1 FROM pragma_table_info('MSysWrites')").Step())
        return numbers;
    for (Statement rows(m_file, "SELECT TableName, Writes FROM MSysWrites"); rows.Step();)
        numbers[rows.Text(0)] = rows.Int64(1);
    return numbers;
}
