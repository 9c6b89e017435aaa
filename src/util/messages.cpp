/*
 * Supplies the silent default and the plain form of a notice, which blocks until its time is over.
 */
#include "util/messages.h"

Messages& Messages::Default() {
    static SilentMessages silent;
    return silent;
}

void Messages::ShowNotice(const QString& text, double seconds) {
    // By its contract this returns after `seconds`, so the idle text doesn't overwrite the notice
    // too early.
    ShowStatus(text, seconds);
    ShowStatus(QStringLiteral("Готово"));
}
