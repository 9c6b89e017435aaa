#pragma once

#include <QHash>
#include <QIcon>
#include <QTreeWidget>

class TreeBox;

class TreeNode : public QTreeWidgetItem {
public:
    ~TreeNode() override;

    QString Key() const { return m_key; }
    QString Tag() const { return m_tag; }
    void SetTag(const QString& tag) { m_tag = tag; }
    /// Of the node at rest, while it is expanded and while it is selected. An empty one is the
    /// first.
    void SetPictures(const QIcon& plain, const QIcon& expanded = {}, const QIcon& selected = {});

    TreeNode* Parent() const { return static_cast<TreeNode*>(parent()); }
    /// How many nodes stand above it.
    int Level() const;
    /// The texts from the root down, joined by "\".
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

/// A tree whose nodes are found by unique keys. Expanding a node by code raises `itemExpanded` as a
/// click does; choosing one by code does not raise `Picked`.
class TreeBox : public QTreeWidget {
    Q_OBJECT

public:
    explicit TreeBox(QWidget* parent = nullptr);
    ~TreeBox() override;

    /// At the top without a parent. Nothing when the key is taken; many nodes may have none.
    TreeNode* Add(TreeNode* parent, const QString& key, const QString& text);
    TreeNode* Find(const QString& key) const { return m_byKey.value(key); }
    TreeNode* NodeAt(QPoint point) const { return static_cast<TreeNode*>(itemAt(point)); }
    TreeNode* Selected() const { return static_cast<TreeNode*>(currentItem()); }

Q_SIGNALS:
    /// The user clicked a node or went to it with an arrow key, be it the selected one already.
    void Picked();

protected:
    void resizeEvent(QResizeEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;

private:
    friend class TreeNode;

    QHash<QString, TreeNode*> m_byKey;
};
