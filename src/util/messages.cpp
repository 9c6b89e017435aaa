#include "util/messages.h"

#include <utility>

namespace {

Messages silent;
Messages* installed = &silent;

}  // namespace

Messages::~Messages() {
    if (installed == this)
        installed = &silent;
}

Messages& Messages::Installed() {
    return *installed;
}

Messages* Messages::Install(Messages* messages) {
    return std::exchange(installed, messages ? messages : &silent);
}

void Messages::ShowStatus(const QString&, double) {}

void Messages::ShowNotice(const QString& text, double seconds) {
    ShowStatus(text, seconds);
    ShowStatus(QStringLiteral("Готово"));
}

void Messages::ShowMessage(const QString&, Icon, const QString&) {}
void Messages::ShowErrorMessage(const QString&, const std::exception&, const ErrorReport&) {}

bool Messages::AskYesNo(const QString&, const QString&) {
    return false;
}
