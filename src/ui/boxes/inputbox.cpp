#include "ui/boxes/inputbox.h"

#include "ui/windows/pointer.h"
#include "util/product.h"

#include <QApplication>
#include <QInputDialog>
#include <QLabel>

using namespace Qt::StringLiterals;

QString InputBox(const InputBoxText& text) {
    QInputDialog box(QApplication::activeWindow());
    box.setWindowTitle(text.title.isEmpty() ? QString(ProductTitle) : text.title);
    // The label belongs to the text box, so a single "&" would mark a hot letter.
    box.setLabelText(QString(text.prompt).replace(u'&', u"&&"_s));
    box.setTextValue(text.text);
    if (text.hidden)
        box.setTextEchoMode(QLineEdit::Password);
    if (auto* prompt = box.findChild<QLabel*>()) {
        prompt->setTextFormat(Qt::PlainText);
        prompt->setWordWrap(true);
        prompt->setMinimumWidth(400);
    }
    const PointerOverBox pointer;
    return box.exec() == QDialog::Accepted ? box.textValue() : QString();
}
