#pragma once

#include <QString>

class QObject;

/// Writes a text into a control or a grid column, two characters at a time, so that the user
/// notices it. Begins after `startDelay` seconds. Events are processed meanwhile. Does nothing for
/// controls that contain no text.
void SetControlText(QObject& control, const QString& text, double startDelay);
