#include "app/builtincommands.h"

#include "app/tabs.h"
#include "grid/table/mygrid.h"
#include "shell.h"
#include "ui/windows/loadedwindows.h"

using namespace Qt::StringLiterals;

namespace {

struct BuiltIn : Shell {
    BuiltIn() { InstallCommands(BuiltInCommands()); }
    ~BuiltIn() override { InstallCommands({}); }
};

}  // namespace

TEST_F(BuiltIn, DeleteDoublesOfTheTableOnScreen) {
    for (const QString& values :
         {u"#2001-02-03#, 'Анна'"_s, u"#2001-02-03#, 'Анна'"_s, u"#2001-02-04#, 'Анна'"_s})
        db.Con().Execute(u"INSERT INTO tblMain (Born, Name) VALUES (%1)"_s.arg(values));
    RefreshTabs();
    told.answer = true;
    RunCommand(u"DeDuplicate"_s, {.caption = u"Удалить дубли..."_s});
    EXPECT_EQ(told.boxes, QStringList(u"Было удалено из базы записей: 1"_s));
    EXPECT_EQ(GetTabGrid(0)->RecordCount(), 2);
}

TEST_F(BuiltIn, OpenATableInAWindowOfItsOwn) {
    RefreshTabs();
    RunCommand(u"OpenTable"_s);
    EXPECT_EQ(GetCurrentGrid(), GetTabGrid(0));
    for (int windows = 1; windows <= 2; ++windows) {
        RunCommand(u"OpenTable"_s, {.parameter = u"tblUsers"_s});
        EXPECT_EQ(GetCurrentGrid()->DbTable(), u"tblUsers");
        EXPECT_EQ(LoadedWindows().size(), windows + 1);
    }
    UnloadTableWindows();
    EXPECT_EQ(GetCurrentGrid(), GetTabGrid(0));
}
