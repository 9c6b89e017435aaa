#pragma once

#include <QString>

// The texts about the program that the splash window and "О программе" show.

QString ProductDescShort();
QString ProductDescFull();
/// Returns the copyright line, whose range of years ends with the current one.
QString ProductCopyright();
