#pragma once

#include <QKeyEvent>
#include <QString>

class QWidget;

/// Receives the keys for the widgets inside it before they do, the outermost widget first. Every
/// `AppWindow` does this, and widgets inside it can do so too.
class KeyPreview {
public:
    virtual ~KeyPreview() = default;
    /// Return true to keep the key from all other widgets.
    virtual bool PreviewKey(QKeyEvent& event) = 0;
};

/// Returns the name under which hot keys are stored: "Ctrl+P", "Ctrl+Shift+F5", "Insert". Letters
/// are the Latin ones on the same key, whatever the keyboard layout is. Returns an empty text for
/// keys that can't be hot keys, and for those that edit the focused text.
QString HotKeyName(const QKeyEvent& event);

bool IsEnter(const QKeyEvent& event);

/// Returns whether the key writes or pastes a text.
bool WritesText(const QKeyEvent& event);

/// Sends the key to a control as if the user pressed and released it.
void SendKey(QWidget& control, Qt::Key key, Qt::KeyboardModifiers modifiers = {});
