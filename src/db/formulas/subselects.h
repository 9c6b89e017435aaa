#pragma once

#include <QString>

#include <optional>

/// Returns the UPDATE with its assigned sub-selects replaced by their present values. Returns no
/// value when one of them fails (see `CurrentError`); the statement must not run then.
std::optional<QString> InlineUpdateSubselects(const QString& sql);
