#pragma once

#include <QKeyEvent>
#include <QString>

class QWidget;

/// Gets the keys pressed in a widget that it holds before that widget does, the outermost first.
/// `AppWindow` is one; widgets in between may be others.
class KeyPreview {
public:
    virtual ~KeyPreview() = default;
    /// True takes the key away from all others.
    virtual bool PreviewKey(QKeyEvent& event) = 0;
};

/// The name under which hot keys are stored: "Ctrl+P", "Ctrl+Shift+F5", "Insert". Letters are
/// Latin by their place on the keyboard, whatever its layout. Empty for keys that can be none, and
/// for those that type or delete in a text with the focus.
QString HotKeyName(const QKeyEvent& event);

/// Presses and releases the key in a control, as if the user did.
void SendKey(QWidget& control, Qt::Key key, Qt::KeyboardModifiers modifiers = {});
