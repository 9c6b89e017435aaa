/*
 * Checks the status line of the main window: its text, the pointer, the idle state that hangs on
 * them, and the timed refresh that waits for idleness. Texts are sent through ShowStatus and
 * ShowNotice, and the first panel is read back. Most tests open the main window first, because
 * errors go to a box while it is hidden.
 */
#include "app/statusline.h"

#include "app/autorefresh.h"
#include "app/tabs.h"
#include "grid/table/mygrid.h"
#include "shell.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/pointer.h"
#include "ui/windows/wait.h"

#include <QElapsedTimer>

using namespace Qt::StringLiterals;

namespace {

struct StatusLine : Shell {
    // The pointer belongs to the whole application, so an hourglass left by a test must not pass
    // to the next.
    ~StatusLine() override { SetPointer(Pointer::Normal); }
    QString Text() const { return MainWindow().staMain->Panels().first()->Text(); }
};

}  // namespace

TEST_F(StatusLine, TellsWorkAndIdleness) {
    MainWindow().Open();
    ShowStatus(u"Загрузка..."_s);
    EXPECT_EQ(GetPointer(), Pointer::Hourglass);
    EXPECT_FALSE(IsIdle());
    ShowStatus(u"Готово"_s);
    EXPECT_TRUE(IsIdle());

    SetPointer(Pointer::Hourglass);
    // While the program is starting, even "Готово" must not take the hourglass away.
    Program::Instance().phase = Program::Phase::Starting;
    ShowStatus(u"Готово"_s);
    EXPECT_EQ(GetPointer(), Pointer::Hourglass);

    ShowNotice(u"Фильтры сохранены"_s, 0.05);
    // The first notice would end after 0.05 seconds. Its timer must not clear the second, which is
    // still there at 0.1 and gone by 0.6.
    ShowNotice(u"Фильтры сохранены"_s, 0.5);
    Pause(0.1);
    EXPECT_EQ(Text(), u"Фильтры сохранены") << "as long as the last one";
    Pause(0.5);
    EXPECT_EQ(Text(), u"Готово");
}

TEST_F(StatusLine, KeepsWhatTheUserWaitsFor) {
    MainWindow().Open();
    // 99 characters are the longest text that still gets " Ждите..." added; with one more it is
    // shown as it is.
    const QString almostTooLong = u"Переходим"_s.leftJustified(99, u'.');
    const struct {
        QString told;
        QString shown;
    } steps[] = {
        {u"Переходим к записи"_s, u"Переходим к записи Ждите..."_s},
        {u"Переходим..."_s, u"Переходим к записи Ждите..."_s},
        {almostTooLong, almostTooLong + u" Ждите..."_s},
        {almostTooLong + u'.', almostTooLong + u'.'},
        {u"Останавливаем..."_s, u"Останавливаем..."_s},
        {u"Загрузка..."_s, u"Останавливаем..."_s},
        {u"Готово"_s, u"Останавливаем..."_s},
        {u"ОСТАНОВЛЕНО на записи 5"_s, u"ОСТАНОВЛЕНО на записи 5"_s},
        {u"Готово"_s, u"Готово"_s},
    };
    // The steps build on each other. A bare "Переходим..." doesn't replace the fuller text, and
    // after "Останавливаем..." neither loading nor "Готово" shows until "ОСТАНОВЛЕНО" has come.
    for (const auto& [told, shown] : steps) {
        ShowStatus(told);
        EXPECT_EQ(Text(), shown) << told.toStdString();
    }
    EXPECT_TRUE(IsIdle());
}

TEST_F(StatusLine, BlinksTwiceAndKeepsItsText) {
    MainWindow().Open();
    StatusPanel& panel = *MainWindow().staMain->Panels().first();
    ShowStatus(u"Поле заблокировано"_s);
    const QImage whole = panel.grab().toImage();
    panel.Blink();
    int changes = 0;
    QImage before = whole;
    QElapsedTimer time;
    // Two blinks are four changes of the picture: off, on, off, on. It is sampled about every 10
    // milliseconds, and the limit of 5 seconds keeps a panel that never blinks from hanging the
    // test.
    for (time.start(); changes < 4 && time.elapsed() < 5000; Pause(0.01)) {
        EXPECT_EQ(Text(), u"Поле заблокировано");
        const QImage now = panel.grab().toImage();
        changes += now != before;
        before = now;
    }
    EXPECT_EQ(changes, 4);
    EXPECT_EQ(before, whole);
}

TEST_F(StatusLine, ShowsErrorsInABoxWhileItIsHidden) {
    ShowStatus(u"ОШИБКА: нет места на диске"_s, 60);
    // Only the error may reach the box; an ordinary message is not shown there.
    ShowStatus(u"Сохранение..."_s, 60);
    EXPECT_EQ(told.boxes, QStringList(u"ОШИБКА: нет места на диске"_s));
}

TEST_F(StatusLine, TellsOfWhichDatabaseAndUser) {
    db.SetMultiuserOn(true);
    db.SetUser({.id = 2, .name = u"Анна"_s, .role = u"Администратор"_s});
    RefreshStatusBarPanels();
    QStringList shown;
    for (const StatusPanel* panel : MainWindow().staMain->Panels())
        shown += panel->isHidden() ? u"-"_s : panel->Text();
    // The screen of the tests is a narrow one.
    EXPECT_EQ(shown.mid(1), QStringList({u"Обычная"_s, u"База.mdb"_s, u"-"_s, u"Анна"_s,
                                         u"Администратор"_s, u"-"_s, u"-"_s}));
}

TEST_F(StatusLine, IsIdleWhenTablesAreRefreshedByTime) {
    db.StoreSetting(u"RefreshByTimer"_s, u"1"_s);
    db.StoreSetting(u"RefreshByTimerSeconds"_s, u"90"_s);
    MainWindow().Open();
    Pause(0);
    RefreshTabs();
    ShowStatus(u"Готово"_s);
    AutoRefresh refresh;
    // Adds one row before ticking, so the count tells whether a refresh took place. With 90
    // seconds set, one tick is too few and two are enough: 0, then 2. During the export the third
    // row stays unseen, and the next refresh finds 4.
    const auto countAfterTicks = [&](int ticks) {
        db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s);
        for (; ticks > 0; --ticks)
            refresh.Tick();
        return GetTabGrid(0)->RecordCount();
    };
    EXPECT_EQ(countAfterTicks(1), 0);
    EXPECT_EQ(countAfterTicks(1), 2);
    ShowStatus(u"Экспорт..."_s);
    EXPECT_EQ(countAfterTicks(2), 2);
    ShowStatus(u"Готово"_s);
    EXPECT_EQ(countAfterTicks(2), 4);
    // Between two cells of a row that is not finished.
    GetTabGrid(0)->MainGrid().StartRow();
    EXPECT_EQ(countAfterTicks(2), 4);
}
