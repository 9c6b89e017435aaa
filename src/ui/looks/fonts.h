#pragma once

#include <QFont>

/// Returns the installed font family that replaces a stored one and has Cyrillic letters. Keep the
/// stored name in the settings.
QString DrawnFamily(const QString& storedName);

/// Returns how much larger than usual the system's font is, and 1 for a usual or smaller one.
/// Tables are enlarged by it, since their fonts, widths and heights are stored.
double TextScale();

/// An empty name or a size of 0 or less stands for that of the program's font.
QFont MakeFont(const QString& storedName, double points);
