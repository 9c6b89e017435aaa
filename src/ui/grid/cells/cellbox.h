#pragma once

#include <QWidget>

class GridColumn;
class MemoBox;
class QLineEdit;

/// What a cell is typed into: one line, or many in a column that wraps its texts.
class CellBox : public QWidget {
    Q_OBJECT

public:
    CellBox(const GridColumn& column, QWidget* parent);

    QString Text() const;
    /// The caret stays where it was. A text that does not fit the mask takes the mask off.
    void SetText(const QString& text);
    int SelStart() const;
    int SelLength() const;
    void Select(int start, int length);
    /// As a click there does; in pixels of the parent.
    void PlaceCaret(QPoint point);
    /// As the user does, in place of the selection.
    void Type(const QString& text);
    /// Returns the height that shows all lines of a box for many lines.
    int HeightOfLines() const;
    bool IsMultiline() const { return m_memo; }
    /// The widget that has the keyboard.
    QWidget& Field() const;

Q_SIGNALS:
    /// By the user, also a paste.
    void Typed();
    void LineCountChanged();

protected:
    void resizeEvent(QResizeEvent* event) override;
    void inputMethodEvent(QInputMethodEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    /// Signs of the mask that the caret jumps over may be typed too, and are skipped. A
    /// character without a place in the mask changes nothing, not even the selection.
    void TypeIntoMask(QChar sign);

    QLineEdit* m_line = nullptr;
    MemoBox* m_memo = nullptr;
    QString m_mask;
    QString m_typed;  ///< into the mask, since the caret was last moved
    int m_typedAt = 0;
    QString m_blank;  ///< what a mask shows without a text
    int m_maxLength = 0;
    bool m_setting = false;
};
