#pragma once

#include <QObject>

#include <functional>

/// Runs the work when the running event handlers have returned, unless `context` is gone by then.
/// Unlike Qt's queued calls and timers without a delay, it never comes in the middle of a long
/// statement (see `BusyInput`).
void RunLater(QObject* context, std::function<void()> work);
