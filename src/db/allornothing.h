#pragma once

#include <QString>

#include <functional>

/// Runs `work` in one transaction and returns whether it succeeded. If it throws, nothing is
/// changed and the error is reported under `place`.
bool AllOrNothing(const QString& place, const std::function<void()>& work);
