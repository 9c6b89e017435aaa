#pragma once

#include <QHash>
#include <QIcon>
#include <QTreeWidget>

class TreeBox;

/// A node of a `TreeBox`.
class TreeNode : public QTreeWidgetItem {
public:
    ~TreeNode() override;

    QString Key() const { return m_key; }
    QString Tag() const { return m_tag; }
    void SetTag(const QString& tag) { m_tag = tag; }
    /// Sets the pictures of the node: the usual one, and those while it is expanded or selected.
    /// The first one replaces those that are empty.
    void SetPictures(const QIcon& plain, const QIcon& expanded = {}, const QIcon& selected = {});

    TreeNode* Parent() const { return static_cast<TreeNode*>(parent()); }
    /// Returns the number of nodes above it.
    int Level() const;
    /// Returns the texts from the root to this node, joined by "\".
    QString FullPath() const;

private:
    friend class TreeBox;
    TreeNode(TreeBox& tree, const QString& key, const QString& text);
    void ShowPicture();

    TreeBox& m_tree;
    QString m_key;
    QString m_tag;
    QIcon m_plain;
    QIcon m_expanded;
    QIcon m_selected;
};

/// A tree whose nodes are found by unique keys. Expanding a node by code emits `itemExpanded`, as a
/// click does. Selecting one by code does not emit `Picked`.
class TreeBox : public QTreeWidget {
    Q_OBJECT

public:
    explicit TreeBox(QWidget* parent = nullptr);
    ~TreeBox() override;

    /// Adds a node. Without a parent it is at the top. Returns null when the key exists already.
    /// Any number of nodes can have an empty key.
    TreeNode* Add(TreeNode* parent, const QString& key, const QString& text);
    TreeNode* Find(const QString& key) const { return m_byKey.value(key); }
    TreeNode* NodeAt(QPoint point) const { return static_cast<TreeNode*>(itemAt(point)); }
    TreeNode* Selected() const { return static_cast<TreeNode*>(currentItem()); }

Q_SIGNALS:
    /// Emitted when the user clicked a node or moved to it by key. A click or an arrow key counts
    /// even if the node was selected before.
    void Picked();

protected:
    void resizeEvent(QResizeEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;

private:
    friend class TreeNode;

    QHash<QString, TreeNode*> m_byKey;
    bool m_movedByKey = false;
};
