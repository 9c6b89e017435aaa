#include "ui/controls/value.h"

#include "ui/windows/wait.h"
#include "util/text/numbers.h"
#include "util/values/value.h"

#include <QComboBox>
#include <QLineEdit>
#include <QMetaProperty>
#include <QPointer>

QVariant GetControlText(const QObject* control) {
    if (!control)
        return {};
    const QVariant value = control->metaObject()->userProperty().read(control);
    return value.typeId() == QMetaType::Bool ? QVariant(int(value.toBool())) : value;
}

void SetControlValue(QObject* control, const QVariant& value) {
    if (!control)
        return;
    const QMetaProperty property = control->metaObject()->userProperty();
    QVariant converted = value;
    if (property.typeId() == QMetaType::Bool)
        converted = TextToBoolean(Values::ToText(value));
    else if (property.typeId() == QMetaType::QString)
        converted = Values::ToText(value);
    if (property.read(control) == converted)
        return;
    property.write(control, converted);
    // Qt puts the caret at the end, where only the last words of a long text would be visible.
    if (auto* line = qobject_cast<QLineEdit*>(control))
        line->setCursorPosition(0);
}

void SetFocusSafe(QWidget* control, FocusOptions options) {
    if (!control || !control->isEnabled() || !control->isVisibleTo(control->window()))
        return;
    control->setFocus();
    auto* combo = qobject_cast<QComboBox*>(control);
    if (options.selectAll) {
        QWidget* box =
            combo && combo->isEditable() ? static_cast<QWidget*>(combo->lineEdit()) : control;
        if (box->metaObject()->indexOfMethod("selectAll()") >= 0)
            QMetaObject::invokeMethod(box, "selectAll");
    }
    if (options.openList && combo)
        combo->showPopup();
}

void SetLocked(QWidget& textBox, bool locked) {
    textBox.setProperty("readOnly", locked);
    QPalette palette;
    if (locked)
        palette.setBrush(QPalette::Base, textBox.palette().brush(QPalette::Window));
    textBox.setPalette(palette);
}

void BlinkControl(QWidget& control, const char* property, const QVariant& first,
                  const QVariant& second, int times, bool restore) {
    const QPointer<QWidget> blinking(&control);
    const QVariant before = control.property(property);
    for (int step = 0; step < 2 * times; ++step) {
        blinking->setProperty(property, step % 2 ? second : first);
        Pause(0.1);
        if (!blinking)
            return;
    }
    if (restore)
        blinking->setProperty(property, before);
}
