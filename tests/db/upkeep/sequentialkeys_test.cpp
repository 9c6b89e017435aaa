/*
 * Renumbers the keys of a table to 1, 2, 3 and so on, and checks that whatever refers to them
 * follows. FindKeyLinks collects the fields that hold the key, from settings, link tables and
 * views, and MakeSequential changes the key and these fields together. The fixture builds patients
 * whose old and new numbers overlap, so that a mixed-up order of updates would show. The other
 * tests cover links to rows that are gone and requests that must be refused without changing
 * anything.
 */
#include "db/upkeep/sequentialkeys.h"

#include "db/messagelog.h"
#include "db/practice.h"
#include "db/schema/design/finding.h"

using namespace Qt::StringLiterals;

namespace {

/// Patients 2, 3 and 7, each related to the others in every way.
struct SequentialKeys : Practice {
    // Patients 2, 3 and 7 become 1, 2 and 3, so 3 is the old number of Б and the new one of В, and
    // 2 is shared in the same way. Tags 4 and 7 become 1 and 2. The unique indexes on Name and
    // Owner have to survive the change.
    SequentialKeys() {
        Run({
            u"ALTER TABLE tblMain ADD COLUMN Mother INTEGER"_s,
            u"ALTER TABLE tblMain ADD COLUMN Card INTEGER"_s,
            u"CREATE TABLE tblTags (ID AutoIncrement, Tag TEXT(9))"_s,
            u"CREATE TABLE tblMain_tblTags (MainTableID INTEGER, BoundID INTEGER)"_s,
            u"CREATE TABLE tblPassports (ID AutoIncrement, Owner TEXT(9))"_s,
            u"CREATE UNIQUE INDEX Owner ON tblPassports (Owner)"_s,
            u"CREATE TABLE tblCards (ID AutoIncrement, MainID INTEGER)"_s,
            u"CREATE TABLE tblUpdatesHistory (ID AutoIncrement, MainID INTEGER)"_s,
            u"CREATE UNIQUE INDEX Name ON tblMain (Name)"_s,
            u"INSERT INTO tblMain (ID, Name, Mother, Card) VALUES (2, 'А', 7, 3)"_s,
            u"INSERT INTO tblMain (ID, Name, Mother, Card) VALUES (3, 'Б', 2, 7)"_s,
            u"INSERT INTO tblMain (ID, Name) VALUES (7, 'В')"_s,
            u"INSERT INTO tblTags (ID, Tag) VALUES (4, 'x')"_s,
            u"INSERT INTO tblTags (ID, Tag) VALUES (7, 'y')"_s,
            u"INSERT INTO tblMain_tblTags VALUES (7, 4)"_s,
            u"INSERT INTO tblMain_tblTags VALUES (3, 7)"_s,
            u"INSERT INTO tblVisits (MainID) VALUES (7)"_s,
            u"INSERT INTO tblVisits (MainID) VALUES (2)"_s,
            u"INSERT INTO tblPassports (Owner) VALUES ('3')"_s,
            u"INSERT INTO tblPassports (Owner) VALUES ('2')"_s,
            u"INSERT INTO tblPassports (Owner) VALUES ('ничей')"_s,
            u"INSERT INTO tblCards (MainID) VALUES (7)"_s,
            u"INSERT INTO tblUpdatesHistory (MainID) VALUES (7)"_s,
        });
        // The entries are parted by a carriage return. The last one ties tblCards.MainID to Card
        // and not to ID, so its 7 is a card number and must stay, whatever the field's name
        // suggests.
        Set(u"qdfMain.SubTables"_s,
            u"tblVisits|Один-ко-многим|MainID|=|ID||0\rtblTags|Многие-ко-многим|ID|=|ID||0\r"
            u"qdfMain|Один-ко-многим|Mother|=|ID||0\rtblCards|Один-ко-многим|MainID|=|Card||0"_s);
        // This relation is told from the other side: Owner of a passport holds the ID of a
        // patient, as text, and the setting belongs to one user.
        Set(u"3.tblPassports.SubTables"_s, u"qdfMain|Один-ко-многим|ID|=|Owner||0"_s);
    }

    void Run(const QStringList& statements) {
        for (const QString& sql : statements)
            db.Con().Execute(sql);
    }
    /// Returns the values of an expression in all rows, joined by blanks.
    QString All(const QString& expression, const QString& table) {
        // The table text is pasted in after FROM, so callers may add ORDER BY to it, which they
        // need wherever the order of several rows is compared.
        Recordset rows;
        rows.Open(u"SELECT %1 FROM %2"_s.arg(expression, table), db.Con());
        QStringList values;
        for (; !rows.Eof(); rows.MoveNext())
            values += rows.Fields(0).Value().toString();
        return values.join(u' ');
    }
    // The links are looked up anew at each call, because renumbering without the full list is
    // refused; tests that want a faulty list call MakeSequential themselves.
    static RenumberedKeys Renumber(const QString& table) {
        const StoredField key{table, u"ID"_s};
        return MakeSequential(key, FindKeyLinks(key));
    }
    QString Patients() { return All(u"ID & Name & Mother"_s, u"tblMain ORDER BY ID"_s); }

    MessageLog messages;
};

}  // namespace

TEST_F(SequentialKeys, KeepEveryKindOfRelation) {
    EXPECT_EQ(Renumber(u"tblMain"_s).orphans, 0);
    // The mothers follow the same map as the keys: А had 7 and now has 3, Б had 2 and now has 1,
    // and В has none.
    EXPECT_EQ(Patients(), u"1А3 2Б1 3В");
    EXPECT_EQ(All(u"MainID"_s, u"tblVisits ORDER BY ID"_s), u"3 1");
    // Numbers held as text are translated too, '3' to 2 and '2' to 1, while a text that is no
    // number stays as it is.
    EXPECT_EQ(All(u"Owner"_s, u"tblPassports ORDER BY ID"_s), u"2 1 ничей");
    EXPECT_EQ(All(u"MainID"_s, u"tblCards"_s), u"7") << "holds a card number";
    EXPECT_EQ(All(u"MainID"_s, u"tblUpdatesHistory"_s), u"7");
    Renumber(u"tblTags"_s);
    // The pairs 7-4 and 3-7 have been through both renumberings: patients 7 and 3 became 3 and 2,
    // tags 4 and 7 became 1 and 2.
    EXPECT_EQ(All(u"MainTableID & '-' & BoundID"_s, u"tblMain_tblTags ORDER BY BoundID"_s),
              u"3-1 2-2");

    // The statements below show that the unique indexes still refuse repeats, that the key counter
    // goes on after 3 and that the file is no longer held for one user.
    EXPECT_TRUE(db.CompactNeeded());
    EXPECT_THROW(Run({u"UPDATE tblMain SET Name = 'А'"_s}), DbError);
    EXPECT_THROW(Run({u"UPDATE tblPassports SET Owner = '1'"_s}), DbError);
    Run({u"INSERT INTO tblMain (Name) VALUES ('Г')"_s});
    EXPECT_EQ(db.Con().Identity(), 4);
    EXPECT_NO_THROW(Connection().Open(path)) << "others may come in again";
}

TEST_F(SequentialKeys, GiveNobodyTheVisitsOfADeletedPatient) {
    // No patient has the numbers 1 and 4, but after renumbering 1 belongs to А, and 4 goes to the
    // next new patient. Both links are therefore made negative and counted as orphans, while 0
    // means no patient and is left alone. The second run counts none, since negative numbers are
    // already out of reach.
    Run({u"INSERT INTO tblVisits (MainID) VALUES (1)"_s,
         u"INSERT INTO tblVisits (MainID) VALUES (4)"_s,
         u"INSERT INTO tblVisits (MainID) VALUES (0)"_s});
    EXPECT_EQ(Renumber(u"tblMain"_s).orphans, 2);
    EXPECT_EQ(Renumber(u"tblMain"_s).orphans, 0);
    EXPECT_EQ(All(u"MainID"_s, u"tblVisits ORDER BY ID"_s), u"3 1 -1 -4 0");

    // An empty table has no keys to change, yet the two leftover links to tags must still be put
    // out of reach of future ones.
    Run({u"DELETE FROM tblTags"_s});
    EXPECT_EQ(Renumber(u"tblTags"_s).orphans, 2);
}

TEST_F(SequentialKeys, ChangeNothingWhenRefusedOrFailing) {
    const StoredField key{u"tblMain"_s, u"ID"_s};
    const SubTableLinkRecord visits{u"tblVisits"_s, u"MainID"_s};
    // The valid link to tblVisits comes first, so a failure at the second one would show in the
    // visits if anything had been changed by then. Refused here are a missing table, another
    // table's own key as a link, and Card, which is not the key of tblMain.
    EXPECT_THROW(MakeSequential(key, {visits, {u"tblGone"_s, u"MainID"_s}}), DbError);
    EXPECT_THROW(MakeSequential(key, {visits, {u"tblCards"_s, u"ID"_s}}), DbError);
    EXPECT_THROW(MakeSequential({u"tblMain"_s, u"Card"_s}, {}), DbError);
    EXPECT_THROW(Renumber(u"tblUsers"_s), DbError);
    {
        // The second connection closes at the end of this block, so the refusal further down comes
        // from the user's role and not from a shared file.
        Connection other;
        other.Open(path);
        EXPECT_THROW(Renumber(u"tblMain"_s), DbError);
    }
    db.SetUser({.id = 7, .role = CDb::userRole.toString()});
    EXPECT_THROW(Renumber(u"tblMain"_s), DbError);
    EXPECT_EQ(Patients(), u"2А7 3Б2 7В");
    EXPECT_EQ(All(u"MainID"_s, u"tblVisits ORDER BY ID"_s), u"7 2");

    // The same call now succeeds, which shows that the refusals above came from their conditions
    // and left nothing behind that blocks the work.
    db.SetNoUser();
    Renumber(u"tblMain"_s);
    EXPECT_EQ(Patients(), u"1А3 2Б1 3В");
}

// The view shows the patient's name and no stored field of his table by its own name, and the link
// has a name that suggests nothing.
TEST_F(SequentialKeys, FollowJoinsOrChangeNothing) {
    Run({u"CREATE TABLE tblShots (ID AutoIncrement, Who INTEGER, Code TEXT(9))"_s,
         u"INSERT INTO tblShots (Who, Code) VALUES (7, 'a2')"_s,
         u"INSERT INTO tblShots (Who, Code) VALUES (3, 'a7')"_s,
         u"INSERT INTO tblShots (Who) VALUES (5)"_s,
         u"CREATE VIEW qdfShots AS SELECT tblShots.ID, NameCalc AS PatientNameCalc FROM tblShots "
         u"LEFT JOIN qdfMain ON Who = qdfMain.ID"_s});
    Renumber(u"tblMain"_s);
    // Shots of patients 7 and 3 follow to 3 and 2, and the 5, which no patient has, becomes -5.
    EXPECT_EQ(All(u"Who"_s, u"tblShots ORDER BY ID"_s), u"3 2 -5");

    // Who leaves a link out of the list, or joins by a formula, must lose nothing.
    Run({u"DELETE FROM tblMain WHERE ID = 1"_s});
    // With patient 1 deleted, 2 and 3 remain and would become 1 and 2, so there is something to
    // change and a wrongly accepted request would show.
    const QString before = Patients();
    std::vector<SubTableLinkRecord> links = FindKeyLinks({u"tblMain"_s, u"ID"_s});
    std::erase_if(links, [](const SubTableLinkRecord& link) { return link.table == u"tblShots"; });
    EXPECT_THROW(MakeSequential({u"tblMain"_s, u"ID"_s}, links), DesignError);
    // The number is hidden inside Code, where it can't be translated. After renumbering, Б would
    // be 1 and В 2, so 'a2' would show В in place of Б; the whole request is refused instead.
    Run(
        {u"CREATE VIEW qdfCoded AS SELECT tblShots.ID, tblMain.Name FROM tblShots LEFT JOIN "
         u"tblMain "
         u"ON VAL(MID(Code, 2)) = tblMain.ID"_s,
         u"UPDATE tblShots SET Code = 'a2'"_s});
    EXPECT_THROW(Renumber(u"tblMain"_s), DesignError);
    EXPECT_EQ(Patients(), before);
    EXPECT_EQ(All(u"Who"_s, u"tblShots ORDER BY ID"_s), u"3 2 -5");
}

TEST_F(SequentialKeys, MissNoLinkThatOnlyASubSelectReads) {
    Run({u"CREATE TABLE tblShots (Who INTEGER)"_s, u"INSERT INTO tblShots (Who) VALUES (7)"_s,
         u"CREATE VIEW qdfShot AS SELECT ID, (SELECT COUNT(*) FROM tblShots WHERE Who = "
         u"tblMain.ID) AS ShotsCalc FROM tblMain"_s});
    const StoredField key{u"tblMain"_s, u"ID"_s};
    std::vector<SubTableLinkRecord> links = FindKeyLinks(key);
    // The assertion proves that the link was found from the sub-select alone, before it is taken
    // out to provoke the refusal.
    ASSERT_EQ(std::erase_if(links, [](const auto& link) { return link.table == u"tblShots"; }), 1);
    EXPECT_THROW(MakeSequential(key, links), DesignError);
    EXPECT_EQ(Patients(), u"2А7 3Б2 7В");
    Renumber(u"tblMain"_s);
    // Patient 7 is now 3 and keeps his one shot; without the link the count would have dropped to
    // 0.
    EXPECT_EQ(All(u"ShotsCalc"_s, u"qdfShot ORDER BY ID"_s), u"0 0 1");
}
