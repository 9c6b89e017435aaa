/*
 * Keeps a database's identity in the table MSysIdentity inside the file. The row with Key 1 holds
 * the id, the branch and the note of a backup, and rows with higher keys hold the backup numbers.
 * Write replaces the whole content, so a change means reading the identity, altering it in memory
 * and writing it all back. EnsureIdentity and RememberBackup do this within a transaction.
 */
#include "data/databaseidentity.h"

#include "data/connection.h"
#include "data/dbfile.h"
#include "data/duecopy.h"
#include "data/replica/member/membership.h"
#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"

#include <QFileInfo>
#include <QRandomGenerator>

#include <sqlite3.h>

using namespace Qt::StringLiterals;

namespace {

/// Returns a number that no other database draws.
qint64 RandomNumber() {
    // The shift keeps the number from being negative, and the lowest bit keeps it from being 0,
    // which stands for no id or no backup number. Drawn values 4 to 7, for example, all give 3.
    return qint64(QRandomGenerator::system()->generate64() >> 1) | 1;
}

// Id 0 occurs in a backup of a file that had no identity, because DbFile::BackUp then starts from
// an empty one.
bool IsSettled(const std::optional<DatabaseIdentity>& identity) {
    return identity && identity->id != 0 && !identity->backup;
}

}  // namespace

QString DatabaseIdentity::Backup::DatabaseName() const {
    return QFileInfo(path).fileName();
}

DatabaseIdentity DatabaseIdentity::New() {
    return {.id = RandomNumber(), .branch = RandomNumber()};
}

std::optional<DatabaseIdentity> DatabaseIdentity::Read(Database& file) {
    // For a missing table this yields no row, while the query below would fail.
    if (!Statement(file, "SELECT 1 FROM pragma_table_info('MSysIdentity')").Step())
        return {};
    Statement row(file,
                  "SELECT Id, Branch, BackupOf, BackupName, BackupTime, ByHand FROM MSysIdentity "
                  "WHERE Key = 1");
    if (!row.Step())
        return {};
    DatabaseIdentity identity{.id = row.Int64(0), .branch = row.Int64(1)};
    // Write stores a missing note as an empty path.
    if (!row.Text(2).isEmpty())
        identity.backup = {.path = row.Text(2),
                           .name = row.Text(3),
                           .time = QDateTime::fromString(row.Text(4), Qt::ISODate),
                           .byHand = row.Int64(5) != 0};
    Statement numbers(file, "SELECT Branch FROM MSysIdentity WHERE Key > 1 ORDER BY Key");
    while (numbers.Step())
        identity.backupNumbers += numbers.Int64(0);
    return identity;
}

std::optional<DatabaseIdentity> DatabaseIdentity::Of(const QString& path) {
    if (DbFile::KindOf(path) != DbFile::Kind::Ours)
        return {};
    try {
        Database file(path, Database::Access::ReadOnly);
        return Read(file);
    } catch (const DbError&) {
        return {};
    }
}

// The savepoint nests in a transaction of the caller. Without one, as in DbFile::Create, releasing
// it commits.
void DatabaseIdentity::Write(Database& file) const {
    file.Run(
        "SAVEPOINT Identity;"
        "CREATE TABLE IF NOT EXISTS MSysIdentity (Key INTEGER PRIMARY KEY, Id INTEGER, "
        "Branch INTEGER, BackupOf TEXT, BackupName TEXT, BackupTime TEXT, ByHand INTEGER);"
        "DELETE FROM MSysIdentity");
    {
        Statement row(file, "INSERT INTO MSysIdentity VALUES (1, ?, ?, ?, ?, ?, ?)");
        const Backup note = backup.value_or(Backup());
        row.Bind(1, id);
        row.Bind(2, branch);
        row.BindText(3, note.path);
        row.BindText(4, note.name);
        row.BindText(5, note.time.toString(Qt::ISODate));
        row.Bind(6, qint64(note.byHand));
        row.Step();
    }
    for (const qint64 number : backupNumbers) {
        // SQLite fills in the omitted Key with the largest one plus 1, so three numbers get 2, 3
        // and 4, and Read returns them in the same order.
        Statement row(file, "INSERT INTO MSysIdentity (Branch) VALUES (?)");
        row.Bind(1, number);
        row.Step();
    }
    file.Run("RELEASE Identity");
}

void DatabaseIdentity::Continue() {
    branch = RandomNumber();
    backup.reset();
    backupNumbers.clear();
}

void DatabaseIdentity::AddBackupNumber(qint64 number) {
    constexpr int maxNumbers = 1000;
    backupNumbers += number;
    if (backupNumbers.size() > maxNumbers)
        backupNumbers.removeFirst();
}

qint64 DatabaseIdentity::NewBackupNumber() {
    return RandomNumber();
}

void EnsureIdentity(Connection& connection) {
    Database& file = connection.File();
    if (sqlite3_db_readonly(file.Handle(), "main") || IsSettled(DatabaseIdentity::Read(file)))
        return;
    const Replica::WritableScope writable(file);
    const ProgramNotes notes(connection);
    Transaction transaction(connection);
    // Another user may have come first.
    std::optional<DatabaseIdentity> identity = DatabaseIdentity::Read(file);
    if (IsSettled(identity))
        return;
    // A backup keeps its id and starts a new branch. With id 0 there is nothing to keep, and New
    // has no backup note either.
    if (identity && identity->id != 0)
        identity->Continue();
    else
        identity = DatabaseIdentity::New();
    connection.BeforeWrite({});
    identity->Write(file);
    transaction.Commit();
}

void RememberBackup(Connection& connection, qint64 version, qint64 number) {
    Database& file = connection.File();
    const Replica::WritableScope writable(file);
    const ProgramNotes notes(connection);
    Transaction transaction(connection);
    if (connection.DataVersion() == version)
        DueCopy::Clear(file);
    std::optional<DatabaseIdentity> identity = DatabaseIdentity::Read(file);
    // A file that still carries a backup note gets no number. The commit below is needed even
    // then, for the cleared note of a due copy.
    if (number != 0 && IsSettled(identity)) {
        identity->AddBackupNumber(number);
        connection.BeforeWrite({});
        identity->Write(file);
    }
    transaction.Commit();
}
