#include "ui/grid/cells/itempopup.h"

#include "util/values/compare.h"

#include <QMouseEvent>
#include <QScrollBar>

#include <algorithm>
#include <numeric>

ItemPopup::Model::Model(const ValueItems& shown) : items(shown), order(size_t(shown.Count())) {
    std::iota(order.begin(), order.end(), 0);
    if (items.GetPresentation() == ValueItems::SortedCombo) {
        std::ranges::stable_sort(order, [this](int left, int right) {
            return Values::compareText(items.ShownText(left), items.ShownText(right)) < 0;
        });
    }
}

int ItemPopup::Model::rowCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : int(order.size());
}

QVariant ItemPopup::Model::data(const QModelIndex& index, int role) const {
    return role == Qt::DisplayRole ? QVariant(items.ShownText(order[index.row()])) : QVariant();
}

ItemPopup::ItemPopup(const ValueItems& items) : m_model(items) {
    setWindowFlag(Qt::Popup);
    setFrameStyle(Box | Plain);
    setModel(&m_model);
    setUniformItemSizes(true);
    setEditTriggers(NoEditTriggers);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setTextElideMode(Qt::ElideRight);
    setMouseTracking(true);
    setFocusPolicy(Qt::NoFocus);
    connect(this, &QListView::entered, this, &QListView::setCurrentIndex);
    connect(this, &QListView::clicked, this, [this] { CellPopup::clicked(); });
}

bool ItemPopup::event(QEvent* event) {
    // A popup closes when the user clicks outside it, but a scroll area ignores clicks outside its
    // viewport.
    if (event->type() == QEvent::MouseButtonPress &&
        !rect().contains(static_cast<QMouseEvent*>(event)->position().toPoint())) {
        hide();
        return true;
    }
    return QListView::event(event);
}

QSize ItemPopup::WantedSize() const {
    constexpr int mostLines = 8;
    const int lines = std::min(mostLines, int(m_model.order.size()));
    const int frame = 2 * frameWidth();
    // Only the first items are measured, since there may be 32767 of them.
    return {sizeHintForColumn(0) + frame + verticalScrollBar()->sizeHint().width(),
            std::max(lines, 1) * std::max(sizeHintForRow(0), fontMetrics().height()) + frame};
}

bool ItemPopup::Find(const QString& text, bool beginning) {
    const int item = beginning ? m_model.items.FindBeginning(text) : m_model.items.FindByText(text);
    const auto row = std::ranges::find(m_model.order, item) - m_model.order.begin();
    setCurrentIndex(item < 0 ? QModelIndex() : m_model.index(int(row)));
    return item >= 0;
}

void ItemPopup::MoveBy(int lines) {
    const int last = int(m_model.order.size()) - 1;
    setCurrentIndex(m_model.index(std::clamp(currentIndex().row() + lines, 0, std::max(last, 0))));
}

QVariant ItemPopup::Value() const {
    return m_model.items[m_model.order[currentIndex().row()]].value;
}

QString ItemPopup::Text() const {
    return m_model.items.ShownText(m_model.order[currentIndex().row()]);
}
