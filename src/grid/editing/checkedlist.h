#pragma once

#include <QFrame>
#include <QPointer>
#include <QVariant>

#include <functional>

class GridColumn;
class ListBox;

/// Opens under a cell that holds several values, "йод, пыльца", and lets the user tick them.
class CheckedList : public QFrame {
    Q_OBJECT

public:
    CheckedList();

    /// Called with the ticked values, joined in the order of the list, when the user confirms.
    std::function<void(GridColumn& column, const QString& text)> confirmed;

    void Open(GridColumn& column, const QVariantList& offered);

protected:
    void mousePressEvent(QMouseEvent* event) override;

private:
    void Confirm();

    ListBox* lstCheckedList;
    QPointer<GridColumn> m_column;
};
