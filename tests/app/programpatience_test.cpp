#include "app/programpatience.h"

#include "app/statusline.h"
#include "app/tabs.h"
#include "grid/table/mygrid.h"
#include "shell.h"
#include "ui/user.h"

#include <QLabel>

using namespace Qt::StringLiterals;

// A stranger's view would otherwise stop the program at every start, and nobody could mend it.
TEST_F(Shell, ATabWhoseViewNeverEndsOpensWithTheReason) {
    struct Patiently : ProgramPatience {
        Patiently() { Install(this); }
        bool IsOver(std::chrono::milliseconds running) override {
            const bool isOver = ProgramPatience::IsOver(running);
            if (running.count() >= 2000 && !isOver)
                User::Types(MainWindow(), Qt::Key_Escape);
            told += ReplaceStatus(u"Готово"_s);
            return isOver;
        }
        QStringList told;
    } patience;
    for (int i = 0; i < 100; ++i)
        db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s);
    MainWindow().show();
    // Without a key, all rows are read at once.
    for (const QString& select : {u"SELECT tblMain.*"_s, u"SELECT DISTINCT tblMain.Name"_s}) {
        SCOPED_TRACE(select.toStdString());
        db.Con().Execute(u"DROP VIEW qdfMain"_s);
        db.Con().Execute(u"CREATE VIEW qdfMain AS "_s + select +
                         u" FROM tblMain, tblMain AS a, tblMain AS b, tblMain AS c, tblMain AS d "
                         u"WHERE a.ID + b.ID + c.ID + d.ID + tblMain.ID < 0"_s);
        RefreshTabs();
        auto* grid = GetTabGrid(0);
        grid->Refresh();
        EXPECT_TRUE(grid->findChild<QLabel*>(u"lblError"_s)->text().contains(u"остановлен"));
    }
    EXPECT_FALSE(patience.told.filter(u"нажмите Esc"_s).isEmpty());
    EXPECT_EQ(told.boxes + told.errors, QStringList());
}
