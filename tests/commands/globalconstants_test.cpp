/*
 * Tests the editor of global constants as a modal window. RunProgram gets a list of steps: the
 * first opens the editor, and the later ones click and type in it while it is open. The result is
 * read from the stored setting Constants.
 */
#include "commands/globalconstants.h"

#include "db/messagelog.h"
#include "db/practice.h"
#include "ui/grid/gridcontrol.h"
#include "ui/user.h"

#include <QApplication>
#include <QFile>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

struct Constants : Practice {
    static QWidget& Editor() { return *QApplication::activeModalWidget(); }
    // Only builds the step; the button is looked up when the step runs, because the editor doesn't
    // exist before.
    static std::function<void()> Press(const QString& button) {
        return [=] { user.Click(*Editor().findChild<QPushButton*>(button)); };
    }

    MessageLog told;
    const std::function<void()> open = [] { ShowGlobalConstants(nullptr); };
};

}  // namespace

TEST_F(Constants, KeepBarsAndLineBreaksAndTakeTheOpenCell) {
    Set(u"Constants"_s, u"ШАПКА|а|б\rв~ИНН|1"_s);
    RunProgram({open,
                [] {
                    user.Click(CellOf(*Editor().findChild<GridControl*>(), 1, u"Value"_s));
                    // No Tab follows, so the cell is still being edited when OK is pressed. Only
                    // the first bar of an entry ends the name, so 69|02 stays whole.
                    user.Type(u"69|02"_s);
                },
                Press(u"cmdOK"_s)});
    EXPECT_EQ(Stored(u"Constants"_s), u"ШАПКА|а|б\rв~ИНН|69|02");
    EXPECT_EQ(db.GetGlobalConstant(u"ИНН"_s), u"69|02");
}

TEST_F(Constants, CancelStoresTheDefaultListButNotOverALoadedOne) {
    host.chosenFile = folder.filePath(u"Constants.ini"_s);
    QFile file(host.chosenFile);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("A|1\r\nB|2\r\n");
    file.close();
    RunProgram({open, Press(u"cmdLoad"_s), Press(u"cmdCancel"_s)});
    EXPECT_EQ(Stored(u"Constants"_s), u"A|1~B|2");

    Set(u"Constants"_s, {});
    RunProgram({open, Press(u"cmdCancel"_s)});
    EXPECT_EQ(db.GetGlobalConstant(u"CURRENCY_LEVEL1"_s), u"рубль,рубля,рублей");
}

TEST_F(Constants, AreClosedToOrdinaryUsers) {
    db.SetUser({.id = 7, .role = CDb::userRole.toString()});
    RunProgram({open});
    EXPECT_EQ(Stored(u"Constants"_s), QString());
}
