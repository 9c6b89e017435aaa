/*
 * Provides one shared, stateless screen whose empty answers count as cancelled dialogs;
 * ShowConversion keeps the base version, which returns true, so a conversion runs on.
 */
#include "db/openingscreen.h"

namespace {

class SilentScreen : public OpeningScreen {
public:
    void ShowProgressStep(const QString&) override {}
    QString ChooseDatabase() override { return {}; }
    std::optional<ServerAccess> AskServerAccess() override { return {}; }
    std::optional<CDb::User> SignIn() override { return {}; }
    void CloseTables() override {}
    void OpenTables() override {}
    void ReviewMenuItems() override {}
    void RefreshStatusBarPanels() override {}
};

}  // namespace

OpeningScreen& OpeningScreen::Default() {
    static SilentScreen silent;
    return silent;
}
