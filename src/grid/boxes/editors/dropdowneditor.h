#pragma once

#include "grid/boxes/editors/boxeditor.h"
#include "ui/typing/proposedending.h"

class ComboBox;

/// A text with a list of values, which is read when it is first needed.
class DropDownEditor : public BoxEditor {
public:
    DropDownEditor(const BoxField& field, BoxForm* form);

    QWidget& Control() const override;
    void Show(const QVariant& value) override;
    QVariant Value() const override;
    void SetEditable(bool editable) override;
    void FocusChanged(bool hasFocus) override;
    void Left() override { m_ending.Hide(); }
    Listed TakeFromList() override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void ReadList();
    QStringList Choices() const;
    /// Proposes the rest of the first value that begins so.
    void Complete(const QString& typed);

    ComboBox* const cboDropDown;
    bool m_isRead = false;
    TypedLine m_line;
    ProposedEnding m_ending{m_line};
};
