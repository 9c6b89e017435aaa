#include "ui/windows/pointer.h"

#include <QCursor>
#include <QGuiApplication>

Pointer GetPointer() {
    return QGuiApplication::overrideCursor() ? Pointer::Hourglass : Pointer::Normal;
}

void SetPointer(Pointer pointer) {
    if (pointer == GetPointer())
        return;
    if (pointer == Pointer::Hourglass)
        QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    else
        QGuiApplication::restoreOverrideCursor();
}
