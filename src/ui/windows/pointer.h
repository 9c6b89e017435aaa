#pragma once

#include <QtGlobal>

/// The shape of the mouse pointer for the whole program.
enum class Pointer : int { Normal = 0, Hourglass = 11 };

Pointer GetPointer();
void SetPointer(Pointer pointer);

/// Sets the normal pointer while a message box or dialog is open, and then restores the previous
/// one.
class PointerOverBox {
public:
    PointerOverBox() { SetPointer(Pointer::Normal); }
    ~PointerOverBox() { SetPointer(m_before); }
    Q_DISABLE_COPY_MOVE(PointerOverBox)

private:
    const Pointer m_before = GetPointer();
};
