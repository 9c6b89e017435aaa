#pragma once

#include "record/form/formlayout.h"

#include <QScrollArea>

class MyBox;

/// One tab of a record form. Its boxes fill columns from top to bottom, and it scrolls when the
/// window can't show them all.
class BoxPage : public QScrollArea {
    Q_OBJECT

public:
    BoxPage();

    /// Returns a new box, which comes after the others on screen and in tab order.
    MyBox& AddBox();
    void SetColumns(const BoxColumns& columns) { m_columns = columns; }
    /// Places the boxes that are not hidden on a page of this height. Returns the room they take.
    QSize Arrange(int height);
    QSize Arrange() { return Arrange(height()); }

    /// Larger than anything else in the window, so that the window can work out its own margins.
    QSize sizeHint() const override { return {2000, 1000}; }

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    BoxColumns m_columns;
    QList<MyBox*> m_boxes;
};
