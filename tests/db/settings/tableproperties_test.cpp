/*
 * Checks that the properties of a table or view survive being saved as settings and loaded again.
 * SaveTableProperties gets the state before and after an edit, so it can write just the
 * differences and leave alone what others changed in between. A view and its paired table share
 * their rows, and sub-table lists can belong to one user. A save either succeeds whole or leaves
 * nothing behind, and it takes an administrator. Triggers follow the same rules of sharing and
 * rights.
 */
#include "db/settings/tableproperties.h"

#include "db/practice.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int guest = 1, anna = 2, petr = 3;

struct StoredTableProperties : Practice {
    // The tests save as an administrator unless they say otherwise, because writing properties
    // throws for other roles.
    StoredTableProperties() { db.SetUser({.id = anna, .role = CDb::administratorRole.toString()}); }

    // Loads, edits a copy and saves against the loaded state. The edit runs between loading and
    // saving, so a test can change rows there as another program would.
    void Change(const std::function<void(TableProperties&)>& edit) {
        const TableProperties before = LoadTableProperties(view, anna);
        TableProperties after = before;
        edit(after);
        SaveTableProperties(view, before, after);
    }

    const QString view = u"qdfMain"_s;
    const SubTableDefinition visits{
        .table = u"tblVisits"_s, .boundField = u"MainID"_s, .mainTableField = u"ID"_s};
};

}  // namespace

TEST_F(StoredTableProperties, EveryPropertyComesBack) {
    const TableProperties wanted{.caption = u"Больные"_s,
                                 .description = u"Кратко"_s,
                                 .tipVisible = true,
                                 .tip = u"Раз\r\nдва"_s,
                                 .fontName = u"Arial"_s,
                                 .fontSize = u"12"_s,
                                 .rowHeight = 300,
                                 .headLines = 2,
                                 .editInForm = true,
                                 .floatingEditor = true,
                                 .colourRules = {{u"BackColor"_s, 255, u"City"_s, u"<>"_s, {}}},
                                 .totals = {{u"Name"_s, u"Общее количество"_s}},
                                 .treeLevels = {{u"City"_s, true, false}},
                                 .subTables = {true, anna, {visits}}};
    Change([&](TableProperties& properties) { properties = wanted; });
    EXPECT_TRUE(LoadTableProperties(view, anna) == wanted);
    // The list was saved as anna's own, so petr must not see her sub-table.
    EXPECT_TRUE(LoadTableProperties(view, petr).subTables.definitions.empty());
    EXPECT_EQ(host.refreshedTabs, 0) << "no window may work inside the transaction";
}

TEST_F(StoredTableProperties, KeepsWhatOthersChangedMeanwhileAndSharesRowsWithTheTable) {
    Set(u"tblMain.Totals"_s, u"Name|Общее количество"_s);
    Change([&](TableProperties& properties) {
        // This row appears after loading, so neither the state before nor the one after knows of
        // it. Saving must take that as no change and not as a wish to clear the tree levels.
        Set(u"qdfMain.TreeLevels"_s, u"City|Ascending|FromTable"_s);
        // The first total exists because loading the view reads the row of tblMain. Saving writes
        // the change back to that row and makes none for qdfMain.
        properties.totals[0].column = u"City"_s;
    });
    EXPECT_EQ(Stored(u"qdfMain.TreeLevels"_s), u"City|Ascending|FromTable");
    EXPECT_EQ(Stored(u"tblMain.Totals"_s), u"City|Общее количество");
    EXPECT_EQ(Stored(u"qdfMain.Totals"_s), u"");
}

TEST_F(StoredTableProperties, OneTableLeavesEditingInAFormThatIsOnForAll) {
    Set(u"EditInForm"_s, u"1"_s);
    // The false must be stored as the view's own answer. Left out as a mere default, it would give
    // way to the 1 for all tables. tblVisits has no answer of its own and still follows that 1.
    Change([](TableProperties& properties) { properties.editInForm = false; });
    EXPECT_FALSE(LoadTableProperties(view, anna).editInForm);
    EXPECT_TRUE(LoadTableProperties(u"tblVisits"_s, anna).editInForm);
}

TEST_F(StoredTableProperties, ARefusedWriteUndoesTheOthers) {
    // The index allows each value only once, so description and tip, which are the same text,
    // cannot both be stored. Whichever comes second fails in the middle of the save.
    db.Con().Execute(u"CREATE UNIQUE INDEX OnceOnly ON tblSettings (SettingValue)"_s);
    EXPECT_THROW(Change([](TableProperties& properties) {
                     properties.caption = u"Больные"_s;
                     properties.description = properties.tip = u"То же"_s;
                 }),
                 DbError);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblSettings"_s), 0);
    // The caption must be gone from memory too and not only from the file.
    EXPECT_EQ(db.GetTableCaption(view), u"");
}

TEST_F(StoredTableProperties, OnlyAdministratorsWrite) {
    db.SetUser({.id = guest, .role = CDb::userRole.toString()});
    EXPECT_THROW(Change([](TableProperties& properties) { properties.tip = u"Я"_s; }), DbError);
    // Copying sub-tables and saving triggers are refused on their own, not just the saving of
    // properties.
    EXPECT_THROW(CopySubTables(view, anna, {petr}), DbError);
    EXPECT_THROW(SaveTriggers(view, {{.sql = u"DELETE FROM tblMain"_s}}), DbError);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblSettings"_s), 0);
}

TEST_F(StoredTableProperties, ALongTriggerOfSeveralLinesComesBackAndTheLastOneTakesTheRow) {
    // The first statement has over 400 characters and line breaks inside. The second is turned off
    // and must still come back with its field and text.
    const Triggers triggers{
        {.sql = u"UPDATE tblMain\r\nSET City = '%1'\r\nWHERE ID = <ID>"_s.arg(QString(400, u'я'))},
        {.turnOn = false, .when = Trigger::When::FieldUpdate, .field = u"City"_s, .sql = u"x"_s}};
    SaveTriggers(view, triggers);
    // Saved through the view and loaded through the table, since both share one row.
    EXPECT_TRUE(LoadTriggers(u"tblMain"_s) == triggers);
    // An empty list deletes the row instead of storing an empty text.
    SaveTriggers(u"tblMain"_s, {});
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblSettings"_s), 0);
}
