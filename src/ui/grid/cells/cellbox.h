#pragma once

#include <QWidget>

class GridColumn;
class MemoBox;
class QLineEdit;

/// The widget in which the text of an open cell is edited. It has several lines if the column wraps
/// its texts.
class CellBox : public QWidget {
    Q_OBJECT

public:
    CellBox(const GridColumn& column, QWidget* parent);

    QString Text() const;
    /// Keeps the position of the caret.
    void SetText(const QString& text);
    int SelStart() const;
    int SelLength() const;
    void Select(int start, int length);
    /// Sets the caret of a box with several lines as a click at this point does. The point is in
    /// pixels of the parent.
    void PlaceCaret(QPoint point);
    /// Replaces the selection by the text, as if the user typed it.
    void Type(const QString& text);
    /// Returns the height that a box with several lines needs to show them all.
    int HeightOfLines() const;
    bool IsMultiline() const { return m_memo; }
    /// Returns the widget that gets the keyboard input.
    QWidget& Field() const;

Q_SIGNALS:
    /// Emitted when the user has typed or pasted something.
    void Typed();
    void LineCountChanged();

protected:
    void resizeEvent(QResizeEvent* event) override;
    void inputMethodEvent(QInputMethodEvent* event) override;

private:
    QLineEdit* m_line = nullptr;
    MemoBox* m_memo = nullptr;
    bool m_setting = false;
};
