#pragma once

#include "demo/dice.h"

#include <QByteArray>

namespace Demo {

/// A drawn face as a JPEG file. Needs no screen.
QByteArray DrawPortrait(bool isWoman, int age, Dice& dice);

}  // namespace Demo
