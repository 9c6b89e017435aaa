/*
 * Imitates typing by writing ever longer beginnings of a text, with a pause after each. Grid
 * columns and labels have their own setters; other controls are written through their user
 * property.
 */
#include "ui/typing/controltext.h"

#include "ui/grid/gridcolumn.h"
#include "ui/windows/wait.h"

#include <QLabel>
#include <QMetaProperty>
#include <QPointer>

namespace {

void Write(QObject& control, const QString& text) {
    if (auto* column = qobject_cast<GridColumn*>(&control)) {
        column->SetText(text);
    } else if (auto* label = qobject_cast<QLabel*>(&control)) {
        label->setText(text);
    } else {
        // Only texts can be typed. The user property of a check box, for instance, is its tick.
        const QMetaProperty value = control.metaObject()->userProperty();
        if (value.typeId() == QMetaType::QString || value.typeId() == QMetaType::QVariant)
            value.write(&control, text);
    }
}

}  // namespace

void SetControlText(QObject& control, const QString& text, double startDelay) {
    // The control may be destroyed during a pause, so this is checked before each further write.
    const QPointer<QObject> typed(&control);
    Write(control, {});
    Pause(startDelay);
    // Five characters give the lengths 2, 4 and 6, and left(6) returns the whole text. Without the
    // "+ 1" the last character would be lost. An empty text only clears the control.
    for (qsizetype length = 2; typed && length <= text.size() + 1; length += 2) {
        Write(*typed, text.left(length));
        Pause(0.001);
    }
}
