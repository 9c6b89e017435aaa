#pragma once

#include "ui/typing/proposedending.h"

#include <QWidget>

class GridColumn;
class MemoBox;
class QLineEdit;

/// The widget in which the text of an open cell is edited. It has several lines if the column wraps
/// its texts.
class CellBox : public QWidget, public TypedBox {
    Q_OBJECT

public:
    CellBox(const GridColumn& column, QWidget* parent);

    QString Text() const override;
    /// Keeps the position of the caret.
    void SetText(const QString& text);
    bool IsTyped() const override;
    int SelStart() const override;
    int SelLength() const override;
    void ShowTyped(const QString& text, int selStart) override;
    void Select(int start, int length);
    /// Handles the click that opened the box. The point is in pixels of the parent. A single line
    /// stays selected, and the next click sets its caret.
    void Clicked(QPoint point);
    /// Selects the whole text when the mouse button is released, not only the word under the mouse.
    void DoubleClicked() { m_selectsOnRelease = m_selectsWord = true; }
    /// Replaces the selection by the text, as if the user typed it.
    void Type(const QString& text);
    /// Returns the height that a box with several lines needs to show them all.
    int HeightOfLines() const;
    bool IsMultiline() const { return m_memo; }
    ProposedEnding& Ending() { return m_ending; }
    /// Returns the widget that gets the keyboard input.
    QWidget& Field() const;

Q_SIGNALS:
    /// Emitted when the user has typed or pasted something.
    void Typed();
    void LineCountChanged();

protected:
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void inputMethodEvent(QInputMethodEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void ShowFromFirstLine();

    QLineEdit* m_line = nullptr;
    MemoBox* m_memo = nullptr;
    ProposedEnding m_ending{*this};
    bool m_setting = false;
    bool m_isFirstClick = true;       ///< The user has not clicked at the box yet.
    bool m_selectsOnRelease = false;  ///< The pressed button has only removed the selection.
    bool m_selectsWord = false;       ///< It has selected a word.
};
