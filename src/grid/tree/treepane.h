#pragma once

#include "db/queries/levelfield.h"
#include "db/settings/treelevels.h"
#include "grid/opentable.h"

#include <QWidget>

class GridControl;
class QLabel;
class TreeBox;
class TreeNode;

/// A tree of the values of some fields, one field for each level. The selected branch filters the
/// table. The children of a node are read when it is expanded.
class TreePane : public QWidget {
    Q_OBJECT

public:
    TreePane(const OpenTable& table, GridControl& rows, QWidget* parent = nullptr);

    /// Returns the levels in their stored form (see `TreeLevel`). For a table that has none it
    /// returns levels guessed from the rows, and does not store them.
    QString Levels() const;
    void SetLevels(const QString& levels);
    /// Reloads the tree and selects the same branch again. Returns false when that branch is gone:
    /// the root is selected then, and the caller must reload the table.
    bool Refresh();
    /// Shows only the caption and the root, without reading any values, and returns the root.
    TreeNode* ShowLevels();
    void Clear();
    /// Returns the SQL condition of the selected branch, or an empty text for the root.
    QString Condition() const;
    bool IsAllChosen() const;
    /// Selects the branch with this condition, or the root.
    void Choose(const QString& condition);
    void ChooseAll() { Choose({}); }
    void UpdateCaption();
    TreeBox& Tree() const;

Q_SIGNALS:
    /// Emitted when the user picks a branch, even the one that was selected already.
    void BranchPicked();

private:
    struct ShownLevel {
        LevelField field;
        TreeLevel level;
    };

    std::vector<ShownLevel> FindLevels() const;
    void Fill(TreeNode& node);
    QVariantList ValuesUnder(const TreeNode& node) const;
    TreeNode* AddNode(TreeNode& parent, const QVariant& value);

    const OpenTable& m_table;
    GridControl& m_rows;
    QString m_levels;
    /// The guessed levels. They are kept so that the tree doesn't change with each sort or filter.
    mutable QString m_usualLevels;
    std::vector<ShownLevel> m_shown;
    QLabel* lblTree;
    TreeBox* trvMain;
};
