#pragma once

#include <QString>

// What the splash and "О программе" say of the program.

QString ProductDescShort();
QString ProductDescFull();
/// With the years up to this one.
QString ProductCopyright();
