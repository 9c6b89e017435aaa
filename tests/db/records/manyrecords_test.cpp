/*
 * Checks changes that run over many records: ticking a yes/no field, and moving or deleting the
 * files that a text field names. AddPatients and Scans fill empty tables and count the keys from 1
 * themselves, so they have to run before other rows are added. SignIn then puts an ordinary user's
 * rules in force, and RefuseUpdatesOf makes one row fail. The tests compare the outcome of each
 * call with the rows and the files on disk.
 */
#include "data/sqlite/database.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/records/bulkchange.h"
#include "db/records/fieldfiles.h"
#include "util/files/fileerror.h"
#include "util/files/operations.h"

#include <QDir>
#include <QFile>

using namespace Qt::StringLiterals;

namespace {

using Outcome = FieldFiles::Outcome;

struct ManyRecords : Practice {
    ManyRecords() { QDir().mkpath(At(u"to"_s)); }
    ~ManyRecords() override { db.SetPermissions({}); }

    // The keys are counted here and not read back, which holds only while tblMain is empty and its
    // counter starts at 1.
    QVariantList AddPatients(int count) {
        Transaction transaction(db.Con());
        QVariantList keys;
        for (int i = 1; i <= count; ++i) {
            db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('n%1')"_s.arg(i));
            keys += i;
        }
        transaction.Commit();
        return keys;
    }
    int Ticked() { return Value(u"SELECT COUNT(*) FROM tblMain WHERE Paid"_s).toInt(); }
    void SignIn(const PermissionRules& rules) {
        db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
        db.SetPermissions(rules);
    }
    // Makes the database itself abort an update of one row, which stands for a failure in the
    // middle of a run. The trigger has a fixed name, so a test can call this once.
    void RefuseUpdatesOf(const QByteArray& table, int id) {
        db.Con().File().Run("CREATE TRIGGER Keep BEFORE UPDATE ON " + table + " WHEN old.ID = " +
                            QByteArray::number(id) + " BEGIN SELECT RAISE(ABORT, 'no'); END");
    }

    // Symbolic links in the folder are resolved, so that paths built here have one spelling and
    // can be compared as text.
    QString At(const QString& name) const {
        return QDir(folder.path()).canonicalPath() + u'/' + name;
    }
    /// Creates a file that holds its own name.
    void Create(const QString& name) {
        QDir().mkpath(QFileInfo(At(name)).path());
        QFile file(At(name));
        // A failed assertion leaves only Create; the calling test goes on.
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(name.toUtf8());
    }
    /// Creates each file and a visit that names it.
    FieldFiles Scans(const QStringList& names) {
        std::vector<NamedFile> files;
        for (const QString& name : names) {
            Create(name);
            db.Con().Execute(u"INSERT INTO tblVisits (Notes) VALUES ('%1')"_s.arg(At(name)));
            // The key equals the ID of the visit just inserted: 1 for the first name, 2 for the
            // second. A repeated name rewrites the same file but adds another visit, so two
            // records then share one file.
            files.push_back({int(files.size() + 1), At(name)});
        }
        FieldFiles scans(u"tblVisits"_s, u"Notes"_s, files);
        scans.SetTargetFolder(At(u"to"_s));
        return scans;
    }
    QString Reference(int id) {
        return Value(u"SELECT Notes FROM tblVisits WHERE ID = %1"_s.arg(id)).toString();
    }

    MessageLog told;
};

}  // namespace

TEST_F(ManyRecords, TickingSkipsProtectedRecordsAndRunsTheTriggersOfTheOthers) {
    const QVariantList keys = AddPatients(4);
    Set(u"qdfMain.Triggers"_s,
        u"<Trigger>\r\n<TurnOn>-1</TurnOn>\r\n<When>WhenUpdate</When>\r\n"
        "<Sql>INSERT INTO tblVisits (MainID) VALUES (<ID>)</Sql>\r\n</Trigger>"_s);
    SignIn({.records = {{u"tblMain"_s, u"Name"_s, u"="_s, u"n1"_s, Permission::ReadOnly},
                        {u"tblMain"_s, u"Name"_s, u"="_s, u"n2"_s, Permission::Hidden}}});
    const BulkResult result = TickRecords(u"qdfMain"_s, u"Paid"_s, keys, true);
    EXPECT_EQ(result.skipped, 2);
    EXPECT_EQ(Ticked(), 2);
    // Records 3 and 4 are ticked already, so nothing changes and their triggers do not run again;
    // the sum below stays at 3 + 4.
    EXPECT_EQ(TickRecords(u"qdfMain"_s, u"Paid"_s, keys, true).changed, 0);
    EXPECT_EQ(Value(u"SELECT SUM(MainID) FROM tblVisits"_s).toInt(), 3 + 4);

    SignIn({.fields = {{u"tblMain"_s, u"Paid"_s, Permission::ReadOnly}}});
    // A read-only field refuses the whole call, whereas protected records are merely skipped.
    EXPECT_THROW(TickRecords(u"qdfMain"_s, u"Paid"_s, keys, false), DbError);
    EXPECT_EQ(Ticked(), 2);
}

TEST_F(ManyRecords, TickingIsAllOrNothing) {
    const QVariantList keys = AddPatients(1200);
    // Record 1100 of 1200 fails, about 92 percent of the way, so progress has passed 50 by then
    // and the ticks made before it must be taken back.
    RefuseUpdatesOf("tblMain", 1100);
    int percent = 0;
    EXPECT_THROW(
        TickRecords(u"qdfMain"_s, u"Paid"_s, keys, true, [&](int done) { percent = done; }),
        DbError);
    EXPECT_GT(percent, 50);
    EXPECT_EQ(Ticked(), 0);
}

TEST_F(ManyRecords, MovedFilesOfOneNameAllSurvive) {
    // Three different files are called scan.jpg, one of them already in the target folder, and
    // visits 1 and 4 share a/scan.jpg. The two pages have companion folders of the same name.
    // Since each file holds its first name, its content tells whether a reference still leads to
    // the right one.
    const QStringList names = {u"a/scan.jpg"_s, u"b/scan.jpg"_s, u"to/scan.jpg"_s,
                               u"a/scan.jpg"_s, u"a/page.HTM"_s, u"b/page.html"_s};
    Create(u"a/page_files/1.png"_s);
    Create(u"b/page_files/1.png"_s);
    FieldFiles scans = Scans(names);
    for (const NamedFile& file : scans.Files())
        EXPECT_EQ(scans.Move(file), Outcome::Done);
    scans.Finish();
    for (int i = 0; i < names.size(); ++i) {
        EXPECT_TRUE(Reference(i + 1).startsWith(At(u"to/"_s)));
        EXPECT_EQ(ReadTextFile(Reference(i + 1)), names[i]);
    }
    EXPECT_EQ(ReadTextFile(At(u"to/page_files/1.png"_s)), u"a/page_files/1.png");
    EXPECT_TRUE(QDir(At(u"a"_s)).isEmpty());
}

TEST_F(ManyRecords, AFileOfARecordOutsideTheRunIsNotReplaced) {
    const std::vector<NamedFile> files = Scans({u"to/scan.jpg"_s, u"a/scan.jpg"_s}).Files();
    // This run knows only the second visit, so it must find for itself that to/scan.jpg is taken
    // and give the moved file another name.
    FieldFiles second(u"tblVisits"_s, u"Notes"_s, {files[1]});
    second.SetTargetFolder(At(u"to"_s));
    EXPECT_EQ(second.Move(files[1]), Outcome::Done);
    EXPECT_EQ(ReadTextFile(Reference(1)), u"to/scan.jpg");
    EXPECT_EQ(ReadTextFile(Reference(2)), u"a/scan.jpg");
}

TEST_F(ManyRecords, AMovedFileStaysForTheOtherRecordsThatNameIt) {
    const std::vector<NamedFile> files = Scans({u"a/1.jpg"_s, u"a/1.jpg"_s}).Files();
    for (const NamedFile& file : files) {
        FieldFiles run(u"tblVisits"_s, u"Notes"_s, {file});
        run.SetTargetFolder(At(u"to"_s));
        EXPECT_EQ(run.Move(file), Outcome::Done);
        // Each run moves the file for one visit. After the first, visit 2 still names a/1.jpg, so
        // the original is kept; after the second no visit does, and it goes.
        const bool isFirst = file.key == 1;
        EXPECT_EQ(run.OriginalsKept(), isFirst);
        EXPECT_EQ(QFile::exists(At(u"a/1.jpg"_s)), isFirst);
        EXPECT_EQ(ReadTextFile(Reference(1)) + ReadTextFile(Reference(2)), u"a/1.jpga/1.jpg");
    }
}

TEST_F(ManyRecords, AFileThatAProtectedRecordNamesTooStays) {
    FieldFiles scans =
        Scans({u"a/1.jpg"_s, u"a/1.jpg"_s, u"a/2.jpg"_s, u"a/2.jpg"_s, u"a/3.jpg"_s});
    const std::vector<NamedFile>& files = scans.Files();
    SignIn({.records = {{u"tblVisits"_s, u"ID"_s, u"="_s, u"1"_s, Permission::ReadOnly},
                        {u"tblVisits"_s, u"ID"_s, u"="_s, u"3"_s, Permission::Hidden}}});
    // Visits 2 and 4 may be changed themselves, but they share their files with visit 1, which is
    // read-only, and visit 3, which is hidden. Only 3.jpg belongs to one visit alone.
    EXPECT_EQ(scans.Delete(files[1]), Outcome::Skipped);
    EXPECT_EQ(scans.Move(files[3]), Outcome::Skipped);
    EXPECT_EQ(scans.Delete(files[4]), Outcome::Done);
    EXPECT_EQ(QDir(At(u"a"_s)).entryList(QDir::Files).join(u' '), u"1.jpg 2.jpg");
}

TEST_F(ManyRecords, AFileStaysWhereItsReferenceCannotChange) {
    FieldFiles scans = Scans({u"a/1.jpg"_s, u"a/2.jpg"_s, u"a/3.jpg"_s});
    const std::vector<NamedFile>& files = scans.Files();
    // Three obstacles, one for each visit: the database refuses the update of 1, visit 2 is
    // read-only, and visit 3 no longer names the file it had when the list was made. The first
    // throws, the others are skipped.
    RefuseUpdatesOf("tblVisits", 1);
    db.Con().Execute(u"UPDATE tblVisits SET Notes = 'другой' WHERE ID = 3"_s);
    SignIn({.records = {{u"tblVisits"_s, u"ID"_s, u"="_s, u"2"_s, Permission::ReadOnly}}});
    EXPECT_THROW(scans.Move(files[0]), DbError);
    for (const NamedFile& file : {files[1], files[2]}) {
        EXPECT_EQ(scans.Move(file), Outcome::Skipped);
        EXPECT_EQ(scans.Delete(file), Outcome::Skipped);
    }
    EXPECT_EQ(QDir(At(u"a"_s)).entryList(QDir::Files).size(), 3);
    EXPECT_EQ(Reference(1), files[0].path);
}

TEST_F(ManyRecords, DeletingClearsTheReferenceUnlessTheFileStays) {
    FieldFiles scans = Scans({u"a/1.jpg"_s, u"a/2.jpg"_s});
    QFile::remove(At(u"a/2.jpg"_s));
    EXPECT_EQ(scans.Delete(scans.Files()[0]), Outcome::Done);
    // The file is gone already, so the outcome differs, but the reference is cleared all the same.
    EXPECT_EQ(scans.Delete(scans.Files()[1]), Outcome::Missing);
    EXPECT_EQ(Reference(1) + Reference(2), u"");

    db.Con().Execute(u"UPDATE tblVisits SET Notes = '%1'"_s.arg(folder.path()));
    EXPECT_THROW(scans.Delete({1, folder.path()}, true), FileError) << "it holds the database";
    EXPECT_EQ(Reference(1), folder.path());
}

TEST_F(ManyRecords, AFolderIsNotCopiedIntoItself) {
    Create(u"a/b/1.jpg"_s);
    // An empty parent is the folder that holds "a" already, so the copy would land on its source;
    // the other two lie within the source.
    for (const QString& parent : {u""_s, u"a"_s, u"a/b"_s})
        EXPECT_THROW(CopyFolderInto(At(u"a/"_s), At(parent)), FileError);
    CopyFolderInto(At(u"a/"_s), At(u"to"_s));
    EXPECT_EQ(ReadTextFile(At(u"to/a/b/1.jpg"_s)), u"a/b/1.jpg");
}
