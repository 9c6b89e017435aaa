#include "grid/boxes/editors/boxeditor.h"

#include "grid/boxes/editors/checkboxeditor.h"
#include "grid/boxes/editors/checkedlisteditor.h"
#include "grid/boxes/editors/dateeditor.h"
#include "grid/boxes/editors/dropdowneditor.h"
#include "grid/boxes/editors/memoeditor.h"
#include "grid/boxes/editors/pictureeditor.h"
#include "grid/boxes/editors/texteditor.h"
#include "grid/boxes/editors/textviewer.h"
#include "ui/looks/twips.h"

#include <QLineEdit>

#include <algorithm>

void BoxEditor::SetBoxLayout(const BoxLayout& layout) {
    // All kinds are as high as a text box, so that the columns of a form stay in line.
    const int oneLine = QLineEdit().sizeHint().height();
    Control().setFixedHeight(std::max(ToPixels(layout.controlHeight), oneLine));
}

std::unique_ptr<BoxEditor> MakeBoxEditor(MyBox::Type type, const BoxField& field, BoxForm* form) {
    if (!form && (type == MyBox::Text || type == MyBox::Memo))
        return std::make_unique<TextViewer>(field);
    switch (type) {
        case MyBox::Memo:
            return std::make_unique<MemoEditor>(field, form);
        case MyBox::DropDown:
            return std::make_unique<DropDownEditor>(field, form);
        case MyBox::CheckedList:
            return std::make_unique<CheckedListEditor>(field, form);
        case MyBox::CheckBox:
            return std::make_unique<CheckBoxEditor>(field, form);
        case MyBox::Date:
            return std::make_unique<DateEditor>(field, form);
        case MyBox::Picture:
            return std::make_unique<PictureEditor>(field, form);
        case MyBox::Text:
            break;
    }
    return std::make_unique<TextEditor>(field, form);
}
