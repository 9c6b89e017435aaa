/*
 * Declares the editor for one line of text, which adds completion from a list and linking by a
 * typed name to the common editor.
 */
#pragma once

#include "grid/boxes/editors/boxeditor.h"
#include "ui/typing/proposedending.h"

class ChooseButton;
class QLineEdit;

/// One line of text, or a number.
class TextEditor : public BoxEditor {
public:
    TextEditor(const BoxField& field, BoxForm* form);

    QWidget& Control() const override;
    void Show(const QVariant& value) override;
    QVariant Value() const override;
    void SetEditable(bool editable) override;
    QList<QAbstractButton*> Buttons() const override;
    void SetBoxLayout(const BoxLayout& layout) override;
    void Left() override { m_ending.Hide(); }
    Listed TakeFromList() override;
    bool TakesTyping() const override;
    bool HoldsTypedName() const override;
    QString LinkToTyped() override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    /// Proposes the rest of the first listed value that begins so.
    void Complete(const QString& typed);

    // The order of these members matters, because each is built from an earlier one: the button
    // and m_line need the text box, and m_ending needs m_line.
    QLineEdit* const txtTextBox;
    ChooseButton* const cmdChoose;
    TypedLine m_line{*txtTextBox};
    ProposedEnding m_ending{m_line};
};
