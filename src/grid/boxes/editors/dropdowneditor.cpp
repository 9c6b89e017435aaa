#include "grid/boxes/editors/dropdowneditor.h"

#include "grid/boxes/boxchoices.h"
#include "grid/boxes/boxform.h"
#include "ui/controls/combobox.h"
#include "ui/controls/find.h"
#include "ui/looks/tags.h"
#include "ui/typing/typingaids.h"
#include "util/values/value.h"

#include <QKeyEvent>
#include <QLineEdit>

using namespace Qt::StringLiterals;

DropDownEditor::DropDownEditor(const BoxField& field, BoxForm* form)
    : BoxEditor(field, form), cboDropDown(Named<ComboBox>("cboDropDown", ComboBox::Editable)) {
    cboDropDown->setMaxVisibleItems(15);
    cboDropDown->installEventFilter(this);
    if (field.lookup.onlyListed)
        connect(cboDropDown->lineEdit(), &QLineEdit::textEdited, this, &DropDownEditor::KeepToList);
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

bool DropDownEditor::IsValueOffered() {
    if (!m_field.lookup.onlyListed)
        return true;
    ReadList();
    return cboDropDown->findText(cboDropDown->Text()) >= 0;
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

void DropDownEditor::KeepToList() {
    QLineEdit& line = *cboDropDown->lineEdit();
    const QString text = line.text();
    const int found = text.isEmpty() ? -1 : cboDropDown->findText(text, Qt::MatchStartsWith);
    if (found >= 0) {
        const int whole = cboDropDown->findText(text, Qt::MatchFixedString);
        cboDropDown->SetListIndex(whole >= 0 ? whole : found);
        line.setText(cboDropDown->itemText(cboDropDown->currentIndex()));
        line.setSelection(int(line.text().size()), int(text.size() - line.text().size()));
        return;
    }
    const QString option =
        cboDropDown->count() > 0 ? u"ВКЛЮЧЕНА ОПЦИЯ ПОЛЯ "_s + m_field.name : u"ВКЛЮЧЕНА ОПЦИЯ"_s;
    if (!DropDownTypingAid(line, text.isEmpty(),
                           option + u": Выбор только значений из списка. Ввод новых значений с "
                                    u"клавиатуры запрещен."_s))
        line.setSelection(int(line.text().size()), int(line.cursorPosition() - line.text().size()));
}

bool DropDownEditor::eventFilter(QObject*, QEvent* event) {
    const QEvent::Type type = event->type();
    const int key = type == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    const bool stepsThroughList = key == Qt::Key_Up || key == Qt::Key_Down || key == Qt::Key_F4 ||
                                  key == Qt::Key_PageUp || key == Qt::Key_PageDown;
    const bool usesList = stepsThroughList || type == QEvent::MouseButtonPress ||
                          type == QEvent::MouseButtonDblClick ||
                          (type == QEvent::Wheel && cboDropDown->hasFocus());
    if (cboDropDown->lineEdit()->isReadOnly())
        return usesList;
    const bool typesFromList = key != 0 && key != Qt::Key_Tab && m_field.lookup.onlyListed;
    if (usesList || typesFromList)
        ReadList();
    if (!typesFromList)
        return false;
    SetTagValue(cboDropDown->lineEdit(), u"PreviousValue"_s, cboDropDown->Text());
    // A part of a listed value is no value, so these keys remove all of it.
    if (key == Qt::Key_Delete || key == Qt::Key_Backspace)
        cboDropDown->lineEdit()->selectAll();
    return false;
}
