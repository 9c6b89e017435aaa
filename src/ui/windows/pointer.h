#pragma once

#include <QtGlobal>

/// The mouse pointer of the whole program.
enum class Pointer : int { Normal = 0, Hourglass = 11 };

Pointer GetPointer();
void SetPointer(Pointer pointer);

/// The normal pointer over a box that asks or tells something; afterwards it is as before.
class PointerOverBox {
public:
    PointerOverBox() { SetPointer(Pointer::Normal); }
    ~PointerOverBox() { SetPointer(m_before); }
    Q_DISABLE_COPY_MOVE(PointerOverBox)

private:
    const Pointer m_before = GetPointer();
};
