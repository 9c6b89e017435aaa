#include "grid/table/commands/treeconfig.h"

#include "db/messagelog.h"
#include "db/practice.h"
#include "grid/table/mygrid.h"
#include "util/machine/regstore.h"

#include <QFile>

using namespace Qt::StringLiterals;

namespace {

struct TreeConfigFiles : Practice {
    TreeConfigFiles() {
        db.SetNoUser();
        grid.SetDbTable(u"tblMain"_s);
        grid.OpenGrid();
    }
    QString Write(const QString& name, const QString& text) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write(text.toUtf8());
        return file.fileName();
    }

    MessageLog told;
    MyGrid grid;
};

}  // namespace

TEST_F(TreeConfigFiles, ComesFromAFileOfTheTable) {
    const QString levels = u"City|Ascending|FromTable"_s;
    const QString first = Write(u"Города.ini"_s, u"[Tree]\r\n"_s + levels + u"\r\n"_s);
    EXPECT_TRUE(LoadTreeConfig(grid, first));
    EXPECT_EQ(grid.TreeLevels(), levels);
    EXPECT_EQ(Stored(u"tblMain.TreeLevels"_s), levels);

    for (const QString& text : {u"[Tree]"_s, u"Просто письмо"_s, u"Phone|Ascending"_s})
        EXPECT_FALSE(LoadTreeConfig(grid, Write(u"Другое.ini"_s, text)));
    EXPECT_FALSE(LoadTreeConfig(grid, folder.filePath(u"Нет.ini"_s)));
    EXPECT_EQ(told.boxes.size(), 4);
    EXPECT_EQ(Stored(u"tblMain.TreeLevels"_s), levels);

    const QString second = Write(u"Второе.ini"_s, levels);
    EXPECT_TRUE(LoadTreeConfig(grid, second));
    EXPECT_TRUE(LoadTreeConfig(grid, first));
    EXPECT_EQ(GetRegSetting(u"tblMain.LastTreeConfigs"_s), first + u'~' + second);
}
