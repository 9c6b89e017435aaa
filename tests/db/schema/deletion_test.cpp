/*
 * Checks how tables and views are deleted, both directly and through the command that asks the
 * user. The fixture adds a view over tblVisits and answers yes to questions, while MessageLog
 * gathers what the user would be shown. After a deletion the tests look at the settings, the
 * registry and the list of tables, since traces of the table are kept in each.
 */
#include "db/schema/deletion.h"

#include "db/messagelog.h"
#include "db/practice.h"
#include "db/settings/trigger.h"
#include "db/tables/tables.h"
#include "util/machine/regstore.h"

using namespace Qt::StringLiterals;

namespace {

struct Deletion : Practice {
    Deletion() {
        db.Con().Execute(u"CREATE VIEW qdfVisits AS SELECT * FROM tblVisits"_s);
        messages.answer = true;
    }

    MessageLog messages;
};

}  // namespace

TEST_F(Deletion, TakesAllThatTheSettingsSayOfTheTable) {
    // Both triggers are stored with tblMain. The one that writes to tblVisits has to go with that
    // table, the other stays.
    const Trigger ofVisits{.sql = u"UPDATE tblVisits SET Price = 0 WHERE MainID = <ID>"_s};
    const Trigger own{.sql = u"UPDATE tblMain SET Paid = -1 WHERE ID = <ID>"_s};
    // Each entry has a value before the deletion and what is left of it; an empty text means that
    // nothing is. Names count only as a whole, so tblVisits2, tblVisits_Old and tblVisitsOld are
    // other tables. A field of tblMain that is itself called tblVisits keeps its caption, and so
    // does one whose caption merely reads tblVisits. From lists just the entry of the table is cut
    // out.
    const struct {
        QString name;
        QString value;
        QString left;
    } settings[] = {
        {u"tblVisits.Caption"_s, u"Осмотры"_s, {}},
        {u"7.tblVisits.GridColWidth"_s, u"5"_s, {}},
        {u"qdfVisits.Caption"_s, u"Осмотры"_s, u"Осмотры"_s},
        {u"tblMain.tblVisits.Caption"_s, u"Поле"_s, u"Поле"_s},
        {u"tblMain.Visit.LookupsTable"_s, u"tblVisits"_s, {}},
        {u"tblMain.Visit.Caption"_s, u"tblVisits"_s, u"tblVisits"_s},
        {u"tblMain.Other.LookupsTable"_s, u"tblVisits2"_s, u"tblVisits2"_s},
        {u"qdfMain.ACalc.Formula"_s, u"(SELECT COUNT(*) FROM tblVisits)"_s, {}},
        {u"qdfMain.BCalc.Formula"_s, u"(SELECT 1 FROM tblVisits_Old)"_s,
         u"(SELECT 1 FROM tblVisits_Old)"_s},
        {u"5.VisibleTabs"_s, u"tblVisits|1~qdfMain|1~tblVisits|0~qdfVisits|1"_s,
         u"qdfMain|1~qdfVisits|1"_s},
        {u"6.VisibleTabs"_s, u"tblVisits|1"_s, {}},
        {u"tblMain.SubTables"_s, u"tblVisitsOld|a, b; c~tblVisits|Один-ко-многим|ID|=|MainID||0"_s,
         u"tblVisitsOld|a, b; c"_s},
        {u"5.tblMain.SubTables"_s, u"tblVisits|a, b"_s, u" "_s},
        {u"tblMain.Triggers"_s, TriggersToText({ofVisits, own}), TriggersToText({own})},
    };
    for (const auto& each : settings)
        db.StoreOwnSetting(each.name, each.value);
    SaveRegSetting(u"Таблица tblVisits"_s, u"1"_s);

    EXPECT_TRUE(DeleteDbTable(u"tblVisits"_s));
    // The stored settings and those that the database object holds must agree.
    for (const auto& each : settings) {
        EXPECT_EQ(Stored(each.name), each.left) << each.name.toStdString();
        EXPECT_EQ(db.Settings().Value(each.name), each.left) << each.name.toStdString();
    }
    EXPECT_FALSE(RegSettingExists(u"Таблица tblVisits"_s));
    EXPECT_TRUE(db.CompactNeeded());
    EXPECT_FALSE(TableExists(u"tblVisits"_s));
    // The unknown name makes the result false, but it doesn't save the view named after it.
    EXPECT_FALSE(DeleteDbTables({u"Nothing"_s, u"qdfVisits"_s}));
    EXPECT_FALSE(TableExists(u"qdfVisits"_s));
}

TEST_F(Deletion, IsRefusedWhereItWouldDoHarm) {
    db.StoreSetting(u"tblMain.Caption"_s, u"Пациенты"_s);
    db.Con().Execute(
        u"CREATE VIEW qdfPaid AS SELECT * FROM tblVisits "
        u"WHERE MainID IN (SELECT ID FROM tblMain)"_s);
    // The choice may be a caption with the name in brackets, a name, or a caption alone, which
    // here leads to the view qdfMain. The refusal for tblVisits names qdfPaid but not qdfVisits,
    // the table's own view, which is deleted along with it.
    const struct {
        QString chosen;
        QString told;
    } cases[] = {
        {u"Пациенты (tblMain)"_s, u"Нельзя удалять основную таблицу 'tblMain'!"_s},
        {u"qdfMain"_s, u"Нельзя удалять основную таблицу 'qdfMain'!"_s},
        {u"Пациенты"_s, u"Нельзя удалять основную таблицу 'qdfMain'!"_s},
        {u"tblSettings"_s, u"Нельзя удалять основную таблицу 'tblSettings'!"_s},
        {u"Врачи"_s, u"Таблица \"Врачи\" в базе данных не найдена!"_s},
        {u"tblVisits"_s,
         u"Нельзя удалять данную физическую таблицу, поскольку на ее основе "
         u"созданы представления: qdfPaid.\n\nСначала удалите эти представления или их поля, "
         u"взятые из этой таблицы."_s},
    };
    for (const auto& [chosen, told] : cases) {
        host.chosenItem = chosen;
        // The log goes on growing, so it is emptied to compare the message of this case alone.
        messages.boxes.clear();
        DeleteTableCommand();
        EXPECT_EQ(messages.boxes, QStringList{told}) << chosen.toStdString();
    }
    EXPECT_EQ(messages.questions, QStringList());

    host.chosenItem = u"qdfPaid"_s;
    {
        // The second connection is open for this block only. Neither the command given meanwhile
        // nor the one answered with no may delete the view.
        Connection other;
        other.Open(path);
        DeleteTableCommand();
    }
    messages.answer = false;
    DeleteTableCommand();
    EXPECT_TRUE(TableExists(u"qdfPaid"_s));
    messages.answer = true;
    DeleteTableCommand();
    EXPECT_FALSE(TableExists(u"qdfPaid"_s));
}

TEST_F(Deletion, OfAViewTellsThatItsTableStays) {
    host.chosenItem = u"qdfVisits"_s;
    DeleteTableCommand();
    EXPECT_FALSE(TableExists(u"qdfVisits"_s));
    // Stops the test here if there is no message, as the next line reads the first one.
    ASSERT_EQ(messages.boxes.size(), 1);
    EXPECT_TRUE(messages.boxes[0].contains(u"Таблица tblVisits и все её записи остались"_s));
}

TEST_F(Deletion, OfATableTakesItsView) {
    // The caption has brackets of its own, so the name of the table must be taken from the last
    // pair.
    db.StoreSetting(u"tblVisits.Caption"_s, u"Осмотры (старые)"_s);
    host.chosenItem = u"Осмотры (старые) (tblVisits)"_s;
    DeleteTableCommand();
    EXPECT_FALSE(TableExists(u"tblVisits"_s));
    EXPECT_FALSE(TableExists(u"qdfVisits"_s));
    EXPECT_EQ(messages.boxes, QStringList{u"Таблица \"Осмотры (старые)\" (tblVisits) была успешно "
                                          u"удалена из базы данных."_s});
}
