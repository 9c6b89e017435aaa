/*
 * Fills the status bar of the main window and keeps the mouse pointer in step with its first
 * panel. A text given to ShowStatus passes Keeps, which may refuse it, then WithRequestToWait,
 * which may lengthen it, and PictureOf, which picks its icon. ReplaceStatus goes past all this,
 * for texts shown while a statement blocks the program. Panels are found by key through PanelOf,
 * so AddStatusPanels has to run first.
 */
#include "app/statusline.h"

#include "app/frmmain.h"
#include "app/program.h"
#include "commands/statuspanels.h"
#include "db/cdb.h"
#include "db/replicas/replicas.h"
#include "ui/looks/fonts.h"
#include "ui/looks/icons.h"
#include "ui/looks/twips.h"
#include "ui/windows/busyinput.h"
#include "ui/windows/loadedwindows.h"
#include "ui/windows/pointer.h"
#include "ui/windows/wait.h"
#include "util/files/paths.h"
#include "util/messages.h"
#include "util/values/clock.h"
#include "util/values/format.h"

#include <QScreen>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

const QString idle = u"Готово"_s;

/// In the order in which their flags are stored.
constexpr struct {
    QStringView key;
    QStringView tip;
} panels[] = {
    {u"Main", u"Статус"},
    {u"ReplicaType", u"Тип базы данных"},
    {u"Database", u"Текущая база данных"},
    {u"DatabaseSize", u"Размер базы данных"},
    {u"User", u"Пользователь"},
    {u"UserRole", u"Роль пользователя"},
    {u"Totals", u"Всего записей в главной таблице"},
    {u"CurrentDate", u"Текущая дата"},
};

// An unknown key gets the first panel, so a misspelt one overwrites the main status text instead
// of failing.
StatusPanel& PanelOf(QStringView key) {
    for (StatusPanel* panel : MainWindow().staMain->Panels()) {
        if (panel->objectName() == key)
            return *panel;
    }
    return *MainWindow().staMain->Panels().first();
}

/// A path needs room.
QString ShownName(const QString& path) {
    // A path of 76 characters is cut to its file name on any screen. Larger text needs a wider
    // screen: at a TextScale of 1.5 it takes 25920 twips.
    const bool fits =
        path.size() <= 75 && ToTwips(MainWindow().screen()->size()).width() >= 17280 * TextScale();
    return fits ? path : GetFileNameOfPath(path, true);
}

/// Others report while something is being stopped or a page is being opened; the user should go on
/// reading what he waits for.
bool Keeps(const QString& shown, const QString& text) {
    // True means that the new text is dropped. A bare "Переходим..." doesn't replace a fuller text
    // with the same beginning.
    if (shown == u"Останавливаем...")
        return !text.startsWith(u"Остановлено", Qt::CaseInsensitive) &&
               !text.startsWith(u"Заполняем аналитические поля", Qt::CaseInsensitive);
    return shown.startsWith(u"Переходим") && text == u"Переходим...";
}

QString WithRequestToWait(const QString& text) {
    const QString request = u" Ждите..."_s;
    // "Переходим..." becomes "Переходим... Ждите...". A text that already ends so is left alone,
    // so nothing is added twice. The ending also brings the hourglass in ShowStatus.
    const bool asks = text.startsWith(u"Переходим") && !text.endsWith(request) && text.size() < 100;
    return asks ? text + request : text;
}

QIcon PictureOf(const QString& text) {
    if (text.startsWith(u"Переходим"))
        return GetIcon(u"Wait"_s);
    if (text.contains(u"Страница почти загружена"))
        return GetIcon(u"JaggedDocument"_s);
    if (text.startsWith(u"Заполнили"))
        return GetIcon(u"Tick"_s);
    return text.startsWith(u"Страница загружена") ? GetIcon(u"MainTab"_s) : QIcon();
}

void ShowDate() {
    PanelOf(u"CurrentDate").SetText(Values::Format(Values::Today(), u"Short Date"_s));
}

}  // namespace

void AddStatusPanels(StatusBar& bar) {
    for (const auto& [key, tip] : panels)
        bar.AddPanel(key.toString(), tip.toString());
    // Some never close the program.
    auto* everyMinute = new QTimer(&bar);
    everyMinute->callOnTimeout(ShowDate);
    everyMinute->start(60'000);
}

// DatabaseSize and Totals aren't filled here; whoever knows them sets them by key. Type and role
// are emptied when no database is open.
void RefreshStatusBarPanels() {
    CDb& db = CDb::Instance();
    const bool isOpen = db.IsOpen();
    PanelOf(u"ReplicaType").SetText(isOpen ? ReplicaTypeText() : QString());
    StatusPanel& database = PanelOf(u"Database");
    database.SetText(ShownName(db.DbName()), db.OldVersion() ? GetIcon(u"Dead"_s) : QIcon());
    database.setToolTip(db.OldVersion() ? u"Текущая база данных старой версии!!!"_s
                                        : u"Текущая база данных"_s);
    PanelOf(u"User").SetText(db.UserName());
    PanelOf(u"UserRole").SetText(isOpen ? db.UserRole() : QString());
    ShowDate();
    SetVisibilityFromText(*MainWindow().staMain, GetStatusPanels(db.UserID()).ToText());
}

void ShowStatus(const QString& text, double seconds) {
    const bool isIdle = text == idle;
    if (!IsFormLoaded(u"frmMain"_s) || (isIdle && Program::Instance().IsStarting()))
        return;
    // Comes before the checks below, so the hourglass goes even if "Готово" is already on the
    // panel.
    if (isIdle)
        SetPointer(Pointer::Normal);
    StatusPanel& panel = PanelOf(u"Main");
    if (Keeps(panel.Text(), text))
        return;
    const QString shown = WithRequestToWait(text);
    if (shown.endsWith(u"..."))
        SetPointer(Pointer::Hourglass);
    // A repeated text returns here, without waiting for the given seconds.
    if (panel.Text() == shown)
        return;
    panel.SetText(shown, PictureOf(shown));
    if (MainWindow().isHidden()) {
        // Nobody can read the panel of a hidden window, so an error gets a message box.
        if (text.startsWith(u"ОШИБКА"))
            Messages::Installed().ShowMessage(text, Messages::Icon::Critical);
        return;
    }
    // Paints at once, since the caller may go straight on with work that keeps the event loop
    // waiting.
    panel.repaint();
    if (seconds > 0)
        Pause(seconds);
}

// Adds no request to wait and leaves the pointer alone, so that a text handed back later appears
// just as it was.
QString ReplaceStatus(const QString& text) {
    if (!IsFormLoaded(u"frmMain"_s))
        return {};
    StatusPanel& panel = PanelOf(u"Main");
    const QString before = panel.Text();
    panel.SetText(text);
    BusyInput::Paint(panel);
    return before;
}

void ShowNotice(const QString& text, double seconds, bool blink) {
    if (!IsFormLoaded(u"frmMain"_s))
        return;
    StatusPanel& panel = PanelOf(u"Main");
    if (Keeps(panel.Text(), text))
        return;
    panel.ShowNotice(text, seconds, GetIcon(u"LightOn"_s));
    if (blink)
        panel.Blink();
}

void SetStatusPanel(const QString& key, const QString& text, const QString& tip) {
    PanelOf(key).SetText(text);
    if (!tip.isEmpty())
        PanelOf(key).setToolTip(tip);
}

void ShowStatusPanel(const QString& key, bool show) {
    PanelOf(key).setVisible(show);
}

bool IsIdle() {
    // Both are needed: work may have set the hourglass while the text still says "Готово".
    return PanelOf(u"Main").Text() == idle && GetPointer() == Pointer::Normal;
}
