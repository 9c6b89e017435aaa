#pragma once

#include "grid/boxes/editors/boxeditor.h"

class QCheckBox;

/// Yes or no.
class CheckBoxEditor : public BoxEditor {
public:
    CheckBoxEditor(const BoxField& field, BoxForm* form);

    QWidget& Control() const override;
    void Show(const QVariant& value) override;
    QVariant Value() const override;
    void SetEditable(bool editable) override;
    void SetBoxLayout(const BoxLayout& layout) override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QCheckBox* const chkCheckBox;
};
