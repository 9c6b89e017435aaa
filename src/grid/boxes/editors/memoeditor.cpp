/*
 * Edits a long text in a memo box, with a choose button beside it when the field has a use for
 * one. The button may be null, so each use of it is checked first.
 */
#include "grid/boxes/editors/memoeditor.h"

#include "grid/boxes/editors/choosebutton.h"
#include "ui/controls/find.h"
#include "ui/controls/memobox.h"
#include "ui/looks/fonts.h"
#include "ui/looks/twips.h"
#include "util/values/value.h"

#include <algorithm>

MemoEditor::MemoEditor(const BoxField& field, BoxForm* form)
    : BoxEditor(field, form),
      txtMultiLined(Named<MemoBox>("txtMultiLined")),
      cmdChoose(ChooseButton::For(field, form, *txtMultiLined)) {
    connect(txtMultiLined, &MemoBox::textChanged, this, &BoxEditor::Changed);
}

QWidget& MemoEditor::Control() const {
    return *txtMultiLined;
}

QList<QAbstractButton*> MemoEditor::Buttons() const {
    return cmdChoose ? QList<QAbstractButton*>{cmdChoose} : QList<QAbstractButton*>();
}

void MemoEditor::Show(const QVariant& value) {
    // This also empties the undo history, which could bring back another record's text.
    txtMultiLined->setPlainText(Values::ToText(value));
}

QVariant MemoEditor::Value() const {
    return txtMultiLined->Text();
}

void MemoEditor::SetEditable(bool editable) {
    // The text of a joined field belongs to another record, so it can't be typed here even when
    // the box is editable. The button gets the plain flag and can still choose.
    txtMultiLined->setReadOnly(!editable || !TakesTyping());
    if (cmdChoose)
        cmdChoose->SetEditable(editable);
}

void MemoEditor::SetBoxLayout(const BoxLayout& layout) {
    txtMultiLined->setFont(MakeFont(layout.memoControlFontName, layout.memoControlFontSize));
    // The font must be set before it is measured. With a line spacing of 16 pixels, a layout
    // height of 20 pixels is raised to 32.
    const int twoLines = 2 * txtMultiLined->fontMetrics().lineSpacing();
    txtMultiLined->setFixedHeight(std::max(ToPixels(layout.memoControlHeight), twoLines));
    if (cmdChoose)
        cmdChoose->SetDelimiter(layout.multiselectDelimiter);
}
