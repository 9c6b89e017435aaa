#include "ui/forms/requiredfields.h"

#include "ui/controls/find.h"
#include "ui/controls/value.h"
#include "ui/looks/colours.h"
#include "util/messages.h"
#include "util/text/quote.h"
#include "util/values/value.h"

#include <QLabel>
#include <QPointer>

using namespace Qt::StringLiterals;

namespace {

constexpr char requiredProperty[] = "Required";
constexpr int requiredColour = 148;

QLabel* LabelOf(const QWidget& control) {
    const QString name = u"lbl"_s + control.objectName().mid(3);
    for (QLabel* label : control.window()->findChildren<QLabel*>()) {
        if (label->objectName().compare(name, Qt::CaseInsensitive) == 0)
            return label;
    }
    return nullptr;
}

/// Shows a message and gives the control the focus, if it still exists when the message is closed.
void Tell(QWidget* control, const QString& text, Messages::Icon icon, const QString& title = {}) {
    const QPointer<QWidget> guarded = control;
    Messages::Installed().ShowMessage(text, icon, title);
    SetFocusSafe(guarded);
}

/// Uses the text of the control's label or, without a label, its own caption.
QString CaptionOf(const QWidget& control) {
    const QLabel* label = LabelOf(control);
    const QString caption = label ? label->text() : control.property("Caption").toString();
    return QString(caption).remove(u':').remove(u'&');
}

bool CanBeFilled(const QWidget& control) {
    return control.isEnabled() && control.isVisibleTo(control.window());
}

bool IsEmpty(const QWidget& control) {
    return Values::ToText(GetControlText(&control)).trimmed().isEmpty();
}

}  // namespace

bool IsRequired(const QWidget& control) {
    return control.property(requiredProperty).toBool();
}

void SetRequired(QWidget& control, bool required) {
    control.setProperty(requiredProperty, required);
    QLabel* label = LabelOf(control);
    if (!label)
        return;
    QPalette palette;
    if (required)
        palette.setColor(QPalette::WindowText, LegibleOn(label->palette().color(QPalette::Window),
                                                         ToColor(requiredColour)));
    label->setPalette(palette);
}

bool CheckRequiredControls(const QWidget& window, const QString& message) {
    for (QWidget* control : Controls(window)) {
        if (!IsRequired(*control) || !CanBeFilled(*control) || !IsEmpty(*control))
            continue;
        Tell(control, message + QuoteValue(CaptionOf(*control)) + u" !"_s, Messages::Icon::Warning,
             u"Обязательные поля!"_s);
        return false;
    }
    return true;
}

bool CheckRequiredField(QWidget& control, const QString& message) {
    if (!CanBeFilled(control) || !IsEmpty(control))
        return true;
    QString text = message;
    if (const QString caption = CaptionOf(control); text.isEmpty() && caption.isEmpty())
        text = u"Заполните все обязательные поля!"_s;
    else if (text.isEmpty())
        text = u"Заполните"_s + (IsRequired(control) ? u" обязательное"_s : QString()) +
               u" поле "_s + QuoteValue(caption) + u'!';
    Tell(&control, text, Messages::Icon::Critical);
    return false;
}
