#pragma once

#include <QVariant>
#include <QWidget>

/// What a control holds, whatever its kind: its user property in Qt's sense. A ticked box is 1, a
/// list gives its ticked entries; Empty for nothing and for controls without a value.
QVariant GetControlText(const QObject* control);
/// By the kind of the control; raises what a change by the user raises, and only when it differs.
void SetControlValue(QObject* control, const QVariant& value);

struct FocusOptions {
    bool selectAll = false;
    bool openList = false;
};
/// Only when there is such a control, shown in its window and enabled.
void SetFocusSafe(QWidget* control, FocusOptions options = {});

/// Its text can be read and copied but not changed, and the box looks so.
void SetLocked(QWidget& textBox, bool locked);

/// Sets one value, then the other, as often as asked, so that the eye is drawn there. `restore`
/// puts the earlier value back.
void BlinkControl(QWidget& control, const char* property, const QVariant& first,
                  const QVariant& second, int times, bool restore = false);
