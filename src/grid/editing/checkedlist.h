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

    /// The ticked values in the order of the list, joined again.
    std::function<void(GridColumn& column, const QString& text)> confirmed;

    void Open(GridColumn& column, const QVariantList& offered);

private:
    void Confirm();

    ListBox* lstCheckedList;
    QPointer<GridColumn> m_column;
};
