#include "db/host.h"

#include "db/choices.h"

#include <utility>

namespace {

Host* installed = nullptr;

}  // namespace

Host::~Host() {
    if (installed == this)
        installed = nullptr;
}

Host& Host::Installed() {
    static Host silent;
    return installed ? *installed : silent;
}

Host* Host::Install(Host* host) {
    return std::exchange(installed, host);
}

RecordView* Host::GetGridByDbTable(const QString&) {
    return nullptr;
}
RecordView* Host::GetCurrentGrid() {
    return nullptr;
}
RecordView* Host::GetGridByField(const QString&) {
    return nullptr;
}
QString Host::GetRegSetting(const QString&, const QString& defaultValue) {
    return defaultValue;
}
void Host::SaveRegSetting(const QString&, const QString&) {}
void Host::DeleteRegSetting(const QString&) {}
QString Host::ProfilePath() const {
    return {};
}
QString Host::Protect(const QString&) {
    return {};
}
QString Host::Unprotect(const QString&) {
    return {};
}
QString Host::ChooseFileToOpen(const FileChoice&) {
    return {};
}
QString Host::ChooseFileToSave(const FileChoice&) {
    return {};
}
QString Host::ChooseFromList(const ListChoice&) {
    return {};
}
std::optional<Checked> Host::ChooseChecked(const ChecklistChoice&) {
    return {};
}
void Host::CloseCurrentGrid() {}
void Host::CloseGridsShowingTable(const QString&) {}
void Host::OpenCurrentGrid() {}
void Host::CloseTable(const QString&) {}
void Host::RefreshTabs() {}
void Host::RefreshTablesMenu() {}
void Host::RefreshReportsMenu() {}
void Host::SetTotalsText(const QString&) {}
void Host::SetStatusPanel(const QString&, const QString&, const QString&) {}
void Host::ShowStatusPanel(const QString&, bool) {}
void Host::OpenFileInShell(const QString&, const QString&) {}
void Host::OpenAddress(const QString&) {}
void Host::CopyToClipboard(const QString&) {}
bool Host::IsStarting() const {
    return false;
}
bool Host::IsClosingTabs() const {
    return false;
}
bool Host::IsShuttingDown() const {
    return false;
}
void Host::ExitApp(bool) {}
