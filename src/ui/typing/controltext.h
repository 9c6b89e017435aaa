#pragma once

#include <QString>

class QObject;

/// Types a text into a control or a grid column, two characters at a time, so that the user sees it
/// being filled in. Starts after the seconds; events run meanwhile. Controls that hold no text stay
/// as they are.
void SetControlText(QObject& control, const QString& text, double startDelay);
