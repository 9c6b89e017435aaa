#pragma once

#include <QFont>

/// The installed family that draws texts in a stored font, with Cyrillic letters. The stored name
/// stays as it is.
QString DrawnFamily(const QString& storedName);

/// An empty name or a size of 0 or less: as the program's own font.
QFont MakeFont(const QString& storedName, double points);
