#pragma once

#include <QObject>

class QEvent;

/// Tells apart the windows to which the halves of a double click or double Enter go.
namespace Gesture {

/// Returns whether the event is the rest of a double click, a double Enter or a held Enter whose
/// beginning went to another window. That one has closed or has opened this one, so the user never
/// aimed at what lies here now. Call it once for every event, in their order.
bool BeganElsewhere(QObject* receiver, const QEvent& event);

}  // namespace Gesture
