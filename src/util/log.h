#pragma once

#include <source_location>

/// Logs that a step failed and was skipped. Only the place in the code and the error number are
/// written, never the error's text, which may quote a patient's data.
void LogSkippedStep(int errorNumber,
                    const std::source_location& place = std::source_location::current());
