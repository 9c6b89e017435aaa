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

/// A button of a toolbar is a QAction whose name is its key: `findChild` finds it, Qt presses,
/// greys and hides it, and a click reaches `actionTriggered`.
QAction& AddToolbarButton(QToolBar& toolbar, const ToolbarButton& button);

/// All on or off; a button whose tag `Enabled` is 0 stays off.
void EnableToolbarButtons(QToolBar& toolbar, bool enable);
