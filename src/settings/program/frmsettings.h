#pragma once

#include "db/settings/programsettings.h"
#include "settings/program/settingcontrols.h"
#include "ui/windows/appwindow.h"

class ComboBox;
class MainTabs;
class QBoxLayout;
class QLabel;
class VisibleTabsEditor;

/// The dialog "Настройки": the common settings of the database, and the personal settings and tabs
/// of one user. Administrators edit everything and everybody; others only their own switches. A
/// failure is reported once and leaves the dialog open.
class frmSettings : public AppWindow {
    Q_OBJECT

public:
    /// Shows the dialog above the main window, whose tabs are `strip`, and returns at once. When it
    /// is open already, it is raised and keeps what was typed.
    static void FormOpen(MainTabs& strip, bool setFocusToVisibleTabs);

protected:
    void Unloading() override;

private:
    explicit frmSettings(MainTabs& strip);

    QLayout* MakePersonalPanel();
    QLayout* MakeUserRow();
    QWidget* MakeButtons();

    // These return false after reporting a failure.

    bool Start();
    bool LoadSettings(int userId);
    /// Stores everything but the multi-user switch, and brings the program in line with it.
    bool SaveSettings();
    bool SaveHistorySwitch();

    /// Brings the main tabs and the open grids in line with what was stored.
    void ApplySettings(const ProgramSettings& before);
    void ChooseUser();
    void Apply();
    void Accept();
    void AskForRestart();
    void ShowBusy(const QString& status) const;

    MainTabs& m_strip;
    SettingControls m_controls;
    QBoxLayout* m_columns = nullptr;
    QLabel* const lblPersonal;
    ComboBox* const cboUser;
    QPushButton* const cmdPermissions;
    VisibleTabsEditor* const m_tabsEditor;
    /// The settings as they were last read or stored.
    ProgramSettings m_stored;
    bool m_restartNeeded = false;
};
