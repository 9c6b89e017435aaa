#pragma once

#include <QString>

#include <optional>

/// Returns the formula of a text that begins with "Формула:" or "FORMULA:", as settings do that may
/// hold a plain value too. Returns no value for any other text.
std::optional<QString> FormulaBehindLabel(const QString& text);
