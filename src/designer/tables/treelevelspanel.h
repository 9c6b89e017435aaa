#pragma once

#include "db/settings/treelevels.h"
#include "designer/tables/editedtable.h"
#include "designer/tables/listpanel.h"

/// Edits the levels of a table's tree, and keeps them in files.
class TreeLevelsPanel : public ListPanel {
public:
    explicit TreeLevelsPanel(const EditedTable& table);

    void SetLevels(const TreeLevels& levels);
    TreeLevels Levels() const;

private:
    void FillFields();
    void FillEmptyCells();
    void LoadFile();

    const EditedTable m_table;
};
