/*
 * Switches a grid or the controls of a window between usable and disabled. EnableControlsByType
 * picks the controls by kind and hands each grid to EnableGrid, which locks its columns instead of
 * disabling the widget. The lock that a column had before is kept in its LockedBefore tag between
 * the two calls, so enabling restores only what an earlier disabling has stored.
 */
#include "ui/controls/enabling.h"

#include "ui/controls/find.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/tags.h"

#include <algorithm>

using namespace Qt::StringLiterals;

void EnableGrid(GridControl& grid, bool enabled, const QList<QAbstractButton*>& buttons) {
    for (GridColumn* column : grid.ColumnsInOrder()) {
        // This tag exists only while the grid is disabled.
        const QString before = GetTagValue(column, u"LockedBefore"_s);
        // When a grid is disabled twice in a row, the second call must not store the lock set by
        // the first: a free column would be saved as "1" and stay locked.
        if (!enabled && before.isEmpty())
            SetTagValue(column, u"LockedBefore"_s, column->Locked() ? u"1"_s : u"0"_s);
        // Enabling a grid without a stored tag leaves its locks as they are.
        if (!enabled || !before.isEmpty())
            column->SetLocked(!enabled || before == "1"_L1);
        if (enabled)
            SetTagValue(column, u"LockedBefore"_s, {});
    }
    // A palette with no colours set makes the grid inherit its colours again.
    QPalette palette;
    if (!enabled) {
        for (const QPalette::ColorRole role : {QPalette::Text, QPalette::ButtonText})
            palette.setColor(role, grid.palette().color(QPalette::Disabled, role));
    }
    grid.setPalette(palette);
    for (QAbstractButton* button : buttons)
        button->setEnabled(enabled);
}

void EnableControlsByType(const QWidget& window, bool enabled, const QStringList& exceptNames) {
    const QStringList kinds = {
        u"Label"_s,         u"TextBox"_s,      u"ComboBox"_s,   u"CheckBox"_s, u"ListBox"_s,
        u"CommandButton"_s, u"OptionButton"_s, u"DTPicker"_s,   u"Toolbar"_s,  u"ProgressBar"_s,
        u"StatusBar"_s,     u"Frame"_s,        u"GridControl"_s};
    for (QWidget* control : Controls(window, kinds)) {
        // Disabling a frame would also disable the controls in it.
        const bool isSpared =
            std::any_of(exceptNames.begin(), exceptNames.end(), [&](const QString& name) {
                // A container is spared if a named control lies at any depth in it. Its other
                // controls are still handled one by one.
                return control->objectName() == name || control->findChild<QWidget*>(name);
            });
        if (isSpared)
            continue;
        if (auto* grid = qobject_cast<GridControl*>(control))
            EnableGrid(*grid, enabled);
        else
            control->setEnabled(enabled);
    }
}
