/*
 * Checks what happens to database files as files: creating, compacting, copying, backing up and
 * restoring them, and refusing what is not a database. Each test gets a temporary folder with a
 * small database at path, while copy is a name that does not exist yet. Tests compare file lists
 * and bytes before and after to show that a refused operation leaves nothing behind, and read a
 * city back to show which content a file ended up with. Crash supplies the hard case, a
 * half-changed file with its journal.
 */
#include "data/dbfile.h"

#include "data/connection.h"
#include "data/databaseidentity.h"
#include "data/dberror.h"
#include "util/files/fileerror.h"
#include "util/files/filetransfer.h"
#include "util/files/operations.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

// A file that cannot be opened gives the same answer as an empty one.
QByteArray BytesOf(const QString& path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

// The assertion leaves this function and not the test that called it; the test goes on with the
// failure recorded.
void Write(const QString& path, const QByteArray& bytes) {
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(bytes);
}

// The folder is declared first because path and copy are made from it.
struct DbFileTest : testing::Test {
    QTemporaryDir folder;
    QString path = folder.filePath(u"Клиника.mdb"_s);
    QString copy = folder.filePath(u"copy.mdb"_s);

    void SetUp() override {
        DbFile::Create(path);
        Connection connection;
        connection.Open(path);
        connection.Execute(u"CREATE TABLE tblMain (ID AutoIncrement, City TEXT(50))"_s);
        connection.Execute(u"CREATE TABLE tblOld (ID AutoIncrement, City TEXT(50))"_s);
        connection.Execute(u"INSERT INTO tblMain (City) VALUES ('Ржев')"_s);
    }

    // Opens the file through a connection of its own, closed again on return, so that the caller
    // can go on to replace or compact the file. The integrity check makes every look at a value a
    // check of the whole file too.
    static QVariant Value(const QString& file, const QString& sql) {
        Connection connection;
        connection.Open(file);
        Statement check(connection.File(), "PRAGMA integrity_check");
        check.Step();
        EXPECT_EQ(check.Text(0).toStdString(), "ok");
        check.Reset();
        return connection.QueryValue(sql);
    }
    static QVariant City(const QString& file) { return Value(file, u"SELECT City FROM tblMain"_s); }

    // Lists the top folder, subfolders included, but not what is inside them. Hidden files do not
    // show up.
    QStringList Files() {
        return QDir(folder.path()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot);
    }

    /// A file as a crash in the middle of a big change leaves it: half of the change is in it, and
    /// its journal stands beside.
    void Crash(const QString& file) {
        // The database is built under another name, because its own connection would undo the
        // change on closing. Neither the target nor its journal may exist beforehand: QFile::copy
        // does not overwrite.
        const QString source = folder.filePath(u"crashing"_s);
        DbFile::Create(source);
        {
            Database database(source);
            // The rows take about 5000 * 500 bytes = 2.5 MB, while the cache is cut to 5 pages. So
            // SQLite has to write changed pages into the file before the commit, which never
            // comes, and keeps the old pages in the journal.
            database.Run(
                "CREATE TABLE tblMain (City TEXT, N);"
                "WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 5000) "
                "INSERT INTO tblMain SELECT 'before', zeroblob(500) FROM n;"
                "PRAGMA cache_size = 5; PRAGMA synchronous = OFF;"
                "BEGIN;"
                "CREATE TABLE tblNew (N);"
                "UPDATE tblMain SET City = 'halfway'");
            // Both copies are taken while the transaction is open; once the database closes, the
            // change is rolled back and the journal is gone.
            ASSERT_TRUE(QFile::copy(source, file));
            ASSERT_TRUE(QFile::copy(DbFile::JournalOf(source), DbFile::JournalOf(file)));
        }
        // Proves that part of the change did reach the file. Otherwise the tests would pass
        // without a journal that matters.
        ASSERT_TRUE(BytesOf(file).contains("halfway"));
        QFile::remove(source);
    }
};

}  // namespace

TEST_F(DbFileTest, RefusesOtherFilesAndLeavesThemAlone) {
    struct Case {
        const char* name;
        QByteArray bytes;
        QString told;
    };
    const QByteArray ours = BytesOf(path);
    // The literals with zero bytes need their length, 4 + 15 + 2 = 21, or they would end at the
    // first zero. The last case leaves the first 100 bytes, the SQLite header, intact, so the
    // damage shows up only behind it.
    const Case cases[] = {
        {"jet", QByteArray("\0\1\0\0Standard Jet DB\0\1", 21) + QByteArray(4000, 'x'), u"Jet"_s},
        {"ace", QByteArray("\0\1\0\0Standard ACE DB\0\1", 21), u"Jet"_s},
        {"text", "Привет", u"не является базой данных"_s},
        {"empty", "", u"пуст"_s},
        {"cut off", ours.first(ours.size() / 2), u"повреждён"_s},
        {"scribbled over", QByteArray(ours).replace(100, 3000, QByteArray(3000, '\7')),
         u"повреждён"_s},
    };
    for (const auto& [name, bytes, told] : cases) {
        const QString file = folder.filePath(QString::fromLatin1(name) + u".mdb"_s);
        Write(file, bytes);
        const QStringList before = Files();
        // Opening and compacting must both refuse. The plus turns the lambdas into plain function
        // pointers, which gives the list one element type.
        for (const auto& open : {+[](const QString& name) { Connection().Open(name); },
                                 +[](const QString& name) { DbFile::Compact(name); }}) {
            try {
                open(file);
                ADD_FAILURE() << name;
            } catch (const DbError& error) {
                EXPECT_TRUE(error.Text().contains(told)) << name << ": " << error.what();
            }
        }
        EXPECT_EQ(BytesOf(file), bytes) << name;
        // No journal, lock or temporary file may stay beside a refused file.
        EXPECT_EQ(Files(), before) << name;
    }
    EXPECT_EQ(DbFile::KindOf(folder.path()), DbFile::Kind::Folder);
    EXPECT_EQ(DbFile::KindOf(folder.filePath(u"none"_s)), DbFile::Kind::Missing);
}

// POSIX drops the locks a process holds on a file as soon as it closes any descriptor of that
// file. If KindOf opened and closed the database in the ordinary way, the running transaction
// would lose its locks.
TEST_F(DbFileTest, LookingAtAnOpenFileKeepsItsLocks) {
    Connection connection;
    connection.Open(path);
    const Transaction transaction(connection);
    EXPECT_EQ(DbFile::KindOf(path), DbFile::Kind::Ours);

    // Asks through a lock of the open file description, which conflicts with ordinary locks even
    // of the same process; F_GETLK would not report them. The zeroed structure covers the whole
    // file, and its type comes back as F_UNLCK if nothing stands in the way.
    const int file = ::open(QFile::encodeName(path).constData(), O_RDWR | O_CLOEXEC);
    struct flock lock = {};
    lock.l_type = F_WRLCK;
    ASSERT_EQ(::fcntl(file, F_OFD_GETLK, &lock), 0);
    EXPECT_NE(lock.l_type, F_UNLCK);
    ::close(file);
}

TEST_F(DbFileTest, OtherWritersLeaveDatabasesAlone) {
    Connection connection;
    connection.Open(path);
    // Names alone must not decide: the files below are databases under a foreign extension,
    // reached by a symbolic or a hard link, recognisable by their first bytes alone, or by the
    // extension alone. The folder counts too, because a database lies two levels down in it.
    const auto at = [&](const char* name) { return folder.filePath(QString::fromUtf8(name)); };
    QDir().mkpath(at("scans/old"));
    ASSERT_TRUE(QFile::link(path, at("link.docx")));
    ASSERT_EQ(::link(QFile::encodeName(path).constData(), QFile::encodeName(at("hard.docx"))), 0);
    Write(at("damaged.docx"), "SQLite format 3" + QByteArray(5000, '\0'));
    Write(at("headless.mdb"), QByteArray(5000, '\0'));
    Write(at("jet.docx"), QByteArray("\0\1\0\0Standard Jet DB", 19).leftJustified(99));
    DbFile::Create(at("scans/old/copy"));
    Write(at("scan.jpg"), "scan");
    const QStringList before = Files();
    for (const QString& file :
         {path, at("link.docx"), at("hard.docx"), at("damaged.docx"), at("headless.mdb"),
          at("jet.docx"), at("scans"), DbFile::JournalOf(path), at("Клиника.ldb")}) {
        EXPECT_THROW(OutputFile::Own(file), FileError) << file.toStdString();
        // A journal or .ldb name is refused for writing even while no such file exists; there is
        // nothing to remove or rename then.
        if (!QFile::exists(file))
            continue;
        EXPECT_THROW(RemoveFromDisk(file), FileError) << file.toStdString();
        EXPECT_THROW(RenameFile(file, OutputFile::Own(at("new"))), FileError) << file.toStdString();
    }
    EXPECT_EQ(Files(), before);
    // An ordinary file can still be removed.
    RemoveFromDisk(at("scan.jpg"));
    EXPECT_FALSE(QFile::exists(at("scan.jpg")));
}

TEST_F(DbFileTest, CreateOverwritesNothing) {
    const QByteArray before = BytesOf(path);
    EXPECT_THROW(DbFile::Create(path), DbError);
    EXPECT_EQ(BytesOf(path), before);

    // What belonged to a deleted database must not be played into the new one.
    Crash(copy);
    // Removes the database and leaves its journal. The query needs no table: the integrity check
    // inside Value is what would notice old pages in the new file.
    QFile::remove(copy);
    DbFile::Create(copy);
    EXPECT_EQ(Value(copy, u"SELECT 1"_s), 1);
}

TEST_F(DbFileTest, CopiesAnOpenDatabaseOverAnOlderCopy) {
    Connection connection;
    connection.Open(path);
    // The older copy has a journal as well. Played into the fresh copy it would damage it, so it
    // has to be gone afterwards.
    Crash(copy);
    DbFile::Copy(connection, copy);
    EXPECT_EQ(City(copy), u"Ржев"_s);
    EXPECT_FALSE(QFile::exists(DbFile::JournalOf(copy)));

    Connection other;
    other.Open(copy);
    EXPECT_THROW(DbFile::Copy(connection, copy), DbError);
    other.Close();

    const QString second = folder.filePath(u"second name"_s);
    // A hard link is the same file under another name, so copying there would overwrite the source
    // while it is open.
    ASSERT_EQ(::link(QFile::encodeName(path), QFile::encodeName(second)), 0);
    EXPECT_THROW(DbFile::Copy(connection, second), DbError);
    EXPECT_THROW(DbFile::Copy(connection, folder.filePath(u"none/copy.mdb"_s)), DbError);
    EXPECT_EQ(connection.QueryValue(u"SELECT City FROM tblMain"_s), u"Ржев"_s);
}

TEST_F(DbFileTest, CompactsInPlaceAndKeepsCountersOfTablesWithRows) {
    {
        Connection connection;
        connection.Open(path);
        // Both counters stand at 70 afterwards. Then tblMain loses row 70 but keeps row 1, while
        // tblOld loses everything.
        for (const QString& table : {u"tblMain"_s, u"tblOld"_s})
            connection.Execute(u"INSERT INTO %1 (ID, City) VALUES (70, '%2')"_s.arg(table, u"x"_s));
        connection.Execute(u"DELETE FROM tblMain WHERE ID = 70"_s);
        connection.Execute(u"DELETE FROM tblOld"_s);
        EXPECT_THROW(DbFile::Compact(path), DbError);
    }
    // Reading and writing for owner, user and group and nothing for others, to see that the
    // compacted file takes over the permissions.
    ASSERT_TRUE(QFile::setPermissions(path, QFileDevice::Permissions::fromInt(0x6660)));
    const QString link = folder.filePath(u"link.mdb"_s);
    ASSERT_TRUE(QFile::link(path, link));
    // Taken before the leftovers are made, so the comparison below demands that they are gone. One
    // of them is named after another database in the folder.
    const QStringList before = Files();
    // What killed programs left goes too, once nobody can be writing it any more.
    for (const QString& name : {path + u".tempdb1"_s, copy + u".tempdb2z-journal"_s}) {
        QFile leftover(name);
        ASSERT_TRUE(leftover.open(QFile::WriteOnly));
        leftover.setFileTime(QDateTime::currentDateTime().addSecs(-4000),
                             QFile::FileModificationTime);
    }
    const QString young = copy + u".tempdb3"_s;
    Write(young, "a backup in the making");
    DbFile::Compact(link);
    // Succeeds only if the recent file was spared, and clears it away for the comparison.
    EXPECT_TRUE(QFile::remove(young));
    EXPECT_EQ(Files(), before);
    // The file behind the link was replaced, not the link itself.
    EXPECT_TRUE(QFileInfo(link).isSymLink());
    EXPECT_EQ(QFileInfo(path).permissions().toInt(), 0x6660);

    EXPECT_EQ(City(path), u"Ржев"_s);
    Connection connection;
    connection.Open(path);
    connection.Execute(u"INSERT INTO tblMain (City) VALUES ('a')"_s);
    // The counter of tblMain goes on after 70 although row 70 is gone; the emptied tblOld starts
    // again at 1.
    EXPECT_EQ(connection.Identity(), 71);
    connection.Execute(u"INSERT INTO tblOld (City) VALUES ('a')"_s);
    EXPECT_EQ(connection.Identity(), 1);
}

TEST_F(DbFileTest, CompactsIntoAnotherFileOnly) {
    const QString link = folder.filePath(u"link.mdb"_s);
    ASSERT_TRUE(QFile::link(path, link));
    // The link leads back to the source, which must not be its own target.
    EXPECT_THROW(DbFile::Compact(path, link), DbError);
    DbFile::Compact(path, copy);
    EXPECT_EQ(City(copy), u"Ржев"_s);
    EXPECT_EQ(City(path), u"Ржев"_s);
}

TEST_F(DbFileTest, PlaysBackAJournalBeforeCompacting) {
    Crash(copy);
    DbFile::Compact(copy);
    // Without the journal the rows would read 'halfway'.
    EXPECT_EQ(City(copy), u"before"_s);
}

TEST_F(DbFileTest, RestoresBesideAnOldJournalAndKeepsEveryOldFile) {
    Crash(copy);
    // Replace answers the name under which it kept the previous file. That file still reads
    // 'before', so its journal was not lost on the way.
    const QString old = DbFile::Replace(copy, path);
    EXPECT_EQ(old, copy + u".bak"_s);
    EXPECT_EQ(City(copy), u"Ржев"_s);
    EXPECT_EQ(City(old), u"before"_s);

    // The old file itself can be brought back.
    const QString second = DbFile::Replace(copy, old);
    EXPECT_EQ(City(copy), u"before"_s);
    EXPECT_EQ(City(old), u"before"_s);
    EXPECT_EQ(City(second), u"Ржев"_s);

    const QStringList before = Files();
    Connection other;
    other.Open(copy);
    EXPECT_THROW(DbFile::Replace(copy, path), DbError) << "someone works with it";
    other.Close();
    EXPECT_EQ(City(copy), u"before"_s);
    // A refused restore leaves no further .bak file.
    EXPECT_EQ(Files().filter(u".bak"_s), before.filter(u".bak"_s));
}

TEST_F(DbFileTest, CopiesTellWhoseTheyAre) {
    // Fails on a file without an identity, since the optional is taken as filled.
    const auto identity = [](const QString& file) { return *DatabaseIdentity::Of(file); };
    const DatabaseIdentity own = identity(path);
    EXPECT_FALSE(own.backup);
    Connection connection;
    connection.Open(path);
    // The last argument comes back as byHand. The id and the branch stay those of the source, and
    // the backup remembers the source's file name, not its own.
    DbFile::BackUp(connection, copy, true);
    const DatabaseIdentity backup = identity(copy);
    EXPECT_EQ(backup.id, own.id);
    EXPECT_EQ(backup.branch, own.branch);
    ASSERT_TRUE(backup.backup);
    EXPECT_EQ(backup.backup->DatabaseName(), u"Клиника.mdb"_s);
    EXPECT_TRUE(backup.backup->byHand);
    const QString derived = folder.filePath(u"derived"_s);
    // A derived database is a new one with an id of its own, unlike a backup or a compacted file.
    DbFile::Derive(connection, derived, DbFile::Start::Copy, [](Database&) {});
    EXPECT_NE(identity(derived).id, own.id);
    connection.Close();
    DbFile::Compact(path);
    EXPECT_EQ(identity(path).id, own.id);

    // Records that are entered from now on are in no older backup.
    DbFile::Replace(path, copy);
    EXPECT_EQ(identity(path).id, own.id);
    // After a restore the id stays but the branch changes, and the file no longer counts as a
    // backup.
    EXPECT_NE(identity(path).branch, own.branch);
    EXPECT_FALSE(identity(path).backup);

    // A backup that people go on working with, and a file of an older version.
    connection.Open(copy);
    EnsureIdentity(connection);
    EXPECT_FALSE(identity(copy).backup);
    EXPECT_NE(identity(copy).branch, own.branch);
    connection.File().Run("DROP TABLE MSysIdentity");
    EXPECT_FALSE(DatabaseIdentity::Of(copy));
    // EnsureIdentity has to write the missing identity even through a query-only connection, and
    // to leave it query-only.
    connection.File().SetQueryOnly(true);
    EnsureIdentity(connection);
    EXPECT_NE(identity(copy).id, 0);
    EXPECT_TRUE(connection.File().IsQueryOnly());
}

TEST_F(DbFileTest, RestoresOverADamagedFileButNotFromOne) {
    // The first 5000 bytes make a damaged file: refused as a source, accepted as the file to be
    // replaced, and then kept unrepaired as .bak.
    Write(copy, BytesOf(path).first(5000));
    EXPECT_THROW(DbFile::Replace(path, copy), DbError);
    EXPECT_EQ(City(path), u"Ржев"_s);
    DbFile::Replace(copy, path);
    EXPECT_EQ(City(copy), u"Ржев"_s);
    EXPECT_EQ(BytesOf(copy + u".bak"_s).size(), 5000);
}
