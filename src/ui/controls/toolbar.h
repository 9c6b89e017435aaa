#pragma once

#include <QString>
#include <QToolBar>

struct ToolbarButton {
    enum Style { Plain, Check, Separator };

    QString key;
    QString caption = {};
    QString tip = {};
    QIcon picture = {};
    Style style = Plain;
};

/// Adds a button, which is a QAction with the key as its object name. Use `findChild` to find it,
/// Qt's functions to press, disable and hide it, and `actionTriggered` to handle clicks.
QAction& AddToolbarButton(QToolBar& toolbar, const ToolbarButton& button);

/// Enables or disables all buttons. One whose tag `Enabled` is 0 stays disabled.
void EnableToolbarButtons(QToolBar& toolbar, bool enable);
