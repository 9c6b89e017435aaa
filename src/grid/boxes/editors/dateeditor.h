#pragma once

#include "grid/boxes/editors/boxeditor.h"

class DatePicker;

/// A date, a time or both, as the format of the field shows them.
class DateEditor : public BoxEditor {
public:
    DateEditor(const BoxField& field, BoxForm* form);

    QWidget& Control() const override;
    void Show(const QVariant& value) override;
    QVariant Value() const override;
    void SetEditable(bool editable) override;

private:
    void ShowMenu(QPoint place);

    DatePicker* const dtpDate;
};
