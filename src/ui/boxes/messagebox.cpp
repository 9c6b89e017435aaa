#include "ui/boxes/messagebox.h"

#include "ui/windows/pointer.h"
#include "util/product.h"

#include <QAbstractButton>
#include <QApplication>

#include <utility>

namespace {

QString nextCancelText;

}  // namespace

QMessageBox::StandardButton MsgBox(const MsgBoxText& text) {
    QMessageBox box(text.icon, text.title.isEmpty() ? QString(ProductTitle) : text.title, text.text,
                    text.buttons, QApplication::activeWindow());
    // The text may contain user input, which must not be read as HTML.
    box.setTextFormat(Qt::PlainText);
    box.setTextInteractionFlags(Qt::TextSelectableByMouse);
    box.setDefaultButton(text.defaultButton);
    const QString cancelText = std::exchange(nextCancelText, {});
    if (QAbstractButton* cancel = box.button(QMessageBox::Cancel);
        cancel && !cancelText.isEmpty()) {
        cancel->setText(cancelText);
        box.setWindowFlag(Qt::WindowCloseButtonHint, false);
    }
    const PointerOverBox pointer;
    return QMessageBox::StandardButton(box.exec());
}

void InstallMsgBoxHook(const QString& cancelText) {
    nextCancelText = cancelText;
}
