#include "ui/windows/keys.h"

#include <QApplication>
#include <QWidget>

using namespace Qt::StringLiterals;

namespace {

/// A row of letter keys on the keyboard. Their scan codes are consecutive numbers.
struct LetterRow {
    quint32 firstScanCode;
    QStringView latin;
    QStringView cyrillic;
};
constexpr LetterRow letterRows[] = {
    {24, u"QWERTYUIOP", u"ЙЦУКЕНГШЩЗ"},
    {38, u"ASDFGHJKL", u"ФЫВАПРОЛД"},
    {52, u"ZXCVBNM", u"ЯЧСМИТЬ"},
};

/// Returns the Latin letter on the key, or a null character for any other key.
QChar LetterOnKey(const QKeyEvent& event) {
    const int key = event.key();
    if (key >= Qt::Key_A && key <= Qt::Key_Z)
        return QChar(key);
    const quint32 scanCode = event.nativeScanCode();
    // Keys that a program sends have no scan code, and special keys don't fit into a `QChar`.
    const QChar letter = key <= 0xffff ? QChar(key) : QChar();
    for (const LetterRow& row : letterRows) {
        const qsizetype at = scanCode > 0 ? qsizetype(scanCode) - qsizetype(row.firstScanCode)
                                          : row.cyrillic.indexOf(letter);
        if (at >= 0 && at < row.latin.size())
            return row.latin[at];
    }
    return {};
}

QString NameWithoutModifiers(const QKeyEvent& event) {
    if (const QChar letter = LetterOnKey(event); !letter.isNull())
        return letter;
    const int key = event.key();
    if (key >= Qt::Key_F1 && key <= Qt::Key_F12)
        return u'F' + QString::number(key - Qt::Key_F1 + 1);
    switch (key) {
        case Qt::Key_Insert:
            return u"Insert"_s;
        case Qt::Key_Delete:
            return u"Delete"_s;
        case Qt::Key_Backspace:
            return u"Backspace"_s;
        default:
            return {};
    }
}

/// Returns an empty text for any other combination.
QString ModifierName(Qt::KeyboardModifiers modifiers) {
    switch ((modifiers & ~Qt::KeypadModifier).toInt()) {
        case Qt::ShiftModifier:
            return u"Shift+"_s;
        case Qt::ControlModifier:
            return u"Ctrl+"_s;
        case Qt::AltModifier:
            return u"Alt+"_s;
        case Qt::ControlModifier | Qt::ShiftModifier:
            return u"Ctrl+Shift+"_s;
        default:
            return {};
    }
}

bool IsEditingText() {
    const QWidget* focused = QApplication::focusWidget();
    if (!focused)
        return false;
    const QVariant readOnly = focused->property("readOnly");
    return readOnly.isValid() ? !readOnly.toBool() : focused->property("editable").toBool();
}

}  // namespace

QString HotKeyName(const QKeyEvent& event) {
    const QString key = NameWithoutModifiers(event);
    if (key.isEmpty())
        return {};
    const QString modifiers = ModifierName(event.modifiers());
    const bool isLetter = key.size() == 1;
    const bool isFunctionKey = key.startsWith(u'F') && !isLetter;
    const bool types =
        !isFunctionKey && (modifiers.isEmpty() || (isLetter && modifiers == u"Shift+"));
    return types && IsEditingText() ? QString() : modifiers + key;
}

bool IsEnter(const QKeyEvent& event) {
    return event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
}

bool WritesText(const QKeyEvent& event) {
    const bool isCommand = event.modifiers() & (Qt::ControlModifier | Qt::AltModifier);
    return event.matches(QKeySequence::Paste) ||
           (!isCommand && !event.text().isEmpty() && event.text().front().isPrint());
}

void SendKey(QWidget& control, Qt::Key key, Qt::KeyboardModifiers modifiers) {
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        QKeyEvent event(type, key, modifiers);
        QApplication::sendEvent(&control, &event);
    }
}
