#pragma once

#include <QString>

#include <optional>

/// An UPDATE with the values of the sub-selects that it assigns, as they are now. Nothing when one
/// of them failed (see `CurrentError`): such a statement must not run.
std::optional<QString> InlineUpdateSubselects(const QString& sql);
