/*
 * Edits the same data in separate files of one replica set, exchanges them and compares what each
 * file then holds. The fixture makes a master and a branch in a temporary folder; a test changes
 * either or both, calls Exchange or the steps beneath it, and reads the result as text through
 * Select, Structure or Refusal, so that a failure shows the whole content. Tests in which the
 * older edit has to lose set the times in MSysChanged by hand. Some tests add further members,
 * made by CreateFrom or copied as files, to pass changes on by a detour.
 */
#include "data/replica/exchange/receiving.h"
#include "data/replica/member.h"
#include "data/replica/member/marks.h"
#include "db/fulldisk.h"

#include <QDir>
#include <QTemporaryDir>

#include <sys/wait.h>
#include <unistd.h>

using namespace Qt::StringLiterals;
using Replica::Direction;

namespace {

// Sorted by name, because keys drawn at random would otherwise decide the order of the rows.
const QString patients = u"SELECT Name, Card FROM tblMain ORDER BY Name"_s;
// An empty value leaves a gap in the text: "tblSettings  Title М" has no KeyFieldID, and "tblUsers
// 1 UserPassword " ends with an empty LostValue.
const QString conflicts =
    u"SELECT TableName, KeyFieldID, FieldName, LostValue FROM tblReplicaConflicts "
    u"ORDER BY TableName, FieldName"_s;

// GoogleTest makes a new fixture for each test, so each begins with the patients 1 Анна and 2
// Борис and no changes left from another.
struct ReplicaSet : testing::Test {
    ReplicaSet() {
        master.Create(PathOf(u"Клиника"_s));
        // Comes before the branch is made, so that both files belong to one set. The sample rows
        // are older still and have the plain keys 1 and 2, on which the tests rely.
        Replica::MakeReplicable(master);
        branch.CreateFrom(master, PathOf(u"Филиал"_s));
    }

    QString PathOf(const QString& name) const { return folder.filePath(name + u".mdb"_s); }
    // The name goes into the statement as it stands, so it must hold neither an apostrophe nor a
    // place marker such as %2.
    static void Rename(Member& member, int id, const QString& name) {
        member.Execute(u"UPDATE tblMain SET Name = '%1' WHERE ID = %2"_s.arg(name).arg(id));
    }
    /// Doubles the patients until there are `count`, a power of two.
    static void Multiply(Member& member, int count) {
        // Each statement copies all rows, so 2 patients become 1 << 14 after 13 statements. Only
        // the name is copied: a repeated Card would break the unique index.
        while (Count(member) < count)
            member.Execute(u"INSERT INTO tblMain (Name) SELECT Name FROM tblMain"_s);
    }
    static int Count(Member& member) {
        return member.QueryValue(u"SELECT COUNT(*) FROM tblMain"_s).toInt();
    }

    // Declared before the members and therefore destroyed after them, so that the folder goes only
    // when both connections are gone.
    QTemporaryDir folder;
    Member master;
    Member branch;
};

TEST_F(ReplicaSet, NewKeysAreRandomPositiveAndTold) {
    // One patient is added through the view and one through a recordset, because Identity() has to
    // tell the new key either way.
    branch.Execute(u"INSERT INTO qdfMain (Name) VALUES ('Вера')"_s);
    const qint64 inserted = branch.Identity();
    Recordset rows;
    rows.Open(u"SELECT * FROM tblMain"_s, branch, Recordset::Keyset);
    rows.AddNew();
    rows.Fields(u"Name"_s).SetValue(u"Глеб"_s);
    rows.Update();
    const qint64 added = branch.Identity();
    // Keys counted upwards would be 3 and 4. The two bounds rule out such small and neighbouring
    // keys, and negative ones as well.
    EXPECT_GT(std::min(inserted, added), 4);
    EXPECT_GT(std::abs(inserted - added), 1);

    master.Exchange(branch);
    // The keys travel with the records: both patients have the same ID in the master as in the
    // branch where they were added.
    EXPECT_EQ(master.Select(u"SELECT ID FROM tblMain WHERE ID > 2 ORDER BY Name"_s),
              u"%1; %2"_s.arg(inserted).arg(added).toStdString());

    // So many keys, drawn blindly in one statement, would hardly ever be all different.
    Statement keys(master.File(),
                   "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n LIMIT 150000) "
                   "SELECT count(DISTINCT jet_new_key('tblMain')) FROM n");
    keys.Step();
    EXPECT_EQ(keys.Int64(0), 150000);
}

TEST_F(ReplicaSet, ARecordChangedInBothEndsEqualAndTheOtherValueCanBeRead) {
    master.Run({u"UPDATE tblMain SET Name = 'Анна М.' WHERE ID = 1"_s,
                u"UPDATE tblMain SET Name = 'Борис М.' WHERE ID = 2"_s,
                u"UPDATE tblUsers SET UserPassword = 'тайна'"_s,
                u"UPDATE tblSettings SET SettingValue = 'М' WHERE SettingName = 'Title'"_s});
    // Puts the master's edits one minute (60000 ms) back, so that the branch's are the later ones
    // whatever the speed of the test.
    master.File().Run("UPDATE MSysChanged SET Time = Time - 60000");
    // Touches the same four records as the master did, but deletes Борис, whom the master has
    // renamed.
    branch.Run({u"UPDATE tblMain SET Name = 'Анна Ф.' WHERE ID = 1"_s,
                u"DELETE FROM tblMain WHERE ID = 2"_s, u"UPDATE tblUsers SET UserPassword = 'ф'"_s,
                u"UPDATE tblSettings SET SettingValue = 'Ф' WHERE SettingName = 'Title'"_s});

    EXPECT_EQ(branch.Exchange(master), 2);
    // Nothing is left to settle the second time. A result other than 0 would mean that a settled
    // conflict is found again.
    EXPECT_EQ(branch.Exchange(master), 0);
    for (Member* member : {&master, &branch}) {
        // The later name wins for Анна, but for Борис the edit wins over the deletion, although
        // the deletion is later.
        EXPECT_EQ(member->Select(patients), "Анна Ф. 1; Борис М. 2");
        // The lost password is listed without its text, so that "тайна" can't be read from the
        // conflicts.
        EXPECT_EQ(member->Select(conflicts),
                  "tblMain 1 Name Анна М.; tblSettings  Title М; tblUsers 1 UserPassword ");
    }
}

TEST_F(ReplicaSet, ALostPicIsKeptAndAConflictFoundTwiceStandsOnce) {
    // Time 0 makes the picture older than anything done in the branch, so it is sure to lose.
    master.File().Run(
        "UPDATE tblMain SET Photo = x'0102' WHERE ID = 1; UPDATE MSysChanged SET Time = 0");
    // Writes the name that is already there. The record still counts as changed, and its empty
    // Photo wins over the master's picture.
    Rename(branch, 1, u"Анна"_s);
    // The copies are made while the edits are still unsent, so each pair of files finds the same
    // conflict by itself.
    Member masterCopy, branchCopy;
    masterCopy.CreateFrom(master, PathOf(u"Копия 1"_s));
    branchCopy.CreateFrom(branch, PathOf(u"Копия 2"_s));
    EXPECT_EQ(master.Exchange(branch), 1);
    EXPECT_EQ(masterCopy.Exchange(branchCopy), 1);
    // Brings the two findings together. The conflict must still stand once, or it would multiply
    // with each detour.
    master.Exchange(masterCopy);
    EXPECT_EQ(master.Select(conflicts), "tblMain 1 Photo ");
    // LostValue is empty for a picture; its bytes are kept in LostPic.
    EXPECT_EQ(master.QueryValue(u"SELECT LostPic FROM tblReplicaConflicts"_s),
              QByteArray("\x01\x02"));
}

// If the sign-in counted as an edit of the user's record, it would be the later one and bring the
// old password back.
TEST_F(ReplicaSet, ASignInDoesNotUndoAChangedPassword) {
    master.Execute(u"UPDATE tblUsers SET UserPassword = 'новый'"_s);
    {
        // Holds only to the end of the block, so the edits after it are marked again.
        const UnmarkedWrites unmarked(branch);
        branch.Execute(u"UPDATE tblUsers SET LastLoginTime = Now()"_s);
    }
    // The insert passes the unique index on SettingName, so the branch was made without the
    // master's 'Concurrent' row. Each file keeps its own: the master still has 1 after the
    // exchange.
    branch.Execute(u"INSERT INTO tblSettings VALUES ('Concurrent', '7')"_s);
    Rename(branch, 1, u"Аня"_s);
    EXPECT_EQ(master.Exchange(branch), 0);
    EXPECT_EQ(branch.Select(u"SELECT UserPassword FROM tblUsers"_s), "новый");
    EXPECT_EQ(master.Select(u"SELECT SettingValue FROM tblSettings"_s), "1; Клиника");
    EXPECT_EQ(master.Select(patients), "Аня 1; Борис 2");
}

// Both files get a new record with the same Card, then with the same ID. Neither can give way
// unseen, so the exchange has to refuse and name the value, the field and the table.
TEST_F(ReplicaSet, AClashIsNamedAndChangesNothingUntilItIsMended) {
    struct Case {
        QString insert, named, mending;
    };
    const Case cases[] = {
        {u"INSERT INTO tblMain (Name, Card) VALUES ('%1', 'К-77')"_s, u"'К-77' в поле 'Card'"_s,
         u"UPDATE tblMain SET Card = 'К-78' WHERE Card = 'К-77'"_s},
        {u"INSERT INTO tblMain (ID, Name) VALUES (500, '%1')"_s, u"'500' в поле 'ID'"_s,
         u"UPDATE tblMain SET ID = 501 WHERE ID = 500"_s}};
    for (const auto& [insert, named, mending] : cases) {
        master.Execute(insert.arg(u"Вера"_s));
        branch.Execute(insert.arg(u"Глеб"_s));
        // An edit that clashes with nothing. It would show in the branch if the refused exchange
        // had left a part of its work behind. The count makes the name new in each round: "Аня 3",
        // then "Аня 5".
        Rename(master, 1, u"Аня %1"_s.arg(Count(master)));
        const std::string before = master.Select(patients) + branch.Select(patients);
        const int count = Count(master);
        const QString refusal = Refusal([&] { master.Exchange(branch); });
        EXPECT_TRUE(refusal.contains(named) && refusal.contains(u"tblMain"))
            << refusal.toStdString();
        EXPECT_EQ(master.Select(patients) + branch.Select(patients), before);

        branch.Execute(mending);
        master.Exchange(branch);
        // Each file already had its own new record, so the master gains just the one from the
        // branch.
        EXPECT_EQ(Count(master), count + 1);
        EXPECT_EQ(master.Select(patients), branch.Select(patients));
    }
}

TEST_F(ReplicaSet, EqualKeysInTheHistoryAreNoClash) {
    master.Execute(u"CREATE TABLE tblUpdatesHistory (ID AutoIncrement, NewValue TEXT(9))"_s);
    // Carries the new table to the branch, which can't create it itself.
    master.Exchange(branch);
    master.Execute(u"INSERT INTO tblUpdatesHistory VALUES (500, 'м')"_s);
    branch.Execute(u"INSERT INTO tblUpdatesHistory VALUES (500, 'ф')"_s);
    // Unlike the patients with ID 500 in the test before, the two entries are taken as separate
    // records, and both files end with both.
    master.Exchange(branch);
    for (Member* member : {&master, &branch})
        EXPECT_EQ(member->Select(u"SELECT NewValue FROM tblUpdatesHistory ORDER BY NewValue"_s),
                  "м; ф");
}

TEST_F(ReplicaSet, SwappedUniqueValuesPass) {
    // 3 - ID gives Анна card 2 and Борис card 1. The cards are emptied first, because the unique
    // index would refuse the first of the two new values while the other patient still has it.
    branch.Run({u"UPDATE tblMain SET Card = Null"_s, u"UPDATE tblMain SET Card = 3 - ID"_s});
    // The master meets the same obstacle: whichever record it writes first has a card that the
    // other one still holds.
    master.Exchange(branch, Direction::Receive);
    EXPECT_EQ(master.Select(patients), "Анна 2; Борис 1");
}

// Sealing and receiving are called by hand here, to fit a deletion in between.
TEST_F(ReplicaSet, RowsWrittenAfterSealingWaitForTheNextExchange) {
    Rename(branch, 1, u"Аня"_s);
    Rename(branch, 2, u"Боря"_s);
    Replica::SealForGiving(branch);
    branch.Execute(u"DELETE FROM tblMain WHERE ID = 1"_s);
    Transaction transaction(master);
    Replica::Receive(master.File(), branch, {});
    transaction.Commit();
    // Боря arrives, but the first patient is neither renamed nor deleted: a record written after
    // the sealing is left out as a whole.
    EXPECT_EQ(master.Select(patients), "Анна 1; Боря 2");
    // The next exchange seals anew and brings the deletion.
    EXPECT_EQ(master.Exchange(branch), 0);
    EXPECT_EQ(master.Select(patients), "Боря 2");
}

TEST_F(ReplicaSet, AKillLeavesEachFileBeforeOrAfterItsDirection) {
    // 16384 patients give the progress enough steps for a kill in the middle of either direction.
    Multiply(master, 1 << 14);
    Rename(branch, 1, u"Аня"_s);
    const QString masterPath = master.Path(), branchPath = branch.Path();
    for (const int percent : {25, 75}) {
        // Both files are closed before the fork, because an SQLite connection must not be carried
        // into a child process.
        master.Close();
        branch.Close();
        if (const pid_t child = ::fork(); child == 0) {
            master.Open(masterPath);
            // SIGKILL ends the child at once, without destructors or a rollback, so the files stay
            // as a crash would leave them.
            Replica::Synchronize(master, branchPath, Direction::Both, [&](int done) {
                if (done >= percent)
                    ::raise(SIGKILL);
            });
            ::_exit(0);
        } else {
            int status = 0;
            ::waitpid(child, &status, 0);
            // If the progress never reached the wanted percentage, the child would end by
            // _exit(0), and the checks below would prove nothing.
            ASSERT_TRUE(WIFSIGNALED(status));
        }
        master.Open(masterPath);
        branch.Open(branchPath);
        // The master's records go out first and are committed before the way back begins. At 25
        // percent the branch still has 2 patients, at 75 it has all 16384, and in both cases the
        // master hasn't yet taken the new name.
        EXPECT_EQ(Count(branch), percent < 50 ? 2 : 1 << 14);
        EXPECT_EQ(master.Select(u"SELECT Name FROM tblMain WHERE ID = 1"_s), "Анна");
    }
    // The interrupted work needs no repair: a plain exchange finishes it.
    EXPECT_EQ(master.Exchange(branch), 0);
    EXPECT_EQ(master.Select(u"SELECT Name FROM tblMain WHERE ID = 1"_s), "Аня");
}

TEST_F(ReplicaSet, AFullDiskLeavesTheReceiverAndAnOldReplicaAsTheyWere) {
    Multiply(master, 1 << 13);
    const QString old = PathOf(u"Старая"_s);
    // An older replica that isn't open may be replaced, so the failure below must come from the
    // full disk and not from the existing file.
    Replica::CreateReplica(master, old, {.partial = true});
    const qint64 size = QFileInfo(old).size();
    {
        // The shortage lasts to the end of the block; the same exchange succeeds after it.
        const FullDisk full(200'000);
        EXPECT_TRUE(Failure([&] { master.Exchange(branch); }));
        EXPECT_TRUE(Failure([&] { Replica::CreateReplica(master, old, {}); }));
    }
    EXPECT_EQ(Count(branch), 2);
    EXPECT_EQ(QFileInfo(old).size(), size);
    // A replica that couldn't be finished must leave no temporary file beside the others.
    EXPECT_TRUE(QDir(folder.path()).entryList({u"*tempdb*"_s}).isEmpty());
    master.Exchange(branch);
    EXPECT_EQ(Count(branch), 1 << 13);
}

TEST_F(ReplicaSet, WrongPartnersAreRefused) {
    Member plain, stranger, changed;
    plain.Create(PathOf(u"Обычная"_s));
    stranger.Create(PathOf(u"Чужая"_s));
    Replica::MakeReplicable(stranger);
    changed.CreateFrom(master, PathOf(u"Правленая"_s));
    // Goes to the file directly and past Connection, so the table no longer agrees with what the
    // replica knows of its own structure.
    changed.File().Run("ALTER TABLE tblMain ADD COLUMN Unknown");
    // A second name for the master's own file. Comparing the paths as text wouldn't show that they
    // lead to one place.
    QFile::link(master.Path(), PathOf(u"Ссылка"_s));
    const std::pair<QString, QString> cases[] = {{plain.Path(), u"не является репликой"_s},
                                                 {stranger.Path(), u"другой набор"_s},
                                                 {changed.Path(), u"другой программой"_s},
                                                 {PathOf(u"Ссылка"_s), u"сама открытая"_s},
                                                 {PathOf(u"Нет"_s), u"не найден"_s}};
    for (const auto& [path, reason] : cases) {
        const QString refusal =
            Refusal([&] { Replica::Synchronize(master, path, Direction::Both); });
        EXPECT_TRUE(refusal.contains(reason)) << refusal.toStdString();
    }
    EXPECT_TRUE(Failure([&] { Replica::CreateReplica(master, PathOf(u"Ссылка"_s), {}); }));
    // The branch is a replica of this very set, but it is open, and a file in use must not be
    // replaced.
    EXPECT_EQ(Failure([&] { Replica::CreateReplica(master, branch.Path(), {}); }),
              DbError::Kind::FileInUse);

    Connection colleague;
    // A second connection is enough to stop the conversion, even though it has written nothing.
    colleague.Open(plain.Path());
    EXPECT_EQ(Failure([&] { Replica::MakeReplicable(plain); }), DbError::Kind::FileInUse);
}

TEST_F(ReplicaSet, ARecordEditedOutOfTheFilterReachesTheMasterAndThenLeaves) {
    Member laptop;
    // Two filters on one table must both hold: Борис with zone 2 passes the first and fails the
    // second. Tables without a filter are copied whole.
    laptop.CreateFrom(
        master, PathOf(u"Ноутбук"_s),
        {.partial = true,
         .filters = {{u"tblMain"_s, u"[Zone] < 3"_s}, {u"tblMain"_s, u"Zone <> 2"_s}}});
    EXPECT_EQ(laptop.Select(patients), "Анна 1");
    EXPECT_EQ(laptop.Select(u"SELECT UserPassword FROM tblUsers"_s), "старый");
    // Even a new replica starts without the 'Concurrent' row.
    EXPECT_EQ(laptop.Select(u"SELECT SettingName FROM tblSettings"_s), "Title");
    // A partial replica lacks records, so it can't be the source of another one.
    EXPECT_TRUE(Failure([&] { Replica::CreateReplica(laptop, PathOf(u"Ещё"_s), {}); }));

    // The filters name the old field. They have to follow the new name, or the next exchange would
    // fail or let the wrong patients in.
    Catalogue(master).RenameColumn(u"tblMain"_s, u"Zone"_s, u"Участок"_s);
    laptop.Exchange(master);
    EXPECT_EQ(laptop.Select(patients), "Анна 1");
    // Takes the record out of the laptop's own filter while the edit is still unsent.
    laptop.Execute(u"UPDATE tblMain SET Участок = 2, Name = 'Аня'"_s);
    laptop.Exchange(master, Direction::Receive);
    // Only receiving sends nothing, so the record has to stay: the laptop holds the only copy of
    // the edit.
    EXPECT_EQ(laptop.Select(patients), "Аня 1");
    master.Exchange(laptop);
    // Now the master has the edit, and the record may leave the laptop.
    EXPECT_EQ(laptop.Select(patients), "");
    // Leaving a filter is no deletion. A further exchange must not remove the patient from the
    // master.
    laptop.Exchange(master);
    EXPECT_EQ(master.Select(patients), "Аня 1; Борис 2");
}

TEST_F(ReplicaSet, APartialReplicaLearnsNoLosingValuesFromOutsideItsFilter) {
    Member laptop;
    laptop.CreateFrom(master, PathOf(u"Ноутбук"_s),
                      {.partial = true, .filters = {{u"tblMain"_s, u"Zone = 1"_s}}});
    // The patient leaves the laptop's zone in the master and gets a card that the laptop has no
    // right to see.
    master.Execute(u"UPDATE tblMain SET Zone = 2, Card = 'тайна' WHERE ID = 1"_s);
    // Makes the master's edit the older one, so that its values lose to the laptop's.
    master.File().Run("UPDATE MSysChanged SET Time = 0");
    Rename(laptop, 1, u"Аня"_s);
    laptop.Exchange(master, Direction::Receive);
    EXPECT_EQ(laptop.Select(conflicts), "");
    EXPECT_EQ(laptop.Exchange(master), 3);
    // The exchange returns 3, yet the laptop's list stays empty: the losing 'тайна' belongs to a
    // record outside its filter.
    EXPECT_EQ(laptop.Select(conflicts), "");
    EXPECT_EQ(master.Select(patients), "Аня 1; Борис 2");
}

TEST_F(ReplicaSet, AReadOnlyReplicaRefusesEditsAndReceives) {
    Member viewer;
    viewer.CreateFrom(master, PathOf(u"Просмотр"_s), {.readOnly = true});
    Rename(master, 1, u"Аня"_s);
    viewer.Exchange(master);
    EXPECT_EQ(Failure([&] { Rename(viewer, 2, u"Боря"_s); }), DbError::Kind::ReadOnly);
    EXPECT_EQ(viewer.Select(patients), "Аня 1; Борис 2");

    Replica::LeaveSet(viewer);
    viewer.Execute(u"INSERT INTO tblMain (Name) VALUES ('Вера')"_s);
    // Outside the set the keys are counted again, so the patient after 1 and 2 gets 3.
    EXPECT_EQ(viewer.Identity(), 3);
    EXPECT_EQ(viewer.Structure().find("MSysChanged"), std::string::npos);
}

TEST_F(ReplicaSet, OnlyTheMasterChangesTheStructure) {
    Catalogue catalogue(branch);
    const QString table = u"tblMain"_s, field = u"Zone"_s;
    // Tries both ways to a change, SQL statements and the catalogue, since each has to be refused.
    const std::function<void()> changes[] = {
        [&] { branch.Execute(u"ALTER TABLE tblMain ADD COLUMN X INTEGER"_s); },
        [&] { branch.Execute(u"DROP VIEW qdfMain"_s); },
        [&] { catalogue.SetNullable(table, field, false); },
        [&] { catalogue.SetDefault(table, field, u"1"_s); },
        [&] { catalogue.SetPosition(table, field, 1); },
        [&] { catalogue.RenameColumn(table, field, u"X"_s); },
        [&] { catalogue.RetypeColumn(table, u"Zone TEXT"_s); },
        [&] { catalogue.DeleteIndex(table, u"Card"_s); }};
    for (const auto& change : changes)
        EXPECT_TRUE(Refusal(change).startsWith(u"Невозможно изменение структуры"));
    EXPECT_TRUE(Failure([&] { master.Execute(u"DROP TABLE tblReplicaConflicts"_s); }));
    // The refusals must also leave no trace: a change made before the refusal would show here.
    EXPECT_EQ(master.Structure(), branch.Structure());
}

TEST_F(ReplicaSet, ANewStructureArrivesAroundUnsentWork) {
    // Unsent work that the new structure doesn't fit: patients without a zone, two equal empty
    // names, and a link in a table that is about to be replaced.
    branch.Run({u"INSERT INTO tblMain (Name, Card) VALUES ('Вера', '3')"_s,
                u"INSERT INTO tblMain (Name) VALUES ('')"_s,
                u"INSERT INTO tblMain (Name) VALUES ('')"_s,
                u"INSERT INTO tblLinks VALUES (Null, 'связь')"_s});
    const QString table = u"tblMain"_s;
    Catalogue catalogue(master);
    master.Run({u"DROP TABLE tblLinks"_s, u"CREATE TABLE tblLinks (Other INTEGER)"_s,
                u"INSERT INTO tblLinks VALUES (5)"_s,
                u"ALTER TABLE tblMain ADD COLUMN Town TEXT(20) DEFAULT 'Ржев'"_s,
                u"DROP VIEW qdfMain"_s, u"CREATE VIEW qdfMain AS SELECT Town FROM tblMain"_s});
    // Changed after the field was added, so the rows that exist by then hold 'Ржев'. The branch's
    // unsent patients must get 'Ржев' too and not 'Тверь'.
    catalogue.SetDefault(table, u"Town"_s, u"'Тверь'"_s);
    catalogue.SetNullable(table, u"Zone"_s, false);
    catalogue.SetNullable(table, u"Name"_s, true);
    master.Execute(u"CREATE UNIQUE INDEX ByName ON tblMain (Name)"_s);
    // Swaps two names by way of a third. The values must follow their fields, so Card ends with
    // the names and Name with the cards.
    catalogue.RenameColumn(table, u"Name"_s, u"Swap"_s);
    catalogue.RenameColumn(table, u"Card"_s, u"Name"_s);
    catalogue.RenameColumn(table, u"Swap"_s, u"Card"_s);
    catalogue.SetPosition(table, u"Town"_s, 2);

    // Sending alone is refused, because the branch can't give records in an older structure
    // without first taking the new one.
    EXPECT_TRUE(Refusal([&] { branch.Exchange(master, Direction::Send); }).contains(u"старее"));
    EXPECT_EQ(branch.Exchange(master), 1);
    EXPECT_EQ(branch.Structure(), master.Structure());
    for (Member* member : {&master, &branch}) {
        // The missing zones have become 0. The two empty names stand side by side under the new
        // unique index, which they can do only as Null.
        EXPECT_EQ(member->Select(u"SELECT Card, Name, Zone, Town FROM tblMain ORDER BY Card"_s),
                  "  0 Ржев;   0 Ржев; Анна 1 1 Ржев; Борис 2 2 Ржев; Вера 3 0 Ржев");
        EXPECT_EQ(member->Select(u"SELECT * FROM tblLinks"_s), "5");
        // The new tblLinks has no field for the unsent link, so its text is kept as a conflict.
        EXPECT_EQ(member->Select(conflicts), "tblLinks  Name связь");
    }
}

TEST_F(ReplicaSet, ANewUniqueIndexNamesTheUnsentValueThatBreaksIt) {
    // Differs from Анна only in case, which the unique index takes for the same value.
    branch.Execute(u"INSERT INTO tblMain (Name) VALUES ('АННА')"_s);
    master.Execute(u"CREATE UNIQUE INDEX Name ON tblMain (Name)"_s);
    const std::string before = branch.Structure();
    EXPECT_TRUE(Refusal([&] {
                    branch.Exchange(master);
                }).contains(u"'анна' в поле 'Name'", Qt::CaseInsensitive));
    // The index arrives as a whole or not at all: after the refusal the branch keeps its old
    // structure.
    EXPECT_EQ(branch.Structure(), before);
}

TEST_F(ReplicaSet, ANewTypeCostsOnlyTheUnsentValuesThatDontFit) {
    master.Execute(u"ALTER TABLE tblMain ADD COLUMN Room TEXT(20) DEFAULT '7'"_s);
    Member laptop;
    laptop.CreateFrom(master, PathOf(u"Ноутбук"_s));
    branch.Exchange(master);
    // '17' will fit a number and '12а' below will not. The laptop gives its patient to the branch,
    // so the master hears of it only from there.
    laptop.Execute(u"INSERT INTO tblMain (Name, Card, Room) VALUES ('Вера', '3', '17')"_s);
    laptop.Exchange(branch);
    branch.Execute(u"INSERT INTO tblMain (Name, Card, Room) VALUES ('Глеб', '4', '12а')"_s);
    Rename(branch, 1, u"Аня"_s);
    branch.Execute(u"DELETE FROM tblMain WHERE ID = 2"_s);
    // A default that is no number must not stop the change of type, nor touch the rows that hold
    // '7'.
    Catalogue(master).SetDefault(u"tblMain"_s, u"Room"_s, u"'новый'"_s);
    Catalogue(master).RetypeColumn(u"tblMain"_s, u"Room INTEGER"_s);

    // What the laptop gives in the first round can reach the branch only in the second. The repeat
    // also shows that the lost '12а' is entered once.
    for (int round = 0; round < 2; ++round) {
        branch.Exchange(master);
        laptop.Exchange(master);
    }
    for (Member* member : {&master, &branch, &laptop}) {
        EXPECT_EQ(member->Select(u"SELECT Name, Room FROM tblMain ORDER BY Name"_s),
                  "Аня 7; Вера 17; Глеб ");
        EXPECT_EQ(member->Select(u"SELECT FieldName, LostValue FROM tblReplicaConflicts"_s),
                  "Room 12а");
    }
}

TEST_F(ReplicaSet, ANewTypeLeavesUnsentEditsOfRowsThatAreEmptyThere) {
    const QString text = u"TEXT(20) NOT NULL DEFAULT ''"_s;
    for (const auto& [before, after] :
         {std::pair(text, u"INTEGER"_s), {u"INTEGER"_s, text}, {text, u"YESNO"_s}}) {
        // Gives each pair of types its own field: FromTEXTINTE, FromINTETEXT, FromTEXTYESN.
        const QString field = u"From"_s + before.first(4) + after.first(4);
        SCOPED_TRACE(field.toStdString());
        master.Execute(u"ALTER TABLE tblMain ADD COLUMN %1 %2"_s.arg(field, before));
        branch.Exchange(master);
        Member laptop;
        laptop.CreateFrom(master, PathOf(field));
        laptop.Execute(u"UPDATE tblMain SET %1 = 1 WHERE ID = 1"_s.arg(field));
        // This patient has nothing in the new field. The change of type must not pass for a later
        // edit of the record and undo the new name.
        Rename(laptop, 2, field);
        Catalogue(master).RetypeColumn(u"tblMain"_s, field + u' ' + after);

        // The laptop meets the new type through the branch, and its edits go the same way back to
        // the master.
        branch.Exchange(master);
        laptop.Exchange(branch);
        master.Exchange(branch);
        for (Member* member : {&master, &branch, &laptop}) {
            EXPECT_EQ(member->Select(u"SELECT Name FROM tblMain WHERE %1 <> 0"_s.arg(field)),
                      "Анна");
            EXPECT_EQ(member->Select(u"SELECT Name FROM tblMain WHERE ID = 2"_s),
                      field.toStdString());
            EXPECT_EQ(member->Select(conflicts), "");
        }
    }
}

TEST_F(ReplicaSet, TextsThatBecomeOneNumberAreNamedWhereOnlyOneMayStand) {
    // As texts '02' and '2' differ, but as numbers both are 2, and Борис already has that card.
    branch.Execute(u"INSERT INTO tblMain (Name, Card) VALUES ('Вера', '02')"_s);
    Catalogue(master).RetypeColumn(u"tblMain"_s, u"Card INTEGER"_s);
    EXPECT_TRUE(Refusal([&] { branch.Exchange(master); }).contains(u"'2' в поле 'Card'"));
    branch.Execute(u"UPDATE tblMain SET Card = '3' WHERE Card = '02'"_s);
    branch.Exchange(master);
    EXPECT_EQ(master.Select(patients), "Анна 1; Борис 2; Вера 3");
}

TEST_F(ReplicaSet, ARestoredMasterCatchesUpUnlessItWasChangedMeanwhile) {
    Member restored, forked;
    // Two plain copies of the master's file stand for backups taken at the same moment.
    for (const auto& [copy, name] : {std::pair(&restored, u"1"_s), std::pair(&forked, u"2"_s)}) {
        DbFile::Copy(master, PathOf(name));
        copy->Open(PathOf(name));
    }
    master.Execute(u"ALTER TABLE tblMain ADD COLUMN X INTEGER"_s);
    forked.Execute(u"ALTER TABLE tblMain ADD COLUMN Y INTEGER"_s);
    master.Exchange(branch);
    // An index made this way doesn't count as a change of the structure, so the copy can still
    // catch up. The new field Y in the other copy does count, and that copy is refused.
    Catalogue(restored).EnsureIndexed(u"tblMain"_s, u"Zone"_s);
    restored.Exchange(branch);
    EXPECT_EQ(restored.Structure(), master.Structure());
    EXPECT_TRUE(Refusal([&] { forked.Exchange(branch); }).contains(u"независимо"));

    Catalogue(master).EnsureIndexed(u"tblMain"_s, u"X"_s);
    branch.Exchange(master);
    EXPECT_EQ(branch.Structure(), master.Structure());
}

TEST_F(ReplicaSet, ARestoredMasterTakesTheNewStructureFromAPartialReplica) {
    Member laptop, restored;
    laptop.CreateFrom(master, PathOf(u"laptop"_s),
                      {.partial = true, .filters = {{u"tblMain"_s, u"Zone = 1"_s}}});
    // The backup knows nothing of the four changes that follow and has to learn them from the
    // laptop.
    DbFile::Copy(master, PathOf(u"backup"_s));
    const QString table = u"tblMain"_s;
    master.Execute(u"ALTER TABLE tblMain ADD COLUMN Town TEXT(20) DEFAULT 'Ржев'"_s);
    // The field passes through two types and then gets a new name, so the restored file must
    // repeat more than the last step.
    Catalogue(master).RetypeColumn(table, u"Card INTEGER"_s);
    Catalogue(master).RetypeColumn(table, u"Card DOUBLE"_s);
    Catalogue(master).RenameColumn(table, u"Card"_s, u"Number"_s);
    laptop.Exchange(master);
    laptop.Execute(u"INSERT INTO tblMain (Zone, Name, Number) VALUES (1, 'Вера', 3.5)"_s);

    restored.Open(PathOf(u"backup"_s));
    EXPECT_EQ(restored.Exchange(laptop), 0);
    EXPECT_EQ(restored.Structure(), master.Structure());
    // Борис is not on the laptop.
    EXPECT_EQ(restored.Select(u"SELECT Name, Number, Town FROM tblMain ORDER BY Name"_s),
              "Анна 1 Ржев; Борис 2 Ржев; Вера 3,5 Ржев");
    // The branch hasn't met the master since the changes. It learns them from the restored file,
    // which had them from the laptop.
    EXPECT_EQ(restored.Exchange(branch), 0);
    EXPECT_EQ(branch.Select(u"SELECT Name, Number FROM tblMain ORDER BY Name"_s),
              "Анна 1; Борис 2; Вера 3,5");
}

}  // namespace
