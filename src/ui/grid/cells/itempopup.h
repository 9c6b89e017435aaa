#pragma once

#include "ui/grid/cellpopup.h"
#include "ui/grid/valueitems.h"

#include <QAbstractListModel>
#include <QListView>

#include <vector>

/// A list that shows the items of a column.
class ItemPopup : public QListView, public CellPopup {
    Q_OBJECT

public:
    explicit ItemPopup(const ValueItems& items);

    QWidget& Window() override { return *this; }
    QSize WantedSize() const override;
    bool Find(const QString& text, bool beginning) override;
    void Unmark() override { clearSelection(); }
    void MoveBy(int lines) override;
    bool HasChoice() const override { return currentIndex().isValid(); }
    QVariant Value() const override;
    QString Text() const override;

protected:
    bool event(QEvent* event) override;

private:
    /// The items in the order in which the user sees them.
    class Model : public QAbstractListModel {
    public:
        explicit Model(const ValueItems& items);
        int rowCount(const QModelIndex& parent) const override;
        QVariant data(const QModelIndex& index, int role) const override;

        const ValueItems items;
        std::vector<int> order;
    };

    Model m_model;
};
