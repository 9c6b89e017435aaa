#include "app/builtincommands.h"

#include "app/tabs.h"
#include "grid/mygrid.h"
#include "shell.h"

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
