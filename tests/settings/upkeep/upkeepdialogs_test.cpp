/*
 * Tests the dialogs that make a new database, clear tables and renumber a key, on a database file
 * with one record and one visit linked to it. The dialogs stay open while a test works on them:
 * Find and Press reach into the window loaded last, and IsShown tells whether cmdOK was accepted
 * or refused. A second Connection to the same file plays another user, who must leave before the
 * work can be done.
 */
#include "db/messagelog.h"
#include "db/practice.h"
#include "settings/upkeep/frmmakesequential.h"
#include "settings/upkeep/frmnewdb.h"
#include "ui/controls/listbox.h"
#include "ui/grid/gridcontrol.h"
#include "ui/user.h"
#include "ui/windows/loadedwindows.h"
#include "util/files/paths.h"

#include <QFileInfo>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

struct UpkeepDialogs : Practice {
    UpkeepDialogs() {
        // An ID of 5 makes renumbering visible: the record becomes 1, while a link that is left
        // alone still says 5.
        db.Con().Execute(u"INSERT INTO tblMain (ID, Name) VALUES (5, 'Иванова')"_s);
        db.Con().Execute(u"INSERT INTO tblVisits (MainID) VALUES (5)"_s);
        db.StoreTableCaption(u"tblMain"_s, u"Пациенты (все)"_s);
    }
    ~UpkeepDialogs() override {
        UnloadFormsExcept({});
        db.CloseConnection();
    }

    template <class Control>
    static Control& Find(const QString& name) {
        // Both steps are dereferenced unchecked, so a window must be open and hold a control of
        // this class and name.
        return *LoadedWindows().last()->findChild<Control*>(name);
    }
    static void Press(const QString& button) { user.Click(Find<QPushButton>(button)); }
    static bool IsShown() {
        return !LoadedWindows().isEmpty() && LoadedWindows().last()->isVisible();
    }

    DataFolderForTests dataFolder{folder.path()};
    MessageLog messages;
};

}  // namespace

TEST_F(UpkeepDialogs, NewDatabaseSparesTheUsersAndReplacesNoFileUnasked) {
    db.SetMultiuserOn(true);
    frmNewDb::FormOpen(false);
    EXPECT_EQ(Find<ListBox>(u"lstClearTables"_s).Text(),
              u"Глобальные константы (организация, адрес, счёт в банке), Пациенты (все) (tblMain), "
              u"tblVisits");
    // Here ~ parts the constants and | a name from its value. In the new database the bank and the
    // licence keep their names with empty values, and the currency gets its three word forms.
    Set(u"Constants"_s, u"НАШ_БАНК|Учебный банк~ЛИЦЕНЗИЯ|7~CURRENCY_LEVEL2|копейка"_s);
    Set(u"tblVisits.City.LookupsTable"_s, u"tblMain"_s);
    Set(u"tblVisits.City.DefaultValue"_s, u"Ржев"_s);
    const QString taken = folder.filePath(u"Занято.mdb"_s);
    DbFile::Create(taken);
    const qint64 size = QFileInfo(taken).size();
    // Both names must leave the dialog open, with one box and one question in all. The size
    // compared below shows that the existing file was not replaced.
    for (const QString& name : {u"База.mdb"_s, u"Занято.mdb"_s}) {
        Find<QLineEdit>(u"txtDbFile"_s).setText(name);
        Press(u"cmdOK"_s);
        ASSERT_TRUE(IsShown());
    }
    EXPECT_EQ(messages.boxes.size(), 1);
    EXPECT_EQ(messages.questions.size(), 1);
    EXPECT_EQ(QFileInfo(taken).size(), size);

    Find<QLineEdit>(u"txtDbFile"_s).setText(u"Своя.mdb"_s);
    Press(u"cmdOK"_s);
    EXPECT_FALSE(IsShown());
    Connection made;
    made.Open(folder.filePath(u"Своя.mdb"_s));
    EXPECT_EQ(made.QueryValue(u"SELECT COUNT(*) FROM tblMain"_s), 0);
    EXPECT_EQ(made.QueryValue(u"SELECT COUNT(*) FROM tblUsers"_s), 3);
    EXPECT_EQ(
        made.QueryValue(u"SELECT SettingValue FROM tblSettings WHERE SettingName = 'Constants'"_s),
        u"НАШ_БАНК|~ЛИЦЕНЗИЯ|~CURRENCY_LEVEL2|копейка,копейки,копеек"_s)
        << "the next practice has another bank";
    EXPECT_EQ(made.QueryValue(
                  u"SELECT COUNT(*) FROM tblSettings WHERE SettingName LIKE '%.DefaultValue'"_s),
              0)
        << "and lies in another city";
}

TEST_F(UpkeepDialogs, ClearingIsNotStartedByEnterAndStaysOpenWhenRefused) {
    frmNewDb::FormOpen(true);
    user.Press(Qt::Key_Return);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblVisits"_s), 1);

    frmNewDb::FormOpen(true);
    Press(u"cmdUncheckAllItems"_s);
    // The list counts from 0: the constants, tblMain, then tblVisits.
    Find<ListBox>(u"lstClearTables"_s).SetTicked(2, true);
    Connection other;
    other.Open(path);
    // Refused because the other connection is open. The same dialog, with its tick kept, succeeds
    // once that is closed and the question is answered with yes.
    Press(u"cmdOK"_s);
    ASSERT_TRUE(IsShown());
    other.Close();
    messages.answer = true;
    Press(u"cmdOK"_s);
    EXPECT_FALSE(IsShown());
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblVisits"_s), 0);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain"_s), 1);
}

TEST_F(UpkeepDialogs, RenumberingAsksForExclusiveUseAgainAndLeavesUntickedLinks) {
    frmMakeSequential::FormOpen(u"qdfMain"_s, u"ID"_s);
    // Unticks the only linked table, so MainID in tblVisits must not follow the new ID.
    user.Click(CellOf(Find<GridControl>(u"grdSubTables"_s), 0, u"TurnOn"_s));
    Connection other;
    other.Open(path);
    Press(u"cmdOK"_s);
    ASSERT_TRUE(IsShown());
    EXPECT_EQ(Value(u"SELECT ID FROM tblMain"_s), 5);

    other.Close();
    Press(u"cmdOK"_s);
    EXPECT_FALSE(IsShown());
    EXPECT_EQ(Value(u"SELECT ID FROM tblMain"_s), 1);
    EXPECT_EQ(Value(u"SELECT MainID FROM tblVisits"_s), 5);
    EXPECT_EQ(messages.boxes.last(),
              u"Операция по замене значений ключевого поля \"ID\" таблицы \"tblMain\" успешно "
              u"завершена.");
}
