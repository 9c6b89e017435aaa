#include "db/openingscreen.h"

#include <utility>

namespace {

OpeningScreen* installed = nullptr;

}  // namespace

OpeningScreen::~OpeningScreen() {
    if (installed == this)
        installed = nullptr;
}

OpeningScreen& OpeningScreen::Installed() {
    static OpeningScreen silent;
    return installed ? *installed : silent;
}

OpeningScreen* OpeningScreen::Install(OpeningScreen* screen) {
    return std::exchange(installed, screen);
}

void OpeningScreen::ShowProgressStep(const QString&) {}
QString OpeningScreen::ChooseDatabase() {
    return {};
}
std::optional<CDb::User> OpeningScreen::SignIn() {
    return {};
}
void OpeningScreen::CloseTables() {}
void OpeningScreen::OpenTables() {}
void OpeningScreen::ReviewMenuItems() {}
void OpeningScreen::RefreshStatusBarPanels() {}
