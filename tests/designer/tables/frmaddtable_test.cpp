/*
 * Drives the new-table dialog as a user does, with keystrokes and clicks on a practice database,
 * then checks the messages and the tables or views that result. The fixture opens the dialog
 * before each test body and unloads the forms afterwards, so typing starts wherever the dialog has
 * put the focus.
 */
#include "designer/tables/frmaddtable.h"

#include "db/messagelog.h"
#include "db/practice.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "ui/grid/gridcontrol.h"
#include "ui/user.h"
#include "ui/windows/loadedwindows.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

namespace {

struct NewTableDialog : Practice {
    NewTableDialog() {
        db.SetNoUser();
        frmAddTable::FormOpen(nullptr);
        QCoreApplication::processEvents();
    }
    ~NewTableDialog() override { UnloadFormsExcept({}); }

    // Looks the window up afresh on every call, so the result turns null as soon as the dialog has
    // closed.
    static AppWindow* Dialog() { return FindWindow(u"frmAddTable"_s); }
    static void Click(const char* name) {
        QWidget& control = *Dialog()->findChild<QWidget*>(QLatin1String(name));
        user.Click({control, {8, control.height() / 2}});
    }

    MessageLog told;
};

}  // namespace

TEST_F(NewTableDialog, TakesTheCellBeingTypedAndGoesToAFaultyOne) {
    user.Keys(u"'tblShots' Tab 'Прививки'"_s);
    Click("cmdAdd");
    // OK is clicked while this cell is still being edited, so the dialog itself has to take the
    // unfinished text.
    user.Type(u"Vaccine"_s);
    Click("cmdOK");
    EXPECT_EQ(told.boxes, QStringList(u"Заполните наименование поля!"_s));
    EXPECT_FALSE(TableExists(u"tblShots"_s));

    // No click comes first: the keys reach the right cell only if the refusal moved the focus
    // there.
    user.Type(u"Вакцина"_s);
    Click("cmdOK");
    EXPECT_FALSE(Dialog());
    EXPECT_EQ(GetTableFieldList(u"tblShots"_s, true).join(u' '), u"ID Наименование Вакцина");
    EXPECT_EQ(told.boxes.last(), u"Таблица \"Прививки\" (tblShots) успешно создана.");
    EXPECT_TRUE(IsFormLoaded(u"frmTable"_s));
}

TEST_F(NewTableDialog, CopiesTheFieldsOfATableWithBracketsInItsCaption) {
    db.StoreTableCaption(u"tblVisits"_s, u"Визиты (архив)"_s);
    host.chosenItem = u"Визиты (архив) (tblVisits)"_s;
    Click("cmdFieldsChooseTable");
    Click("cmdOK");
    EXPECT_EQ(GetTableFieldNames(u"tblNewTable"_s), GetTableFieldNames(u"tblVisits"_s));
}

TEST_F(NewTableDialog, StaysOpenUntilTheViewCanBeMade) {
    Click("optView");
    user.Keys(u"Ctrl+A 'SELECT Nothing FROM tblMain'"_s);
    Click("cmdOK");
    ASSERT_TRUE(Dialog());
    user.Keys(u"Ctrl+A 'SELECT City FROM tblMain'"_s);
    Click("cmdOK");
    EXPECT_EQ(GetTableFieldNames(u"qdfNewTable"_s), QStringList(u"City"_s));
}
