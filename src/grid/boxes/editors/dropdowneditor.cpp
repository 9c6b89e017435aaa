#include "grid/boxes/editors/dropdowneditor.h"

#include "grid/boxes/boxchoices.h"
#include "grid/boxes/boxform.h"
#include "ui/controls/combobox.h"
#include "ui/controls/find.h"
#include "util/values/value.h"

#include <QKeyEvent>
#include <QLineEdit>

using namespace Qt::StringLiterals;

DropDownEditor::DropDownEditor(const BoxField& field, BoxForm* form)
    : BoxEditor(field, form), cboDropDown(Named<ComboBox>("cboDropDown", ComboBox::Editable)) {
    cboDropDown->setMaxVisibleItems(15);
    cboDropDown->installEventFilter(this);
    if (field.lookup.onlyListed)
        connect(cboDropDown->lineEdit(), &QLineEdit::textEdited, this, &DropDownEditor::Complete);
    connect(cboDropDown, &ComboBox::Changed, this, &BoxEditor::Changed);
    connect(cboDropDown, &ComboBox::Clicked, this, &BoxEditor::Changed);
}

QWidget& DropDownEditor::Control() const {
    return *cboDropDown;
}

void DropDownEditor::Show(const QVariant& value) {
    const QString text = Values::ToText(value);
    cboDropDown->SetListIndex(cboDropDown->findText(text));
    cboDropDown->SetText(text);
    m_isRead &= m_field.lookup.query.isEmpty();
}

QVariant DropDownEditor::Value() const {
    return cboDropDown->Text();
}

void DropDownEditor::SetEditable(bool editable) {
    cboDropDown->lineEdit()->setReadOnly(!editable);
}

/// The list of a query may depend on other boxes, which change while this one is left.
void DropDownEditor::FocusChanged(bool) {
    m_isRead &= m_field.lookup.query.isEmpty();
}

BoxEditor::Listed DropDownEditor::TakeFromList() {
    ReadList();
    const QString text = cboDropDown->Text();
    const int exact = cboDropDown->findText(text);
    const int found = exact >= 0 ? exact : cboDropDown->findText(text, Qt::MatchFixedString);
    if (found >= 0 && found != exact)
        cboDropDown->SetText(cboDropDown->itemText(found));
    return found >= 0 || !m_field.lookup.onlyListed ? Listed::Taken : Listed::Missing;
}

void DropDownEditor::ReadList() {
    if (std::exchange(m_isRead, true))
        return;
    const QSignalBlocker sameValue(this);
    const QString text = cboDropDown->Text();
    const bool wasSelected = cboDropDown->lineEdit()->hasSelectedText();
    const int caret = cboDropDown->lineEdit()->cursorPosition();
    cboDropDown->clear();
    cboDropDown->addItems(ReadChoices(m_field.lookup, m_form->View()));
    cboDropDown->SetListIndex(cboDropDown->findText(text));
    cboDropDown->SetText(text);
    if (wasSelected)
        cboDropDown->lineEdit()->selectAll();
    else
        cboDropDown->lineEdit()->setCursorPosition(caret);
}

void DropDownEditor::Complete(const QString& typed) {
    QLineEdit& line = *cboDropDown->lineEdit();
    const int found = cboDropDown->findText(typed, Qt::MatchStartsWith);
    if (typed.isEmpty() || m_isDeleting || found < 0 || line.cursorPosition() < typed.size())
        return;
    const QString rest = cboDropDown->itemText(found).sliced(typed.size());
    line.setText(typed + rest);
    line.setSelection(int(line.text().size()), -int(rest.size()));
}

bool DropDownEditor::eventFilter(QObject*, QEvent* event) {
    const QEvent::Type type = event->type();
    const int key = type == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    const bool stepsThroughList = key == Qt::Key_Up || key == Qt::Key_Down || key == Qt::Key_F4 ||
                                  key == Qt::Key_PageUp || key == Qt::Key_PageDown;
    const bool usesList =
        stepsThroughList || type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick;
    if (cboDropDown->lineEdit()->isReadOnly())
        return usesList;
    const bool typesFromList = key != 0 && key != Qt::Key_Tab && m_field.lookup.onlyListed;
    if (usesList || typesFromList)
        ReadList();
    if (!typesFromList)
        return false;
    m_isDeleting = key == Qt::Key_Delete || key == Qt::Key_Backspace;
    return false;
}
