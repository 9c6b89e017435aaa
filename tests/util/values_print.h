#pragma once

#include <QString>

#include <ostream>

// Failures show the text, not its bytes.
inline void PrintTo(const QString& text, std::ostream* out) {
    *out << text.toStdString();
}
