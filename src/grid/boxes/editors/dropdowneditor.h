#pragma once

#include "grid/boxes/editors/boxeditor.h"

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
    bool IsValueOffered() override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void ReadList();
    /// Completes the typed text to the first value that begins with it, or takes the key back.
    void KeepToList();

    ComboBox* const cboDropDown;
    bool m_isRead = false;
};
