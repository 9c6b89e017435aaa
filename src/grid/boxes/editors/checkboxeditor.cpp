#include "grid/boxes/editors/checkboxeditor.h"

#include "ui/controls/find.h"
#include "ui/grid/celltext.h"
#include "ui/looks/twips.h"

#include <QCheckBox>
#include <QEvent>

#include <algorithm>

CheckBoxEditor::CheckBoxEditor(const BoxField& field, BoxForm* form)
    : BoxEditor(field, form), chkCheckBox(Named<QCheckBox>("chkCheckBox")) {
    chkCheckBox->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    chkCheckBox->installEventFilter(this);
    connect(chkCheckBox, &QCheckBox::toggled, this, &BoxEditor::Changed);
}

QWidget& CheckBoxEditor::Control() const {
    return *chkCheckBox;
}

void CheckBoxEditor::Show(const QVariant& value) {
    chkCheckBox->setChecked(IsTicked(value));
}

QVariant CheckBoxEditor::Value() const {
    return chkCheckBox->isChecked();
}

void CheckBoxEditor::SetEditable(bool editable) {
    chkCheckBox->setEnabled(editable);
}

void CheckBoxEditor::SetBoxLayout(const BoxLayout& layout) {
    chkCheckBox->setFixedHeight(
        std::max(ToPixels(layout.checkboxControlHeight), chkCheckBox->sizeHint().height()));
}

/// The first click has set the tick, and the second half of a double click must not clear it again.
bool CheckBoxEditor::eventFilter(QObject*, QEvent* event) {
    return event->type() == QEvent::MouseButtonDblClick;
}
