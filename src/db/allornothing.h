#pragma once

#include <QString>

#include <functional>

/// Does the work in one transaction. When it raises, nothing has changed and the user is told why;
/// `place` names the operation that failed.
bool AllOrNothing(const QString& place, const std::function<void()>& work);
