#pragma once

#include "demo/dice.h"

#include <QString>
#include <QStringView>

namespace Demo {

/// Writes a text out: of "{одно|другое}" one is chosen, "{60..80}" is a number between the two, and
/// of "<пришёл|пришла>" the second is said of a woman. Each may stand inside another.
QString Phrase(QStringView text, Dice& dice, bool isWoman);

}  // namespace Demo
