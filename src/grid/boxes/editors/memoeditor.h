/*
 * Declares the editor for long texts, in which a joined field can be changed by choosing but not
 * by typing.
 */
#pragma once

#include "grid/boxes/editors/boxeditor.h"

class ChooseButton;
class MemoBox;

/// A text of many lines.
class MemoEditor : public BoxEditor {
public:
    MemoEditor(const BoxField& field, BoxForm* form);

    QWidget& Control() const override;
    void Show(const QVariant& value) override;
    QVariant Value() const override;
    void SetEditable(bool editable) override;
    QList<QAbstractButton*> Buttons() const override;
    void SetBoxLayout(const BoxLayout& layout) override;
    bool TakesTyping() const override { return !m_field.IsJoined(); }

private:
    // Must stay declared before cmdChoose, whose initializer passes this box to
    // ChooseButton::For().
    MemoBox* const txtMultiLined;
    ChooseButton* const cmdChoose;
};
