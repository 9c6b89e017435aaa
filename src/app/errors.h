#pragma once

#include "util/messages.h"

/// The one report of a failure: what and where, and the command that failed. The text is on the
/// clipboard too, for those who help. The same failure again within a second is not told again.
/// Told quietly, it comes back at once and leaves the clipboard alone.
void ShowErrorMessage(const QString& place, const std::exception& error,
                      const ErrorReport& report = {});
