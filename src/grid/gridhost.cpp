#include "grid/gridhost.h"

#include <utility>

namespace {

GridHost* installedHost = nullptr;

}  // namespace

GridHost::~GridHost() = default;

GridHost& GridHost::Installed() {
    static GridHost none;
    return installedHost ? *installedHost : none;
}

GridHost* GridHost::Install(GridHost* host) {
    return std::exchange(installedHost, host);
}

bool GridHost::CanRunCommand(const QString&) const {
    return false;
}

void GridHost::RunCommand(const QString&, const QString&) {}

bool GridHost::HasWindow(const QString&) const {
    return false;
}

void GridHost::OpenWindow(const QString&, MyGrid&) {}
