/*
 * Edits the settings common to all users and the personal ones of a chosen user. m_stored holds
 * what was last loaded or stored; SaveSettings compares the controls with it, stores the
 * difference through StoreProgramSettings and applies the result to the open windows. The switches
 * for the updates history and the multiuser mode go through functions of their own afterwards, the
 * second of them only on OK. m_restartNeeded collects the reasons for a restart until the user is
 * asked.
 */
#include "settings/program/frmsettings.h"

#include "commands/commandtable.h"
#include "db/cdb.h"
#include "db/host.h"
#include "db/settings/tablesettings.h"
#include "db/users/multiuser.h"
#include "db/users/rights.h"
#include "db/users/signin.h"
#include "grid/panes/picturespane.h"
#include "grid/table/mygrid.h"
#include "settings/program/commonpanel.h"
#include "settings/program/maintabstrip.h"
#include "settings/program/visibletabseditor.h"
#include "ui/controls/combobox.h"
#include "ui/controls/find.h"
#include "ui/controls/maintabs.h"
#include "ui/controls/scrollpane.h"
#include "ui/controls/value.h"
#include "ui/controls/wrappedtip.h"
#include "ui/forms/dialogparts.h"
#include "ui/windows/formposition.h"
#include "ui/windows/loadedwindows.h"
#include "ui/windows/screenroom.h"
#include "util/messages.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

/// The command that opens the permission editor; its parameter is the user's key.
const QString permissionsCommand = u"Permissions"_s;

QLabel* MakeHeading(const char* name, const QString& text, const QString& tip) {
    auto* heading = Named<QLabel>(name, text);
    QFont font = heading->font();
    font.setBold(true);
    heading->setFont(font);
    heading->setToolTip(WrappedTip(tip));
    return heading;
}

/// Makes an open grid follow the stored settings of the signed-in user.
void UpdateGrid(MyGrid& grid, bool editInFormChanged) {
    grid.SetFilterButtonsVisible(IsOnForUser(u"FilterButtonsVisible"_s));
    grid.Pictures().SetScaled(IsOnForUser(u"ScalePictures"_s));
    if (const bool allow = IsOnForUser(u"AllowGrouping"_s); allow != grid.AllowGrouping())
        grid.SetAllowGrouping(allow);
    // Unless the common switch was changed, each table keeps its own way of editing.
    if (editInFormChanged)
        grid.ApplySettings();
    grid.RowColChange();
}

void UpdateOpenGrids(bool editInFormChanged) {
    // The search also goes into windows owned by this one, whose grids would then be updated again
    // under their own window. The comparison with grid->window() leaves each grid to the window it
    // is in.
    for (const AppWindow* window : LoadedWindows()) {
        for (MyGrid* grid : window->findChildren<MyGrid*>()) {
            if (grid->window() == window && !grid->IsClosed())
                UpdateGrid(*grid, editInFormChanged);
        }
    }
}

}  // namespace

// A window that is already loaded is reused. The exception is one made without a database when a
// database is open now: it is unloaded, and the cleared pointer leads to a new one. If Start
// fails, the new window is unloaded without being shown.
void frmSettings::FormOpen(MainTabs& strip, bool setFocusToVisibleTabs) {
    auto* window = qobject_cast<frmSettings*>(FindWindow(u"frmSettings"_s));
    // One that was opened without a database has not read the database that is open now.
    if (window && !window->m_stored.hasDatabase && CDb::Instance().IsOpen())
        std::exchange(window, nullptr)->Unload();
    if (!window) {
        window = new frmSettings(strip);
        if (!window->Start()) {
            window->Unload();
            return;
        }
    }
    window->Open();
    if (setFocusToVisibleTabs)
        window->m_tabsEditor->FocusFirstTab();
}

frmSettings::frmSettings(MainTabs& strip)
    : AppWindow(strip.window()),
      m_strip(strip),
      lblPersonal(MakeHeading(
          "lblPersonal", u"Персональные настройки"_s,
          u"Персональные настройки специфичны для каждого пользователя и хранятся в системном "
          u"реестре локального компьютера или в базе данных. Администратор может задать настройки "
          u"по умолчанию для каждого пользователя"_s)),
      cboUser(Named<ComboBox>("cboUser")),
      cmdPermissions(Named<QPushButton>("cmdPermissions", u"Права доступа..."_s)),
      m_tabsEditor(new VisibleTabsEditor) {
    setWindowTitle(u"Настройки"_s);
    auto* common = new QVBoxLayout;
    common->addWidget(MakeHeading("lblCommon", u"Общие настройки"_s,
                                  u"Общие настройки едины для всех пользователей и хранятся в базе "
                                  u"данных. Задаются только администратором"_s));
    common->addLayout(MakeCommonPanel(m_controls), 1);
    auto* personal = new QVBoxLayout;
    personal->addWidget(lblPersonal);
    personal->addLayout(MakePersonalPanel(), 1);
    // The layout is kept in a member because Start may turn the two columns into one.
    m_columns = new QHBoxLayout;
    m_columns->addLayout(common, 1);
    m_columns->addSpacing(12);
    m_columns->addLayout(personal, 1);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(new ScrollPane(m_columns), 1);
    // The buttons are outside the scroll pane, so they stay in view when the settings are
    // scrolled.
    rows->addWidget(MakeButtons());

    // Adding or deleting an own tab takes effect at once, without waiting for OK or Apply.
    connect(m_tabsEditor, &VisibleTabsEditor::OwnTabAdded, this,
            [] { Host::Installed().RefreshTabs(); });
    // The result of ShowListedTabs isn't needed here, since deleting a tab asks for a restart in
    // any case.
    connect(m_tabsEditor, &VisibleTabsEditor::OwnTabDeleted, this, [this] {
        ShowListedTabs(m_strip, m_tabsEditor->Tabs());
        m_restartNeeded = true;
        AskForRestart();
    });
}

QLayout* frmSettings::MakePersonalPanel() {
    auto* rows = new QVBoxLayout;
    rows->addLayout(MakeUserRow());
    for (const QString& key :
         {u"ShowDbList"_s, u"FilterButtonsVisible"_s, u"AutoRefresh"_s, u"FilterLookups"_s,
          u"BuildTreeAfterFilters"_s, u"KeepPoz"_s, u"AllowGrouping"_s, u"ScalePictures"_s})
        rows->addWidget(m_controls.MakeCheckBox(key));
    rows->addWidget(m_tabsEditor, 1);
    return rows;
}

QLayout* frmSettings::MakeUserRow() {
    cboUser->setToolTip(u"Пользователь"_s);
    cboUser->setAccessibleName(cboUser->toolTip());
    cmdPermissions->setToolTip(u"Настройка прав доступа к данным"_s);
    // The user is read at the click. m_stored changes only when loading succeeds, so the editor
    // opens for the user whose settings are shown.
    connect(cmdPermissions, &QPushButton::clicked, this, [this] {
        RunCommand(permissionsCommand, {.parameter = QString::number(m_stored.userId)});
    });
    auto* row = new QHBoxLayout;
    row->addWidget(cboUser, 1);
    row->addWidget(cmdPermissions);
    return row;
}

QWidget* frmSettings::MakeButtons() {
    const DialogButtons buttons = MakeOkAndCancel(*this);
    SetDefaultButton(buttons.ok);
    connect(buttons.ok, &QPushButton::clicked, this, &frmSettings::Accept);
    connect(buttons.AddApply(), &QPushButton::clicked, this, &frmSettings::Apply);
    return buttons.box;
}

// The settings are loaded first because the rest depends on m_stored. Returning false makes
// FormOpen drop the window.
bool frmSettings::Start() {
    CDb& db = CDb::Instance();
    if (!LoadSettings(db.UserID()))
        return false;
    // The stored switch and the running mode differ until the next start.
    const bool hasUsers = m_stored.hasDatabase && (m_stored.IsOn(u"Multiuser"_s) || db.Multiuser());
    try {
        for (const Account& account : hasUsers ? GetAccounts() : std::vector<Account>())
            cboUser->addItem(account.name, account.id);
    } catch (const DbError& error) {
        Messages::Installed().ShowErrorMessage(u"frmSettings.FormOpen"_s, error);
        return false;
    }
    // The signal is connected after the current user has been selected, so filling the list
    // doesn't lead to ChooseUser.
    cboUser->setCurrentIndex(cboUser->findData(db.UserID()));
    connect(cboUser, &ComboBox::Clicked, this, &frmSettings::ChooseUser);

    // Visibility depends on whether there are users, and use depends on the administrator's role.
    // An ordinary user in multiuser mode sees his own name in the list but can't choose another.
    lblPersonal->setVisible(hasUsers);
    cboUser->setVisible(hasUsers);
    cboUser->setEnabled(IsAdministrator());
    cmdPermissions->setVisible(hasUsers && CanRunCommand(permissionsCommand));
    cmdPermissions->setEnabled(IsAdministrator());
    m_tabsEditor->setEnabled(m_stored.hasDatabase && IsAdministrator());
    m_tabsEditor->OfferToAll(hasUsers && IsAdministrator());
    // Scrolling down is easier than sideways. The tabs come last then, and the focus would scroll
    // to them.
    if (layout()->totalMinimumSize().width() > RoomOnScreen(*screen()).width())
        m_columns->setDirection(QBoxLayout::TopToBottom);
    else
        SetFocusSafe(m_tabsEditor);
    LoadFormPosition(*this, {.defaultWidth = 15000, .defaultHeight = 7500});
    return true;
}

// If reading throws, m_stored and the controls keep their former contents, and ChooseUser relies
// on this to go back to the previous user.
bool frmSettings::LoadSettings(int userId) {
    ShowBusy(u"Чтение настроек..."_s);
    try {
        m_stored = LoadProgramSettings(userId);
    } catch (const std::exception& error) {
        Messages::Installed().ShowErrorMessage(u"frmSettings.LoadSettings"_s, error);
        return false;
    }
    m_controls.Show(m_stored.values);
    m_tabsEditor->ShowTabs(m_stored.tabs, userId, cboUser->Text());
    Messages::Installed().ShowStatus(u"Готово"_s);
    return true;
}

// Returns true only when everything, the history switch included, has been saved. A false result
// keeps the window open in Accept.
bool frmSettings::SaveSettings() {
    Messages& messages = Messages::Installed();
    // The tabs are checked only with a database. Both this check and the commit of the open grids
    // come before anything is stored, so a refusal here changes no setting.
    if ((m_stored.hasDatabase && !m_tabsEditor->CheckVisibleTabs()) ||
        !Host::Installed().CommitAllGrids())
        return false;
    // The copy is needed after m_stored has been overwritten: ApplySettings finds the changes by
    // comparing the two.
    const ProgramSettings before = m_stored;
    ProgramSettings edited = before;
    edited.values = m_controls.Values();
    edited.tabs = m_tabsEditor->Tabs();
    ShowBusy(u"Сохранение настроек..."_s);
    try {
        edited = StoreProgramSettings(before, edited);
    } catch (const RefusedSetting& refused) {
        messages.ShowStatus(u"Готово"_s);
        messages.ShowMessage(refused.reason, Messages::Icon::Critical);
        // The refusal names its setting, so the focus can go to the control that has to be
        // corrected.
        SetFocusSafe(m_controls.Control(refused.key));
        return false;
    } catch (const std::exception& error) {
        messages.ShowErrorMessage(u"frmSettings.SaveSettings"_s, error);
        return false;
    }
    // StoreProgramSettings returns the settings as they were stored, so the controls are filled
    // again from its result.
    m_controls.Show(edited.values);
    // The two switches are set back to their old values below, so that their change is still
    // noticed later. If the history was "0" and is now ticked, m_stored keeps "0", and
    // SaveHistorySwitch sees the difference and acts on it.
    m_stored = edited;
    // These two are not stored yet.
    for (const QString& key : {u"Multiuser"_s, u"UpdatesHistory"_s})
        m_stored.values[key] = before.values[key];
    ApplySettings(before);
    return SaveHistorySwitch();
}

void frmSettings::ApplySettings(const ProgramSettings& before) {
    const auto isChanged = [&](const QString& key) {
        return m_stored.values[key] != before.values[key];
    };
    ShowBusy(u"Применение настроек..."_s);
    // The flag is only ever added to, so a reason from an earlier Apply isn't lost when the next
    // one changes nothing.
    m_restartNeeded |= isChanged(u"ConnectionString"_s);
    // The tab strip belongs to the signed-in user, so tabs edited for somebody else leave it
    // alone. A false result from ShowListedTabs means that a restart is needed.
    if (m_stored.hasDatabase && m_stored.userId == CDb::Instance().UserID())
        m_restartNeeded |= !ShowListedTabs(m_strip, m_stored.tabs);
    UpdateOpenGrids(isChanged(u"EditInForm"_s));
    Messages::Installed().ShowStatus(u"Готово"_s);
}

// Runs after the other settings have been stored, so a failure here doesn't undo them. m_stored
// then keeps the old value, and the next save tries again.
bool frmSettings::SaveHistorySwitch() {
    const QString key = u"UpdatesHistory"_s;
    QMap<QString, QString> shown = m_controls.Values();
    if (shown[key] == m_stored.values[key])
        return true;
    if (SetUpdatesHistory(shown[key] == u"1") == SwitchResult::Failed)
        return false;
    // The user may have declined the table that the history needs.
    shown[key] = m_stored.values[key] = CDb::Instance().UpdatesHistoryOn() ? u"1"_s : u"0"_s;
    // The value now comes from the database, not from the box. If the user ticked the history but
    // declined its table, "1" turns back into "0" and the tick disappears.
    m_controls.Show(shown);
    return true;
}

// Choosing the user who is already shown does nothing. If loading another one fails, the list
// returns to the user in m_stored.
void frmSettings::ChooseUser() {
    const int chosen = cboUser->currentData().toInt();
    if (cboUser->ListIndex() >= 0 && chosen != m_stored.userId && !LoadSettings(chosen))
        cboUser->setCurrentIndex(cboUser->findData(m_stored.userId));
}

// A changed multiuser switch isn't carried out here. It stays different from m_stored, so a later
// OK still finds it.
void frmSettings::Apply() {
    if (SaveSettings())
        AskForRestart();
}

void frmSettings::Accept() {
    if (!SaveSettings())
        return;
    // The switch is read before the window is unloaded. If changing the mode fails, the window
    // stays open, although the other settings are already stored.
    const QString multiuser = m_controls.Values()[u"Multiuser"_s];
    const SwitchResult result = multiuser == m_stored.values[u"Multiuser"_s]
                                    ? SwitchResult::Unchanged
                                    : SetMultiuser(multiuser == u"1");
    if (result == SwitchResult::Failed)
        return;
    Unload();
    // Switching the mode has offered a restart already.
    if (result != SwitchResult::Switched)
        AskForRestart();
}

// The question appears only when a restart is needed. After a "No" the flag stays set, so the next
// Apply or OK asks again.
void frmSettings::AskForRestart() {
    if (m_restartNeeded && Messages::Installed().AskYesNo(
                               u"Требуется перезапуск программы, чтобы изменения вступили в силу! "
                               u"Выйти из программы сейчас?"_s))
        Host::Installed().ExitApp(true);
}

// The busy text appears only in multiuser mode, while the closing "Готово" is shown in either
// mode.
void frmSettings::ShowBusy(const QString& status) const {
    if (CDb::Instance().Multiuser())
        Messages::Installed().ShowStatus(status);
}

void frmSettings::Unloading() {
    SaveFormPosition(*this);
}
