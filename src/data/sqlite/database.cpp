#include "data/sqlite/database.h"

#include "data/sqlite/functions.h"
#include "data/sqlite/sharevfs.h"
#include "data/sqlite/statement.h"

#include <QDir>
#include <QRegularExpression>
#include <QScopeGuard>

#include <sqlite3.h>

#include <algorithm>
#include <optional>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

// All times are in milliseconds.
constexpr int busyTimeout = 5000;
// After a wait without success, locks fail at once until none was asked for during this time, so
// that saving one record waits only once, and windows can look regularly whether the file is free.
// It must be longer than hashing a password takes on a busy machine.
constexpr int pauseBetweenWaits = 3000;
constexpr int longestSleep = 50;

// A rollback journal is used since the file may be on a network share and is copied as a single
// file. EXTRA also writes the folder to disk once the journal is deleted; otherwise a power cut
// could undo the last save. Deleted rows are overwritten, so that no patient data remain in the
// unused pages.
constexpr char settings[] =
    "PRAGMA journal_mode = DELETE;"
    "PRAGMA synchronous = EXTRA;"
    "PRAGMA secure_delete = ON;"
    "PRAGMA foreign_keys = OFF;"
    "PRAGMA trusted_schema = OFF;";

int OpenFlags(Database::Access access) {
    switch (access) {
        case Database::Access::ReadOnly:
            return SQLITE_OPEN_READONLY;
        case Database::Access::Create:
            return SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE;
        default:
            return SQLITE_OPEN_READWRITE;
    }
}

/// Returns an absolute path, since SQLite reads "file:.." as a URI, and an empty name as a
/// temporary database.
QByteArray FileName(const QString& path) {
    return path == u":memory:" ? path.toUtf8() : QDir().absoluteFilePath(path).toUtf8();
}

QString OwnText(int primaryCode) {
    switch (primaryCode) {
        case SQLITE_FULL:
            return u"На диске не хватает места, данные не записаны."_s;
        case SQLITE_IOERR:
            return u"Не удаётся прочитать или записать файл базы данных. Проверьте диск и "
                   u"подключение к сети."_s;
        case SQLITE_CANTOPEN:
            return u"Не удаётся открыть файл базы данных или его журнал. Проверьте, что папка "
                   u"существует и доступна для записи."_s;
        case SQLITE_NOMEM:
            return u"Не хватает памяти, чтобы выполнить команду."_s;
        default:
            return {};
    }
}

/// Returns whether a limit of SQLite was exceeded, which only the text of the error shows.
bool TellsLimit(const QString& message) {
    constexpr QLatin1StringView limits[] = {
        "too many "_L1,
        "at most "_L1,
        "Expression tree is too large"_L1,
        "parser stack overflow"_L1,
        "variable number must be between"_L1,
    };
    return std::any_of(std::begin(limits), std::end(limits),
                       [&](QLatin1StringView limit) { return message.startsWith(limit); });
}

/// Finds the index by its fields. SQLite's error contains only these ("tblMain.City,
/// tblMain.Street"), while callers and users know the index.
QString UniqueIndex(Database& database, const QString& table, const QString& fields) {
    Statement search(database,
                     "SELECT name FROM pragma_index_list(?1) AS list WHERE ?2 = "
                     "(SELECT group_concat(?1 || '.' || name, ', ') "
                     "FROM pragma_index_info(list.name))");
    search.BindText(1, table);
    search.BindText(2, fields);
    const StatementReset reset(search);
    const QString name = search.Step() ? search.Text(0) : fields;
    return name.startsWith(table + u'.') ? name.sliced(table.size() + 1) : name;
}

/// Returns an error when a table or field is missing, since another user may have dropped it. In
/// the translator's statements a table is called "t0".
std::optional<DbError> WhatIsMissing(const QString& message) {
    static const QRegularExpression field(
        u"^(?:no such column: (?:t\\d+\\.)?|table .+ has no column named )(.+)$"_s);
    static const QRegularExpression table(u"^no such table: (?:main\\.)?(.+)$"_s);
    if (const auto found = field.match(message); found.hasMatch())
        return DbError::NoField(found.captured(1));
    if (const auto found = table.match(message); found.hasMatch())
        return DbError::NoTable(found.captured(1));
    return {};
}

DbError ConstraintError(Database& database, int code, const QString& message) {
    const QString fields = message.sliced(message.indexOf(u": ") + 2);
    const QString table = fields.left(fields.indexOf(u'.'));
    switch (code) {
        case SQLITE_CONSTRAINT_NOTNULL:
            return DbError::Required(fields.sliced(table.size() + 1));
        case SQLITE_CONSTRAINT_PRIMARYKEY:
        case SQLITE_CONSTRAINT_ROWID:
            return DbError::Duplicate(u"PrimaryKey"_s, table);
        default:
            return DbError::Duplicate(UniqueIndex(database, table, fields), table);
    }
}

}  // namespace

void Database::Closer::operator()(sqlite3* database) const {
    sqlite3_close_v2(database);
}

Database::Database(const QString& path, Access access) {
    sqlite3* handle = nullptr;
    // Needs no mutex, since only one thread uses a connection.
    const int code = sqlite3_open_v2(FileName(path).constData(), &handle,
                                     OpenFlags(access) | SQLITE_OPEN_NOMUTEX, ShareVfs());
    m_handle.reset(handle);
    if (code != SQLITE_OK)
        throw Error(code);
    sqlite3_extended_result_codes(handle, 1);
    const auto wait = [](void* self, int tries) -> int {
        return static_cast<Database*>(self)->WaitForLock(tries);
    };
    sqlite3_busy_handler(handle, wait, this);
    const auto mustStop = [](void* self) -> int {
        return static_cast<Database*>(self)->MustStop();
    };
    sqlite3_progress_handler(handle, 1000, mustStop, this);
    RegisterFunctions(handle, &m_failure);
    Run(settings);
}

QString Database::Path() const {
    return QString::fromUtf8(sqlite3_db_filename(Handle(), "main"));
}

qint64 Database::SchemaVersion() {
    Statement version(*this, "PRAGMA schema_version");
    version.Step();
    return version.Int64(0);
}

void Database::CheckAfterPause(const std::function<void()>& check) {
    SetCheckAfterPause(Handle(), [this, check] {
        try {
            check();
            return true;
        } catch (const DbError& error) {
            m_failure = error;
            return false;
        }
    });
}

void Database::SetQueryOnly(bool on) noexcept {
    // This pragma sets a flag and does not touch the file, so it can't fail.
    if (std::exchange(m_isQueryOnly, on) != on)
        sqlite3_exec(Handle(), on ? "PRAGMA query_only = ON" : "PRAGMA query_only = OFF", nullptr,
                     nullptr, nullptr);
}

bool Database::WaitForLock(int tries) {
    if (!m_nextWait.hasExpired()) {
        m_nextWait.setRemainingTime(pauseBetweenWaits);
        return false;
    }
    if (tries == 0)
        m_waitEnds.setRemainingTime(busyTimeout);
    if (m_waitEnds.hasExpired()) {
        m_nextWait.setRemainingTime(pauseBetweenWaits);
        return false;
    }
    sqlite3_sleep(std::min(1 + 2 * tries, longestSleep));
    return true;
}

bool Database::MustStop() {
    if (m_stepsLeft > 0 && --m_stepsLeft == 0)
        m_hasReachedLimit = true;
    else if (m_time.IsOver())
        m_wasStopped = true;
    else
        return false;
    return true;
}

void Database::LimitSteps(int thousands) {
    m_stepsLeft = thousands;
    m_hasReachedLimit = false;
}

void Database::Run(const QByteArray& sql) {
    const int code = sqlite3_exec(Handle(), sql.constData(), nullptr, nullptr, nullptr);
    StatementEnded();
    if (code != SQLITE_OK)
        throw Error(code);
}

std::vector<StoredColumn> Database::ColumnsRead(const QByteArray& sql) {
    // SQLite calls the authorizer for each column while it prepares a statement.
    const auto collect = [](void* list, int action, const char* table, const char* name,
                            const char*, const char*) {
        auto& columns = *static_cast<std::vector<StoredColumn>*>(list);
        const StoredColumn column{QString::fromUtf8(table), QString::fromUtf8(name)};
        if (action == SQLITE_READ && !column.name.isEmpty() &&
            std::ranges::find(columns, column) == columns.end())
            columns.push_back(column);
        return SQLITE_OK;
    };
    std::vector<StoredColumn> columns;
    sqlite3_set_authorizer(Handle(), collect, &columns);
    const auto remove = qScopeGuard([this] { sqlite3_set_authorizer(Handle(), nullptr, nullptr); });
    const Statement prepared(*this, sql);
    return columns;
}

DbError Database::Error(int code) {
    if (const auto failure = std::exchange(m_failure, std::nullopt))
        return *failure;

    const int primaryCode = code & 0xff;
    const QString message = QString::fromUtf8(sqlite3_errmsg(Handle()));
    switch (code) {
        case SQLITE_CONSTRAINT_NOTNULL:
        case SQLITE_CONSTRAINT_PRIMARYKEY:
        case SQLITE_CONSTRAINT_ROWID:
        case SQLITE_CONSTRAINT_UNIQUE:
            return ConstraintError(*this, code, message);
        case SQLITE_READONLY_DBMOVED:
            return {DbError::Kind::FileInUse,
                    u"Файл базы данных \"%1\" переместили, переименовали или удалили, пока "
                    u"программа с ним работала. Верните его на место и повторите действие."_s.arg(
                        Path())};
    }
    switch (primaryCode) {
        case SQLITE_BUSY:
        case SQLITE_LOCKED:
            return DbError::Locked({});
        case SQLITE_READONLY:
            return DbError::ReadOnly(m_isQueryOnly ? u"Эта реплика создана только для чтения."_s
                                                   : u"Файл базы данных защищён от записи."_s);
        case SQLITE_INTERRUPT:
            return DbError::Stopped();
        case SQLITE_TOOBIG:
            return DbError::TooComplex();
        case SQLITE_NOTADB:
        case SQLITE_CORRUPT:
            return {DbError::Kind::Damaged,
                    u"Файл базы данных повреждён. Восстановите его из резервной копии."_s};
        default:
            if (TellsLimit(message))
                return DbError::TooComplex();
            if (const auto missing = WhatIsMissing(message))
                return *missing;
    }
    const QString text = OwnText(primaryCode);
    return {DbError::Kind::Other, text.isEmpty() ? message : text};
}
