#pragma once

#include "db/queries/levelfield.h"
#include "db/settings/treelevels.h"
#include "grid/opentable.h"

#include <QWidget>

class GridControl;
class QLabel;
class TreeBox;
class TreeNode;

/// The records of a table in branches by the values of some fields. The chosen branch narrows the
/// table. Children are read when a node is opened.
class TreePane : public QWidget {
    Q_OBJECT

public:
    TreePane(const OpenTable& table, GridControl& rows, QWidget* parent = nullptr);

    /// As they are stored; see `TreeLevel`. A table without levels of its own gets some by its
    /// rows, which are stored only when an administrator keeps them.
    QString Levels() const;
    void SetLevels(const QString& levels);
    /// Reads it anew and keeps the branch. False when there is no such branch any more: all
    /// records are chosen then, and the table has to be read again.
    bool Refresh();
    /// The tree without its branches, which `Refresh` reads.
    TreeNode* ShowLevels();
    void Clear();
    /// Of the chosen branch; empty for all records.
    QString Condition() const;
    bool IsAllChosen() const;
    void ChooseAll();
    void UpdateCaption();
    TreeBox& Tree() const;

Q_SIGNALS:
    /// The user has chosen a branch, be it the same one.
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
    /// Found once, or the tree would change its fields with the first rows of the table.
    mutable QString m_usualLevels;
    std::vector<ShownLevel> m_shown;
    QLabel* lblTree;
    TreeBox* trvMain;
};
