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

    /// `shownAs` returns the text that the list shows for a value.
    void Open(GridColumn& column, const QVariantList& offered,
              const std::function<QString(const QString& value)>& shownAs = {});

protected:
    void mousePressEvent(QMouseEvent* event) override;

private:
    void Confirm();

    ListBox* lstCheckedList;
    QPointer<GridColumn> m_column;
};
