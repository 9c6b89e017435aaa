#pragma once

#include <QString>

class QKeyEvent;
class QLineEdit;

/// The box in which a `ProposedEnding` is shown.
class TypedBox {
public:
    virtual ~TypedBox() = default;

    virtual QString Text() const = 0;
    /// Returns false when code has put in the present text, as a choice from a list does.
    virtual bool IsTyped() const = 0;
    /// Returns where the selection begins, or the place of the caret when nothing is selected.
    virtual int SelStart() const = 0;
    virtual int SelLength() const = 0;
    /// Shows the text as if the user had typed it, selected from `selStart` on.
    virtual void ShowTyped(const QString& text, int selStart) = 0;
};

/// A single line of text.
class TypedLine : public TypedBox {
public:
    explicit TypedLine(QLineEdit& line) : m_line(line) {}

    QString Text() const override;
    bool IsTyped() const override;
    int SelStart() const override;
    int SelLength() const override;
    void ShowTyped(const QString& text, int selStart) override;

private:
    QLineEdit& m_line;
};

/// The ending that a list proposes for a text while it is typed. It counts only when the user moves
/// behind it.
class ProposedEnding {
public:
    explicit ProposedEnding(TypedBox& box) : m_box(box) {}

    /// Call it before the box handles the key.
    void Press(const QKeyEvent& key);
    /// Call it when the user has typed. Returns whether an ending may be proposed: he has just
    /// typed on at the end of the text.
    bool Follow(const QString& typed);
    /// Shows `listed` behind what was typed. The typed letters stay as they are.
    void Propose(const QString& typed, const QString& listed);
    /// Removes the ending from the box when the user goes elsewhere. It stays open, so that his
    /// beginning is not taken for a whole text.
    void Hide();
    /// Shows the hidden ending again.
    void Show();
    void Clear() { m_whole.clear(); }

    /// Returns whether the box still holds a beginning whose ending the user has not taken.
    bool IsOpen() const;
    /// Returns the text of the box without such an ending.
    QString OwnText() const;

private:
    TypedBox& m_box;
    QString m_whole;
    QString m_typed;
    bool m_isDeleting = false;  ///< The last key took characters away.
};
