#include "ui/controls/combobox.h"

#include <QAbstractItemModel>
#include <QCoreApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QListView>
#include <QWheelEvent>

ComboBox::ComboBox(Style style, QWidget* parent) : QComboBox(parent) {
    setEditable(style == Editable);
    if (style == Editable) {
        // Typed texts are not completed, and Enter does not add them to the list.
        setCompleter(nullptr);
        setInsertPolicy(NoInsert);
        setDuplicatesEnabled(true);
    }
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(8);
    setFocusPolicy(Qt::StrongFocus);
    if (auto* list = qobject_cast<QListView*>(view()))
        list->setUniformItemSizes(true);
    view()->installEventFilter(this);

    const auto hold = [this] { HoldValue(); };
    const auto restore = [this] { RestoreValue(); };
    connect(model(), &QAbstractItemModel::rowsAboutToBeInserted, this, hold);
    connect(model(), &QAbstractItemModel::rowsInserted, this, restore);
    connect(model(), &QAbstractItemModel::rowsAboutToBeRemoved, this, hold);
    connect(model(), &QAbstractItemModel::rowsRemoved, this, restore);
    connect(this, &QComboBox::editTextChanged, this, &ComboBox::TellText);
    connect(this, &QComboBox::currentIndexChanged, this, &ComboBox::TellIndex);
}

void ComboBox::SetText(const QString& text) {
    if (isEditable()) {
        setEditText(text);
        lineEdit()->setCursorPosition(0);
        return;
    }
    const int index = findText(text, Qt::MatchExactly | Qt::MatchCaseSensitive);
    if (index >= 0 || text.isEmpty())
        setCurrentIndex(index);
}

QList<ListEntry> ComboBox::Entries() const {
    QList<ListEntry> entries;
    for (int index = 0; index < count(); ++index)
        entries.append({itemText(index), itemData(index)});
    return entries;
}

void ComboBox::SetEntries(const QList<ListEntry>& entries) {
    clear();
    for (const ListEntry& entry : entries)
        addItem(entry.text, entry.data);
}

int ComboBox::ListIndex() const {
    return currentText() == itemText(currentIndex()) ? currentIndex() : -1;
}

void ComboBox::focusInEvent(QFocusEvent* event) {
    QComboBox::focusInEvent(event);
    Q_EMIT GotFocus();
}

void ComboBox::wheelEvent(QWheelEvent* event) {
    // Whoever scrolls the window must not change the value of the box under the mouse.
    event->ignore();
}

/// In the open list, Tab takes the marked entry and goes on, as it does in a cell. Qt would ignore
/// it, and what is typed for the next box would mark other entries.
bool ComboBox::eventFilter(QObject* watched, QEvent* event) {
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    if (watched != view() || (key != Qt::Key_Tab && key != Qt::Key_Backtab))
        return QComboBox::eventFilter(watched, event);
    QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
    QCoreApplication::sendEvent(view(), &enter);
    focusNextPrevChild(key == Qt::Key_Tab);
    return true;
}

// Qt selects another entry by itself when the first one is added and when the selected one is
// removed. These two functions keep the value.

void ComboBox::HoldValue() {
    m_filling = true;
    m_held = model()->index(currentIndex(), modelColumn());
    m_text = currentText();
}

void ComboBox::RestoreValue() {
    const QString text = m_text;
    setCurrentIndex(m_held.isValid() ? m_held.row() : -1);
    if (isEditable() && currentText() != text)
        setEditText(text);
    m_index = currentIndex();
    m_text = currentText();
    m_filling = false;
}

void ComboBox::TellText(const QString& text) {
    // An entry has been selected, and `TellIndex` is called next.
    if (m_filling || currentIndex() != m_index || text == m_text)
        return;
    m_text = text;
    if (lineEdit()->isModified() || text != itemText(m_index))
        Q_EMIT Changed();
    else
        Q_EMIT Clicked();
}

void ComboBox::TellIndex(int index) {
    if (m_filling || index == m_index)
        return;
    // When the focus leaves the box, Qt selects the entry that has the typed text. This is no new
    // value.
    const bool typed = isEditable() && lineEdit()->isModified() && currentText() == m_text;
    m_index = index;
    m_text = currentText();
    if (isEditable() && !typed)
        lineEdit()->setCursorPosition(0);
    if (index >= 0 && !typed)
        Q_EMIT Clicked();
}
