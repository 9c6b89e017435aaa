#pragma once

#include "grid/boxes/editors/boxeditor.h"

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
    bool TakesTyping() const override;
    bool HoldsTypedName() const override;
    QString LinkToTyped() override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QLineEdit* const txtTextBox;
    ChooseButton* const cmdChoose;
};
