#include "ui/controls/treebox.h"

#include <QHeaderView>
#include <QKeyEvent>

#include <utility>

TreeNode::TreeNode(TreeBox& tree, const QString& key, const QString& text)
    : m_tree(tree), m_key(key) {
    setText(0, text);
    if (!key.isEmpty())
        tree.m_byKey.insert(key, this);
}

TreeNode::~TreeNode() {
    if (!m_key.isEmpty())
        m_tree.m_byKey.remove(m_key);
}

void TreeNode::SetPictures(const QIcon& plain, const QIcon& expanded, const QIcon& selected) {
    m_plain = plain;
    m_expanded = expanded;
    m_selected = selected;
    ShowPicture();
}

void TreeNode::ShowPicture() {
    if (m_tree.currentItem() == this && !m_selected.isNull())
        setIcon(0, m_selected);
    else
        setIcon(0, isExpanded() && !m_expanded.isNull() ? m_expanded : m_plain);
}

int TreeNode::Level() const {
    return Parent() ? Parent()->Level() + 1 : 0;
}

QString TreeNode::FullPath() const {
    return Parent() ? Parent()->FullPath() + u'\\' + text(0) : text(0);
}

TreeBox::TreeBox(QWidget* parent) : QTreeWidget(parent) {
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setContextMenuPolicy(Qt::CustomContextMenu);
    // A long text can be scrolled and is not cut off.
    header()->setStretchLastSection(false);
    header()->setSectionResizeMode(QHeaderView::ResizeToContents);

    const auto showPicture = [](QTreeWidgetItem* item) {
        if (item)
            static_cast<TreeNode*>(item)->ShowPicture();
    };
    connect(this, &QTreeWidget::itemExpanded, this, showPicture);
    connect(this, &QTreeWidget::itemCollapsed, this, showPicture);
    connect(this, &QTreeWidget::currentItemChanged, this,
            [showPicture](QTreeWidgetItem* now, QTreeWidgetItem* before) {
                showPicture(before);
                showPicture(now);
            });
}

TreeBox::~TreeBox() {
    clear();
}

TreeNode* TreeBox::Add(TreeNode* parent, const QString& key, const QString& text) {
    if (!key.isEmpty() && m_byKey.contains(key))
        return nullptr;
    auto* node = new TreeNode(*this, key, text);
    if (parent)
        parent->addChild(node);
    else
        addTopLevelItem(node);
    return node;
}

void TreeBox::resizeEvent(QResizeEvent* event) {
    // The background of a selected row reaches the edge of the tree.
    header()->setMinimumSectionSize(viewport()->width());
    QTreeWidget::resizeEvent(event);
}

void TreeBox::mouseReleaseEvent(QMouseEvent* event) {
    QTreeWidget::mouseReleaseEvent(event);
    if (itemAt(event->position().toPoint()))
        Q_EMIT Picked();
}

void TreeBox::keyPressEvent(QKeyEvent* event) {
    const QTreeWidgetItem* before = currentItem();
    QTreeWidget::keyPressEvent(event);
    m_movedByKey |= currentItem() != before;
}

void TreeBox::keyReleaseEvent(QKeyEvent* event) {
    QTreeWidget::keyReleaseEvent(event);
    if (event->isAutoRepeat())
        return;
    // Page Down, End and a typed letter move too.
    const bool isArrow = event->key() >= Qt::Key_Left && event->key() <= Qt::Key_Down;
    if ((std::exchange(m_movedByKey, false) || isArrow) && currentItem())
        Q_EMIT Picked();
}
