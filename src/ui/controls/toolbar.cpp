#include "ui/controls/toolbar.h"

#include "ui/looks/tags.h"
#include "util/values/number.h"

#include <QAction>

using namespace Qt::StringLiterals;

QAction& AddToolbarButton(QToolBar& toolbar, const ToolbarButton& button) {
    auto* action = new QAction(button.picture, button.caption, &toolbar);
    action->setObjectName(button.key);
    action->setToolTip(button.tip);
    action->setCheckable(button.style == ToolbarButton::Check);
    action->setSeparator(button.style == ToolbarButton::Separator);
    toolbar.addAction(action);
    // If a button shows only a picture, screen readers read its tip.
    toolbar.widgetForAction(action)->setAccessibleName(button.tip);
    return *action;
}

void EnableToolbarButtons(QToolBar& toolbar, bool enable) {
    for (QAction* button : toolbar.actions()) {
        const QString allowed = GetTagValue(button, u"Enabled"_s);
        button->setEnabled(enable && (allowed.isEmpty() || Values::Val(allowed) != 0));
    }
}
