#pragma once

#include "db/settings/columnsettings.h"
#include "ui/controls/listbuttons.h"

#include <QWidget>

class ListBox;
class QCheckBox;

/// The switches for what a user may do with a grid's columns, and the fields of his right panel.
class ColumnOptionsPanel : public QWidget {
public:
    explicit ColumnOptionsPanel(bool offersRightPanel);

    /// `columns` are offered for the right panel, after those that it shows already.
    void Show(const ColumnOptions& options, const ColumnSettingList& columns);
    ColumnOptions Options() const;

private:
    QLayout* MakeSwitches();
    QWidget* MakeRightPanelPart();
    void FollowSwitches();

    QCheckBox* const chkShowFieldsInContextMenu;
    QCheckBox* const chkAllowColSizing;
    QCheckBox* const chkAllowSort;
    QCheckBox* const chkAllowColMove;
    QCheckBox* const chkRightPanelVisible;
    ListBox* const lstRightPanelFields;
    const ListButtons m_moveButtons;
};
