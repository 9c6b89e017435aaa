/*
 * Checks what becomes of a patient's visits when the patient is deleted or copied. SetTabs stores
 * descriptions of the link between the two tables, RecordDeletion and RecordCopying turn these
 * into LinkedTables, and the test hands the tables back to Run. The four visits cost 100 in all,
 * so a sum of prices tells how much was copied or is left. The remaining tests cover key numbering
 * after compaction, text keys and keys that several rows share.
 */
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/records/foreignkeys.h"
#include "db/records/recordcopying.h"
#include "db/records/recorddeletion.h"

using namespace Qt::StringLiterals;

namespace {

/// Two patients. The first has visits at 10 and 30, the second one at 20, and one at 40 has none.
struct LinkedRows : Practice {
    LinkedRows() {
        db.SetNoUser();
        Run({u"INSERT INTO tblMain (Name, City) VALUES ('Вера', '20')"_s,
             u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s,
             u"INSERT INTO tblVisits (MainID, Price) VALUES (1, 10)"_s,
             u"INSERT INTO tblVisits (MainID, Price) VALUES (1, 30)"_s,
             u"INSERT INTO tblVisits (MainID, Price) VALUES (2, 20)"_s,
             u"INSERT INTO tblVisits (MainID, Price) VALUES (0, 40)"_s,
             u"CREATE VIEW qdfCheap AS SELECT * FROM tblVisits WHERE Price < 20"_s});
    }
    ~LinkedRows() override { db.SetPermissions({}); }

    void Run(const QStringList& statements) {
        for (const QString& sql : statements)
            db.Con().Execute(sql);
    }
    // Builds one tab of seven parts between bars: Tab(visits, {}, 1) gives
    // tblVisits|Один-ко-многим|MainID|=|ID||1, with an empty condition and the read-only mark
    // last.
    static QString Tab(const QString& table, const QString& condition = {}, int readOnly = 0) {
        return u"%1|Один-ко-многим|MainID|=|ID|%2|%3"_s.arg(table, condition).arg(readOnly);
    }
    void SetTabs(const QStringList& tabs) { Set(u"qdfMain.SubTables"_s, tabs.join(u'\r')); }
    int Sum(const QString& where = u"1 = 1"_s) {
        return Value(u"SELECT SUM(Price) FROM tblVisits WHERE "_s + where).toInt();
    }

    const QString patients = u"qdfMain"_s;
    const QString visits = u"tblVisits"_s;
    MessageLog told;
};

}  // namespace

TEST_F(LinkedRows, AreDeletedAndCopiedAsTheirTabsShowThem) {
    // Each case pairs tabs with the summed price of the visits of patient 1 that they cover. With
    // an ID of 1 the third condition means Price > 15, which leaves 30. The OR case stays at 10 +
    // 30 and does not draw in the 20 of patient 2. Two tabs over the same rows take the 10 once,
    // and a read-only tab takes nothing.
    const std::pair<QStringList, int> cases[] = {
        {{Tab(u"qdfCheap"_s)}, 10},
        {{Tab(visits, u"AND Price > 20"_s)}, 30},
        {{Tab(visits, u"Price > <ID> * 15"_s)}, 30},
        {{Tab(visits, u"OR Price = 20"_s)}, 40},
        {{Tab(u"qdfCheap"_s), Tab(visits)}, 40},
        {{Tab(visits, {}, 1)}, 0},
    };
    for (const auto& [tabs, sum] : cases) {
        SCOPED_TRACE(tabs.join(u' ').toStdString());
        SetTabs(tabs);
        // Never committed, so each case starts from the same four visits.
        const Transaction undone(db.Con());
        const RecordCopying copying(patients, 1);
        const QVariant copy = copying.Run(copying.LinkedTables(), 2);
        EXPECT_EQ(Sum(u"MainID = "_s + copy.toString()), sum);
        RecordDeletion deletion(patients, 1);
        deletion.Run(deletion.LinkedTables());
        // The copies have keys from 3 up, so this sums the old visits alone: 30 + 20 + 40 = 100 -
        // 10 in the first case.
        EXPECT_EQ(Sum(u"MainID < 3"_s), 100 - sum);
    }
}

TEST_F(LinkedRows, DoNotBelongToAnEmptyLinkValue) {
    Run({u"CREATE UNIQUE INDEX City ON tblMain (City)"_s});
    SetTabs({u"tblVisits|Один-ко-многим|MainID|=|City||0"_s});
    RecordDeletion deletion(patients, 2);
    // The tab does yield a linked table. The visits stay because patient 2 has no City, and the
    // visit with MainID 0 must not pass for a match.
    ASSERT_EQ(deletion.LinkedTables().size(), 1);
    deletion.Run(deletion.LinkedTables());
    EXPECT_EQ(Sum(), 100);
}

TEST_F(LinkedRows, ThatStayAreCountedUnlessHidden) {
    SetTabs({Tab(visits)});
    db.SetUser({.id = 7, .role = CDb::userRole.toString()});
    // Of the two visits of patient 1 this hides the one at 10. Unticked, the one at 30 would
    // remain; ticked, none that can be counted, yet the hidden one is reported both times.
    db.SetPermissions({.records = {{visits, u"Price"_s, u"="_s, u"10"_s, Permission::Hidden}}});
    const RecordDeletion deletion(patients, 1);
    for (const bool isTicked : {false, true}) {
        const auto remaining =
            deletion.RemainingRows(isTicked ? deletion.LinkedTables() : std::vector<LinkedTable>());
        ASSERT_EQ(remaining.size(), 1);
        EXPECT_EQ(remaining[0].count, isTicked ? 0 : 1);
        EXPECT_TRUE(remaining[0].hasHidden);
    }
}

TEST_F(LinkedRows, KeepTheirKeysFromNewRecordsAfterCompaction) {
    const auto nextKey = [&] {
        Run({u"DELETE FROM tblMain"_s});
        const QStringList kept = EmptyTablesWithHeldKeys();
        db.Con().Close();
        DbFile::Compact(path, kept);
        db.Con().Open(path);
        Run({u"INSERT INTO tblMain (Name) VALUES ('Нина')"_s});
        return db.Con().Identity();
    };
    // Visits still name patients 1 and 2, so the new patient gets 3. Once only the visit with
    // MainID 0 is left, numbering starts again at 1.
    EXPECT_EQ(nextKey(), 3);
    Run({u"DELETE FROM tblVisits WHERE MainID > 0"_s});
    EXPECT_EQ(nextKey(), 1);
}

TEST_F(LinkedRows, FollowACopyWithATextKey) {
    Run({u"CREATE TABLE tblRooms (Code TEXT(6) CONSTRAINT PrimaryKey PRIMARY KEY, Floor INTEGER)"_s,
         u"INSERT INTO tblRooms (Code, Floor) VALUES ('A17', 2)"_s,
         u"UPDATE tblVisits SET Notes = 'A17' WHERE Price = 20"_s});
    Set(u"tblRooms.SubTables"_s, u"tblVisits|Один-ко-многим|Notes|=|Code||0"_s);
    const RecordCopying copying(u"tblRooms"_s, u"A17"_s);
    // Code holds six characters and "A17 (3)" would take seven, so the old key is shortened to
    // make room for the number.
    EXPECT_EQ(copying.Run(copying.LinkedTables(), 2), u"A1 (3)"_s);
    EXPECT_EQ(Sum(u"Notes = 'A1 (3)'"_s), 20);

    Run({u"DELETE FROM tblRooms WHERE Code = 'A17'"_s});
    EXPECT_THROW(copying.Run(), DbError) << "the original is gone";
}

TEST_F(LinkedRows, AreCopiedThroughAViewWithoutTheUniqueField) {
    Run({u"CREATE UNIQUE INDEX Name ON tblMain (Name)"_s,
         u"CREATE VIEW qdfCities AS SELECT ID, City FROM tblMain"_s});
    RecordCopying(u"qdfCities"_s, 1).Run({}, 2);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain WHERE City = '20'"_s), 3);
}

TEST_F(LinkedRows, StayWhenSeveralHaveTheKey) {
    Run({u"CREATE TABLE tblTags (MainID INTEGER)"_s, u"INSERT INTO tblTags VALUES (1)"_s,
         u"INSERT INTO tblTags VALUES (1)"_s});
    // Two rows share the key 1 and neither may be picked: the constructor throws, while
    // DeleteRecord reports the failure in its result.
    EXPECT_THROW(RecordDeletion(u"tblTags"_s, 1), DbError);
    EXPECT_FALSE(db.DeleteRecord(u"tblTags"_s, u"1"_s, u"MainID"_s).succeeded);
}
