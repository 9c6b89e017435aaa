#pragma once

#include "util/messages.h"

/// Reports a failure with its place and the failed command, and copies the text to the clipboard
/// for support. A repeat of the same failure within a second is not shown. A quiet report returns
/// at once and leaves the clipboard alone.
void ShowErrorMessage(const QString& place, const std::exception& error,
                      const ErrorReport& report = {});
