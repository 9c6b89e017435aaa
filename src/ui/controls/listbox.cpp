/*
 * Implements a list whose rows each carry a check box, with the tick kept as the item's check
 * state. Ticks set by mouse or by code both go through the model, whose dataChanged signal becomes
 * ItemCheck. A new current row becomes Clicked, unless m_filling is set because Qt moves the row
 * by itself. Entries, Insert and Take convert between items and ListEntry.
 */
#include "ui/controls/listbox.h"

#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QStyledItemDelegate>

using namespace Qt::StringLiterals;

namespace {

/// Adds space between the rows, so that their ticks don't touch. A double click on a text ticks it,
/// as one on the tick does: somebody who chose an allergy so would go on without it.
class RowDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        return QStyledItemDelegate::sizeHint(option, index) + QSize(0, 4);
    }

    bool editorEvent(QEvent* event, QAbstractItemModel* model, const QStyleOptionViewItem& option,
                     const QModelIndex& index) override {
        // The base class claims a double click on the check box itself. Without this return, the
        // code below would toggle that tick as well.
        if (QStyledItemDelegate::editorEvent(event, model, option, index))
            return true;
        const bool ticks = event->type() == QEvent::MouseButtonDblClick &&
                           static_cast<QMouseEvent*>(event)->button() == Qt::LeftButton &&
                           index.flags().testFlag(Qt::ItemIsUserCheckable);
        const bool isTicked = index.data(Qt::CheckStateRole) == Qt::Checked;
        return ticks &&
               model->setData(index, isTicked ? Qt::Unchecked : Qt::Checked, Qt::CheckStateRole);
    }
};

}  // namespace

ListBox::ListBox(QWidget* parent) : QListWidget(parent) {
    setItemDelegate(new RowDelegate(this));
    connect(this, &QListWidget::currentRowChanged, this, [this](int index) {
        // The index is -1 when no row is current any more, which is not a choice of an entry.
        if (!m_filling && index >= 0)
            Q_EMIT Clicked();
    });
    connect(model(), &QAbstractItemModel::dataChanged, this,
            [this](const QModelIndex& index, const QModelIndex&, const QList<int>& roles) {
                // Texts and data report their changes through the same signal, so the role
                // decides.
                if (roles.contains(Qt::CheckStateRole))
                    Q_EMIT ItemCheck(index.row());
            });
}

QString ListBox::Text() const {
    QStringList texts;
    for (const ListEntry& entry : Entries()) {
        if (entry.ticked)
            texts += entry.text;
    }
    return texts.join(u", "_s);
}

void ListBox::SetText(const QString& text) {
    // The separators at both ends keep a part of a word from matching: ", Nut, " is not found in
    // ", Nutmeg, Milk, ".
    const QString list = u", "_s + text + u", "_s;
    for (int index = 0; index < count(); ++index)
        SetTicked(index, list.contains(u", "_s + item(index)->text() + u", "_s));
}

bool ListBox::Ticked(int index) const {
    return item(index) && item(index)->checkState() == Qt::Checked;
}

void ListBox::SetTicked(int index, bool ticked) {
    // An index outside the list is ignored. An unchanged tick is not written again, so no
    // ItemCheck follows.
    if (item(index) && Ticked(index) != ticked)
        item(index)->setCheckState(ticked ? Qt::Checked : Qt::Unchecked);
}

QList<ListEntry> ListBox::Entries() const {
    QList<ListEntry> entries;
    for (int index = 0; index < count(); ++index)
        entries.append({item(index)->text(), item(index)->data(Qt::UserRole), Ticked(index)});
    return entries;
}

void ListBox::SetEntries(const QList<ListEntry>& entries) {
    clear();
    for (const ListEntry& entry : entries)
        Insert(count(), entry);
}

void ListBox::Insert(int index, const ListEntry& entry) {
    auto* item = new QListWidgetItem(entry.text);
    item->setData(Qt::UserRole, entry.data);
    item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsUserCheckable);
    item->setCheckState(entry.ticked ? Qt::Checked : Qt::Unchecked);
    // The item is complete before it joins the list. Setting its tick afterwards would emit
    // ItemCheck. From here on the list owns it.
    insertItem(index, item);
}

ListEntry ListBox::Take(int index) {
    // The entry is copied before its item is deleted. For an index outside the list, value() gives
    // an empty entry and takeItem() null, which can be deleted.
    const ListEntry entry = Entries().value(index);
    delete takeItem(index);
    return entry;
}

void ListBox::focusInEvent(QFocusEvent* event) {
    // Qt would give the focus to the first entry, and buttons would then act on an entry that the
    // user did not choose.
    const bool none = currentRow() < 0;
    // The flag suppresses Clicked while Qt moves to the first entry, and the old value returns on
    // leaving.
    const QScopedValueRollback filling(m_filling, true);
    QListWidget::focusInEvent(event);
    if (none)
        setCurrentRow(-1);
}

void ListBox::rowsAboutToBeRemoved(const QModelIndex& parent, int first, int last) {
    // When the current row is removed, Qt makes a neighbour current. Nobody chose that entry, so
    // Clicked is suppressed.
    const QScopedValueRollback filling(m_filling, true);
    QListWidget::rowsAboutToBeRemoved(parent, first, last);
}
