#include "ui/boxes/messagebox.h"

#include "ui/windows/heldinput.h"
#include "ui/windows/keys.h"
#include "ui/windows/pointer.h"
#include "util/product.h"

#include <QAbstractButton>
#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QPushButton>
#include <QWindow>

#include <utility>

namespace {

QString nextCancelText;

/// Whoever looks at his paper goes on typing and must not answer a question that he has not read.
/// Qt presses a button by its plain letter, a blank presses the current one, and Tab leads to
/// another. So letters are dropped here, and after them all keys until he pauses, and also the
/// first Enter behind a pause. A blank belongs to his text when it follows a letter, or comes
/// before anybody could have seen the message.
class Question : public QMessageBox {
public:
    explicit Question(const MsgBoxText& text)
        : QMessageBox(text.icon, text.title.isEmpty() ? QString(ProductTitle) : text.title,
                      text.text, text.buttons, QApplication::activeWindow()) {
        // The text may contain user input, which must not be read as HTML.
        setTextFormat(Qt::PlainText);
        setTextInteractionFlags(Qt::TextSelectableByMouse);
        // Left alone, Qt takes the leftmost button, which is the one that cancels on some desktops.
        // Buttons that this box doesn't have are ignored.
        for (const QMessageBox::StandardButton button :
             {QMessageBox::Ok, QMessageBox::Yes, QMessageBox::Retry, text.defaultButton})
            setDefaultButton(button);
        qApp->installEventFilter(this);
        m_open.start();
        // A typed letter has caused this message. The Enter that ends the text must not close it.
        if (HeldInput::IsTyping())
            m_typed.start();
    }

    bool eventFilter(QObject* receiver, QEvent* event) override {
        return event->type() == QEvent::KeyPress && receiver == windowHandle() &&
               BelongsToText(static_cast<const QKeyEvent&>(*event));
    }

private:
    bool BelongsToText(const QKeyEvent& key) {
        const bool isText = WritesText(key);
        const bool isLetter = isText && key.key() != Qt::Key_Space;
        const bool goesOn = m_typed.isValid() && m_typed.elapsed() < 1000;
        if (isLetter || (goesOn && key.key() == Qt::Key_Tab)) {
            m_typed.start();
            m_hasEnded = false;
        }
        // Whoever presses Enter once more has seen the question.
        const bool isEnter = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
        const bool endsText = isEnter && m_typed.isValid() && !std::exchange(m_hasEnded, true);
        return isLetter || goesOn || endsText ||
               (isText && (m_typed.isValid() || m_open.elapsed() < 300));
    }

    QElapsedTimer m_open;
    QElapsedTimer m_typed;
    bool m_hasEnded = false;  ///< Enter was pressed behind the text.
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
