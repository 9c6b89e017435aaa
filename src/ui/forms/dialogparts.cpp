#include "ui/forms/dialogparts.h"

#include "ui/controls/combobox.h"
#include "ui/controls/find.h"
#include "ui/controls/lists.h"
#include "ui/controls/wrappedtip.h"
#include "ui/looks/colours.h"
#include "ui/looks/icons.h"
#include "ui/windows/appwindow.h"

#include <QAbstractItemView>
#include <QBoxLayout>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QEvent>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

/// A label that looks like a link. Qt paints a disabled link as blue as an enabled one, so the
/// label shows plain text while it is disabled.
class Link : public QLabel {
public:
    explicit Link(const QString& caption) : m_caption(caption) { ShowCaption(); }

private:
    void ShowCaption() {
        setText(isEnabled() ? u"<a href='#'>%1</a>"_s.arg(m_caption) : m_caption);
    }
    void changeEvent(QEvent* event) override {
        if (event->type() == QEvent::EnabledChange)
            ShowCaption();
        QLabel::changeEvent(event);
    }

    const QString m_caption;
};

}  // namespace

QLabel* LabelFor(QWidget* control, const QString& text, const QString& tip) {
    auto* label = new QLabel(text);
    label->setObjectName(u"lbl"_s + control->objectName().mid(3));
    label->setBuddy(control);
    // Lists don't take their name from the label.
    control->setAccessibleName(QString(text).remove(u':'));
    SetTip(label, tip);
    SetTip(control, tip);
    return label;
}

QLabel* MainLabelFor(QWidget* control, const QString& text, const QString& tip) {
    constexpr QColor darkRed(148, 0, 0);
    QLabel* label = LabelFor(control, text, tip);
    SetBold(label);
    QPalette palette;
    palette.setColor(QPalette::WindowText, LegibleOn(palette.color(QPalette::Window), darkRed));
    label->setPalette(palette);
    return label;
}

QLabel* LinkLabel(const char* name, const QString& text, const std::function<void(QPoint)>& open) {
    auto* label = Named<Link>(name, text);
    QObject::connect(label, &QLabel::linkActivated, label,
                     [=] { open(label->mapToGlobal(label->rect().bottomLeft())); });
    return label;
}

QCheckBox* MakeCheckBox(const char* name, const QString& text, const QString& tip) {
    auto* box = Named<QCheckBox>(name, text);
    SetTip(box, tip);
    return box;
}

QPushButton* MakePictureButton(const char* name, const QString& iconKey, const QString& tip) {
    auto* button = Named<QPushButton>(name, GetIcon(iconKey), QString());
    button->setToolTip(tip);
    button->setAccessibleName(tip);
    button->setFixedWidth(button->sizeHint().height());
    return button;
}

QPushButton* DialogButtons::AddApply() const {
    QPushButton* apply = box->addButton(QDialogButtonBox::Apply);
    apply->setObjectName("cmdApply");
    apply->setText(u"При&менить"_s);
    return apply;
}

DialogButtons MakeOkAndCancel(AppWindow& window) {
    auto* box = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    QPushButton* ok = box->button(QDialogButtonBox::Ok);
    QPushButton* cancel = box->button(QDialogButtonBox::Cancel);
    ok->setObjectName("cmdOK");
    cancel->setObjectName("cmdCancel");
    // The button does not take the focus by a click. Otherwise an open cell would be stored first,
    // and an invalid value would keep the user from cancelling.
    cancel->setFocusPolicy(Qt::TabFocus);
    window.SetCancelButton(cancel);
    QObject::connect(cancel, &QPushButton::clicked, &window, &AppWindow::Unload);
    return {box, ok, cancel};
}

QBoxLayout* Headed(QWidget* heading, QWidget* control, QWidget* aside) {
    auto* top = new QHBoxLayout;
    top->addWidget(heading, 1);
    if (aside)
        top->addWidget(aside);
    auto* rows = new QVBoxLayout;
    rows->setSpacing(2);
    rows->addLayout(top);
    rows->addWidget(control);
    return rows;
}

void SetTip(QWidget* control, const QString& tip) {
    control->setToolTip(WrappedTip(tip));
}

void SetBold(QWidget* control, bool bold) {
    QFont font = control->font();
    font.setBold(bold);
    control->setFont(font);
}

void MarkAsStructural(QWidget* control, bool marked) {
    constexpr QColor lightYellow(255, 255, 192);
    QPalette palette;
    if (marked) {
        const QColor text = LegibleOn(lightYellow, palette.color(QPalette::Text));
        for (const QPalette::ColorRole role : {QPalette::Base, QPalette::Button})
            palette.setColor(role, lightYellow);
        for (const QPalette::ColorRole role : {QPalette::Text, QPalette::ButtonText})
            palette.setColor(role, text);
    }
    control->setPalette(palette);
}

void SetEnabled(std::initializer_list<QWidget*> controls, bool enabled) {
    for (QWidget* control : controls)
        control->setEnabled(enabled);
}

void Offer(ComboBox* box, const QStringList& items) {
    FillListFromArray(*box, items);
    constexpr int scrollBarAndMargins = 30;
    box->view()->setMinimumWidth(box->view()->sizeHintForColumn(0) + scrollBarAndMargins);
}
