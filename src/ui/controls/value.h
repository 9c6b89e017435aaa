#pragma once

#include <QVariant>
#include <QWidget>

/// Returns the value of a control of any kind, which is its user property in Qt's sense. A ticked
/// check box returns 1, and a list its ticked entries. Returns Empty for null and for a control
/// without a value.
QVariant GetControlText(const QObject* control);
/// Converts the value for the control and sets it, unless the control has it already. Emits the
/// same signals as a change by the user.
void SetControlValue(QObject* control, const QVariant& value);

struct FocusOptions {
    bool selectAll = false;
    bool openList = false;
};
/// Does nothing if the control is null, hidden or disabled.
void SetFocusSafe(QWidget* control, FocusOptions options = {});

/// Locks a text box, so that its text can be read and copied but not changed. Its background shows
/// this.
void SetLocked(QWidget& textBox, bool locked);

/// Sets a property alternately to two values to draw the user's attention. `restore` sets the
/// previous value at the end.
void BlinkControl(QWidget& control, const char* property, const QVariant& first,
                  const QVariant& second, int times, bool restore = false);
