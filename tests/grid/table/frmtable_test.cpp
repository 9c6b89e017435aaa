#include "grid/table/frmtable.h"

#include "db/messagelog.h"
#include "db/practice.h"
#include "grid/boxes/callingform.h"
#include "grid/table/mygrid.h"
#include "ui/controls/find.h"
#include "ui/grid/gridcontrol.h"
#include "ui/user.h"
#include "ui/windows/loadedwindows.h"

#include <QApplication>
#include <QCheckBox>
#include <QLineEdit>
#include <QToolBar>

using namespace Qt::StringLiterals;

namespace {

/// A visit for which a patient is chosen.
struct VisitForm : CallingForm {
    QString DbTable() const override { return u"tblVisits"_s; }
    QList<FieldBox> Boxes() const override { return boxes; }
    void Fill(const QString& field, const QString& text) override { filled += field + u'=' + text; }
    void SetForeignKey(const QString& field, const QString& key) override {
        keys += field + u'=' + key;
    }

    QList<FieldBox> boxes{{.dataField = u"Patient"_s, .caption = u"Пациент"_s}};
    QStringList filled;
    QStringList keys;
};

struct TableWindows : Practice {
    TableWindows() {
        db.SetNoUser();
        for (const QString& values :
             {u"'Вера', 'Ржев'"_s, u"'Анна', 'Старица'"_s, u"'Борис', 'Ржев'"_s})
            db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES (%1)"_s.arg(values));
        db.StoreTableCaption(u"tblMain"_s, u"Пациенты"_s);
        SetDataField(box, u"Patient"_s);
    }
    ~TableWindows() override { UnloadFormsExcept({}); }

    static AppWindow& Shown() { return *FindWindow(u"frmTable"_s); }
    static MyGrid& Grid() { return *Shown().findChild<MyGrid*>(u"mgrdMain"_s); }
    static void Press(Qt::Key key) { User::Types(Shown(), key); }

    /// What is chosen when the user does these things one after the other.
    QString Choose(std::vector<std::function<void()>> steps, const QString& presentKey = {}) {
        QString chosen;
        steps.insert(steps.begin(), [&] {
            chosen = ChooseFromTable({.dbTable = u"tblMain"_s,
                                      .returnField = u"Name"_s,
                                      .multiselectDelimiter = u"; "_s,
                                      .controlForChosen = &box,
                                      .callingForm = &form,
                                      .foreignKey = u"MainID"_s,
                                      .otherTableKey = u"ID"_s,
                                      .presentKey = presentKey});
        });
        RunProgram(steps);
        EXPECT_FALSE(IsFormLoaded(u"frmTable"_s));
        return chosen;
    }

    MessageLog told;
    QLineEdit box;
    VisitForm form;
};

void GoToRow(int number) {
    TableWindows::Grid().MainRecordset()->SetAbsolutePosition(number);
}

}  // namespace

TEST_F(TableWindows, GiveWhatIsChosen) {
    const auto choose = [] { Grid().Choose(); };
    EXPECT_EQ(Choose({[] { GoToRow(2); }, choose}), u"Анна");
    EXPECT_EQ(box.text(), u"Анна");
    box.setModified(true);
    Choose({[] { GoToRow(2); }, choose});
    EXPECT_FALSE(box.isModified()) << "the same name, but now it is a certain record";
    form.keys.removeLast();

    box.setCursorPosition(4);
    Choose({[] { GoToRow(3); }, choose});
    EXPECT_EQ(box.text(), u"Борис") << "one line holds one value";

    const auto mark = [] {
        GridControl& rows = Grid().MainGrid();
        QList<QVariant> marked;
        for (const int row : {3, 1}) {
            GoToRow(row);
            marked += rows.Bookmark();
        }
        rows.SetSelBookmarks(marked);
    };
    EXPECT_EQ(Choose({mark, choose}), u"Борис; Вера");
    EXPECT_EQ(box.text(), u"Борис; Вера");
    EXPECT_EQ(form.keys.join(u' '), u"MainID=2 MainID=3 MainID=1");

    form.boxes += {.dataField = u"MainID"_s, .caption = u"MainID"_s};
    Choose({choose});
    EXPECT_EQ(form.filled, QStringList(u"MainID=1"_s)) << "its box shows the key";
    EXPECT_EQ(Choose({choose}, u"3"_s), u"Борис") << "whoever only looks changes nothing";
}

TEST_F(TableWindows, ChooseByKey) {
    EXPECT_EQ(Choose({[] { Press(Qt::Key_Return); }}), u"Вера") << "in the quick search";
    const auto go = [](Qt::Key key) { return [key] { Press(key); }; };
    EXPECT_EQ(Choose({go(Qt::Key_Up), go(Qt::Key_Down), go(Qt::Key_Return)}), u"Анна")
        << "from the quick search into the rows";
    const auto goToRows = [] { Grid().MainGrid().setFocus(); };
    EXPECT_EQ(Choose({goToRows, [] { Press(Qt::Key_Down); }, [] { Press(Qt::Key_Return); }}),
              u"Анна");
}

TEST_F(TableWindows, ClosedWithoutAChoiceChangeNothing) {
    box.setText(u"Анна"_s);
    EXPECT_EQ(Choose({[] { Press(Qt::Key_Escape); }}), u"");
    EXPECT_EQ(Choose({[] { User::ClicksCloseBox(Shown()); }}), u"");
    // Someone closed the grids while the list was open.
    EXPECT_EQ(Choose({[] { Grid().CloseGrid(); }, [] { Grid().Choose(); },
                      [] { Press(Qt::Key_Escape); }}),
              u"");
    EXPECT_EQ(box.text(), u"Анна");
    EXPECT_TRUE(form.keys.isEmpty());
}

TEST_F(TableWindows, AskBeforeTheyOverwriteANamesake) {
    form.boxes += {.dataField = u"Town"_s, .caption = u"City"_s, .value = u"Тверь"_s};
    const auto choose = [] { Grid().Choose(); };
    const auto answer = [](Qt::Key key) {
        return [key] { User::Types(*QApplication::activeModalWidget(), key); };
    };
    const auto tick = [] {
        User::Clicks(*QApplication::activeModalWidget()->findChild<QCheckBox*>());
    };
    Choose({choose, tick, answer(Qt::Key_Escape)});
    EXPECT_TRUE(form.filled.isEmpty());
    User::Rest();
    Choose({choose, tick, answer(Qt::Key_Return)});
    EXPECT_EQ(form.filled.join(u' '), u"Town=Ржев");
    Choose({[] { GoToRow(2); }, choose});
    EXPECT_EQ(form.filled.join(u' '), u"Town=Ржев Town=Старица");
}

TEST_F(TableWindows, GiveNothingOfAHiddenField) {
    form.boxes += {.dataField = u"Town"_s, .caption = u"City"_s};
    db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
    db.SetPermissions({.fields = {{u"tblMain"_s, u"City"_s, Permission::Hidden}}});
    EXPECT_EQ(Choose({[] { Grid().Choose(); }}), u"Вера");
    EXPECT_EQ(form.filled, QStringList());
}

TEST_F(TableWindows, FindTheirTable) {
    db.StoreTableCaption(u"tblVisits"_s, u"Визиты"_s);
    const struct {
        TableWindow wanted;
        QString title;
        QString table;
    } cases[] = {
        {{.dbTable = u"tblVisits"_s}, u"Таблица \"Визиты\""_s, u"tblVisits"_s},
        {{.tableCaption = u"Визиты"_s}, u"Таблица \"Визиты\""_s, u"tblVisits"_s},
        {{.dbTable = u"tblGone"_s, .tableCaption = u"Визиты"_s},
         u"Таблица \"Визиты\""_s,
         u"tblVisits"_s},
        {{.dbTable = u"tblUsers"_s}, u"Таблица \"tblUsers\""_s, u"tblUsers"_s},
    };
    for (const auto& [wanted, title, table] : cases) {
        const frmTable* window = OpenTableWindow(wanted);
        ASSERT_TRUE(window) << title.toStdString();
        EXPECT_EQ(window->windowTitle(), title);
        EXPECT_EQ(window->Grid().DbTable(), table);
        EXPECT_FALSE(window->Grid().IsClosed());
    }
    for (const TableWindow& missing : {TableWindow{.dbTable = u"tblGone"_s}, TableWindow{}})
        EXPECT_FALSE(OpenTableWindow(missing));
    EXPECT_EQ(told.statuses.count(u"Таблица \"tblGone\" в базе данных не найдена!"_s), 2);
    EXPECT_EQ(LoadedWindows().size(), 4);
}

TEST_F(TableWindows, KeepARowThatCantBeSaved) {
    db.Con().Execute(u"CREATE UNIQUE INDEX Name ON tblMain (Name)"_s);
    frmTable* window = OpenTableWindow({.dbTable = u"tblMain"_s});
    GridControl& rows = window->Grid().MainGrid();
    rows.SetAllowUpdate(true);
    rows.FindColumn(u"Name"_s)->SetText(u"Анна"_s);
    EXPECT_FALSE(window->Unload());
    EXPECT_TRUE(window->Grid().HasPendingEdit());
    host.shuttingDown = true;
    EXPECT_TRUE(window->Unload());
    EXPECT_EQ(told.boxes.last(), u"Изменения последней строки не сохранены.");
    host.shuttingDown = false;
}

TEST_F(TableWindows, OpenWideEnoughForTheirToolbar) {
    db.Con().Execute(
        u"CREATE TABLE tblTowns (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY)"_s);
    db.StoreSetting(u"1.tblTowns.ToolbarFullString"_s, u"Add|Добавить|||1|1~Edit|Изменить|||1|1"_s);
    db.StoreSetting(u"1.tblTowns.ToolbarCaptionsVisible"_s, u"2"_s);
    OpenTableWindow({.dbTable = u"tblTowns"_s});
    QApplication::processEvents();
    EXPECT_GE(Grid().MainToolbar().width(), Grid().MainToolbar().sizeHint().width());
}
