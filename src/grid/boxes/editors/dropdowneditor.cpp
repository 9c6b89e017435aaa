/*
 * Edits a text in a combo box whose list is read only on first need, such as a key that opens it,
 * a click or TakeFromList(). Keys pass through eventFilter() before the box handles them, so the
 * list is filled by the time Complete() looks for an ending to propose. When the text is to be
 * settled, TakeFromList() compares what the user typed himself with the list. m_isRead tells
 * whether the list is current, and a list that comes from a query is marked stale whenever a value
 * is shown or the focus changes.
 */
#include "grid/boxes/editors/dropdowneditor.h"

#include "grid/boxes/boxchoices.h"
#include "grid/boxes/boxform.h"
#include "ui/controls/combobox.h"
#include "ui/controls/find.h"
#include "util/text/listedtexts.h"
#include "util/values/value.h"

#include <QKeyEvent>
#include <QLineEdit>

using namespace Qt::StringLiterals;

DropDownEditor::DropDownEditor(const BoxField& field, BoxForm* form)
    : BoxEditor(field, form),
      cboDropDown(Named<ComboBox>("cboDropDown", ComboBox::Editable)),
      m_line(*cboDropDown->lineEdit()) {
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
    // While the list is unread or lacks the value, findText() gives -1 and nothing is selected.
    // The text is therefore set separately, so that the value shows all the same.
    cboDropDown->SetListIndex(cboDropDown->findText(text));
    cboDropDown->SetText(text);
    m_ending.Clear();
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
    const bool onlyListed = m_field.lookup.onlyListed;
    const ListedAnswer answer = AnswerFor(m_ending.OwnText(), Choices(), {.beginning = onlyListed});
    // A text that the list lacks is refused only when the field takes listed values alone.
    // Otherwise it stays as a new value.
    if (answer.kind == ListedAnswer::None)
        return onlyListed ? Listed::Missing : Listed::Taken;
    if (answer.kind == ListedAnswer::Several) {
        m_ending.Show();
        return Listed::Several;
    }
    m_ending.Clear();
    if (answer.text != cboDropDown->Text())
        cboDropDown->SetText(answer.text);
    return Listed::Taken;
}

QStringList DropDownEditor::Choices() const {
    QStringList texts;
    for (int i = 0; i < cboDropDown->count(); ++i)
        texts += cboDropDown->itemText(i);
    return texts;
}

void DropDownEditor::ReadList() {
    // The flag is set before the list is read, so a second call returns at once until Show() or
    // FocusChanged() resets it.
    if (std::exchange(m_isRead, true))
        return;
    // Refilling empties the box and puts the same text back. With this editor's signals blocked,
    // that does not pass for a change by the user.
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
    if (m_ending.Follow(typed))
        m_ending.Propose(typed, TextsFor(typed, Choices(), {.beginning = true}).value(0));
}

bool DropDownEditor::eventFilter(QObject*, QEvent* event) {
    const QEvent::Type type = event->type();
    const int key = type == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    const bool stepsThroughList = key == Qt::Key_Up || key == Qt::Key_Down || key == Qt::Key_F4 ||
                                  key == Qt::Key_PageUp || key == Qt::Key_PageDown;
    const bool usesList =
        stepsThroughList || type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick;
    // In a read-only box the keys and clicks that could choose another value are swallowed. Other
    // keys go through, so the text can still be selected and copied.
    if (cboDropDown->lineEdit()->isReadOnly())
        return usesList;
    // Tab only leaves the box, so it does not cause the list to be read.
    const bool typesFromList = key != 0 && key != Qt::Key_Tab && m_field.lookup.onlyListed;
    if (usesList || typesFromList)
        ReadList();
    if (typesFromList)
        m_ending.Press(static_cast<QKeyEvent&>(*event));
    return false;
}
