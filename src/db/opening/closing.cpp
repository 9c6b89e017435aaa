#include "data/duecopy.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "db/openingscreen.h"
#include "db/settings/cleanup.h"
#include "db/settings/knownsettings.h"
#include "db/users/signin.h"
#include "util/messages.h"

#include <QRandomGenerator>

using namespace Qt::StringLiterals;

namespace {

/// Values that older versions wrote in a form that reads no more.
const QStringView spoiledSettings[] = {
    u"SettingName LIKE '%FiltersGridCollWidth' AND "
    u"SettingValue LIKE '[0-9][0-9][0-9] [0-9][0-9][0-9] %'",
    u"SettingName = 'DoCompact'",
};

/// What nobody reads any more. Harmless, so one close in five looks for it.
const QStringView outdatedSettings[] = {
    u"SettingName LIKE '%[_]Tmp%'",
    u"SettingName LIKE '%.ExportFileFormula'",
    u"SettingName LIKE '%.MenuFullString'",
    u"SettingName LIKE '%.ShowTree'",
    u"SettingName LIKE 'VisibleTabs%'",
    u"SettingName LIKE '%.ColOrder'",
    u"SettingName LIKE '%.ColWidth'",
    u"SettingName LIKE '%.ColVisible'",
    u"SettingName = '-1.VisibleTabs'",
    u"SettingName LIKE '[0-9].FloatingEditor' OR SettingName LIKE '[0-9][0-9].FloatingEditor'",
};

/// Older versions stored these even where they repeat the default.
const QStringView storedDefaults[] = {u"GridRowHeight", u"ToolbarCaptionsVisible"};

void CleanSettings() {
    const ProgramNotes notes(CDb::Instance().Con());
    const auto clean = [](const auto& conditions) {
        for (const QStringView condition : conditions)
            ExecuteSettingsCleanup(u"DELETE FROM tblSettings WHERE "_s + condition.toString());
    };
    if (QRandomGenerator::global()->bounded(5) == 0) {
        clean(outdatedSettings);
        for (const QStringView key : storedDefaults)
            ExecuteSettingsCleanup(
                u"DELETE FROM tblSettings WHERE SettingName LIKE '%%1' AND SettingValue = '%2'"_s
                    .arg(key, DefaultOfSetting(key.toString())));
    }
    clean(spoiledSettings);
}

}  // namespace

void CDb::CloseConnection(bool clearStatus) {
    if (!IsOpen())
        return;
    OpeningScreen& screen = OpeningScreen::Installed();
    // Whoever was refused has opened nothing and leaves no trace.
    if (m_isEntered) {
        Step([&] { screen.CloseTables(); });
        RecordSignOut(UserID());
        if (!IsReadOnly())
            CleanSettings();
        LeaveDatabase();
    }
    m_con.Close();
    m_permissions = {};
    m_multiuser = false;
    m_updatesHistoryOn = false;
    SetNoUser();

    Step([&] {
        screen.ReviewMenuItems();
        screen.RefreshStatusBarPanels();
        Host::Installed().SetTotalsText({});
        Host::Installed().SetStatusPanel(u"DatabaseSize"_s, {});
    });
    if (clearStatus)
        Messages::Installed().ShowStatus({});
}
