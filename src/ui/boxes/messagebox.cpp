#include "ui/boxes/messagebox.h"

#include "ui/windows/pointer.h"
#include "util/product.h"

#include <QAbstractButton>
#include <QApplication>
#include <QKeyEvent>
#include <QPushButton>

#include <utility>

namespace {

QString nextCancelText;

/// Qt presses a button by its plain letter, so that somebody who goes on typing would answer a
/// question that he has not read. Here a letter works only with Alt.
class Question : public QMessageBox {
public:
    explicit Question(const MsgBoxText& text)
        : QMessageBox(text.icon, text.title.isEmpty() ? QString(ProductTitle) : text.title,
                      text.text, text.buttons, QApplication::activeWindow()) {
        // The text may contain user input, which must not be read as HTML.
        setTextFormat(Qt::PlainText);
        setTextInteractionFlags(Qt::TextSelectableByMouse);
        setDefaultButton(text.defaultButton);
    }

protected:
    void keyPressEvent(QKeyEvent* event) override {
        const bool isTyped = !event->text().isEmpty() && event->text().front().isPrint();
        const auto held = event->modifiers() & (Qt::AltModifier | Qt::ControlModifier);
        if (!isTyped || held)
            QMessageBox::keyPressEvent(event);
    }
};

}  // namespace

QMessageBox::StandardButton MsgBox(const MsgBoxText& text) {
    Question box(text);
    const QString cancelText = std::exchange(nextCancelText, {});
    if (QAbstractButton* cancel = box.button(QMessageBox::Cancel);
        cancel && !cancelText.isEmpty()) {
        cancel->setText(cancelText);
        box.setWindowFlag(Qt::WindowCloseButtonHint, false);
    }
    const PointerOverBox pointer;
    return QMessageBox::StandardButton(box.exec());
}

int MsgBoxOfAnswers(const QString& question, const QStringList& answers) {
    Question box({.text = question, .icon = QMessageBox::Question, .buttons = QMessageBox::Cancel});
    QList<QAbstractButton*> buttons;
    for (const QString& answer : answers)
        buttons += box.addButton(answer, QMessageBox::AcceptRole);
    box.setDefaultButton(qobject_cast<QPushButton*>(buttons.value(0)));
    const PointerOverBox pointer;
    box.exec();
    return int(buttons.indexOf(box.clickedButton()));
}

void InstallMsgBoxHook(const QString& cancelText) {
    nextCancelText = cancelText;
}
