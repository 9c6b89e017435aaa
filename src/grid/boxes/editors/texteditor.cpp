/*
 * Edits one line of text or a number, and can complete it from the values of a lookup table. Keys
 * are checked in eventFilter(), typing then leads to Complete(), which proposes an ending, and
 * TakeFromList() settles the text against the list. In a joined field the typed text is instead
 * the name of another record, which LinkToTyped() links. The line's modified flag tells such
 * typing from a text that was put in by code.
 */
#include "grid/boxes/editors/texteditor.h"

#include "db/records/confidential.h"
#include "grid/boxes/boxchoices.h"
#include "grid/boxes/boxform.h"
#include "grid/boxes/editors/choosebutton.h"
#include "grid/boxes/typedname.h"
#include "sql/fieldtypes.h"
#include "ui/controls/find.h"
#include "ui/typing/typingaids.h"
#include "util/text/editmask.h"
#include "util/text/listedtexts.h"
#include "util/values/format.h"
#include "util/values/value.h"

#include <QKeyEvent>
#include <QLineEdit>

#include <limits>

using namespace Qt::StringLiterals;

TextEditor::TextEditor(const BoxField& field, BoxForm* form)
    : BoxEditor(field, form),
      txtTextBox(Named<QLineEdit>("txtTextBox")),
      cmdChoose(ChooseButton::For(field, form, *txtTextBox)) {
    if (field.password)
        txtTextBox->setEchoMode(QLineEdit::Password);
    if (IsNumericFieldType(field.type))
        txtTextBox->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    txtTextBox->setPlaceholderText(EditMaskExample(field.editMask));
    // Qt would cut a longer text without a word.
    txtTextBox->setMaxLength(std::numeric_limits<int>::max());
    // Qt asks the filter installed last first. The choose button put its own filter on the line
    // when it was created, so it sees F4 or Delete only after this editor has let the key pass.
    txtTextBox->installEventFilter(this);
    // This signal also comes when code sets a different text, so Show() raises Changed too. The
    // textEdited signal used for completion comes only from the user's typing.
    connect(txtTextBox, &QLineEdit::textChanged, this, &BoxEditor::Changed);
    const bool hasList = form && !field.IsJoined() && !field.lookup.table.isEmpty() &&
                         IsTextFieldType(field.type) && !field.password;
    if (hasList)
        connect(txtTextBox, &QLineEdit::textEdited, this, &TextEditor::Complete);
}

QWidget& TextEditor::Control() const {
    return *txtTextBox;
}

QList<QAbstractButton*> TextEditor::Buttons() const {
    return cmdChoose ? QList<QAbstractButton*>{cmdChoose} : QList<QAbstractButton*>();
}

void TextEditor::Show(const QVariant& value) {
    // What is typed is edited with all its digits; a format would round it.
    const QString text = m_field.writable ? TextToEdit(value, m_field.Typed())
                                          : Values::Format(value, m_field.format);
    // A password is typed anew, and an empty box leaves the old one as it is.
    if (m_field.password)
        txtTextBox->setPlaceholderText(text.isEmpty() ? QString() : maskedValue);
    txtTextBox->setText(m_field.password ? QString() : text);
    // A long text shows its beginning. The choose button also relies on this place: it selects the
    // whole text when the cursor is at 0.
    txtTextBox->setCursorPosition(0);
    m_ending.Clear();
}

QVariant TextEditor::Value() const {
    return txtTextBox->text();
}

void TextEditor::SetEditable(bool editable) {
    // A field that takes only listed values has a read-only line even when it is editable. The
    // button is still enabled, since it is the way to choose a value there.
    txtTextBox->setReadOnly(!editable || !TakesTyping());
    if (cmdChoose)
        cmdChoose->SetEditable(editable);
}

void TextEditor::Complete(const QString& typed) {
    // A proposal must not slow down the typing.
    if (m_ending.Follow(typed))
        m_ending.Propose(typed, ChoicesBeginning(m_field.lookup, typed, 1000).value(0));
}

/// Whoever deletes the proposed ending keeps what he typed as a new value.
BoxEditor::Listed TextEditor::TakeFromList() {
    if (m_field.IsJoined() || m_field.lookup.table.isEmpty() || !IsTextFieldType(m_field.type))
        return Listed::Taken;
    const QString own = m_ending.OwnText();
    // The typed part counts as a beginning only while a proposed ending is open. Once that ending
    // is gone, the text has to stand for itself.
    const ListedAnswer answer = AnswerFor(own, ChoicesBeginning(m_field.lookup, own.trimmed()),
                                          {.beginning = m_ending.IsOpen()});
    if (answer.kind == ListedAnswer::Several) {
        m_ending.Show();
        return Listed::Several;
    }
    m_ending.Clear();
    // A text that the list lacks stays as typed and still counts as taken. An equal text is not
    // set again, as that would move the cursor and reset the modified flag.
    if (answer.kind == ListedAnswer::One && answer.text != txtTextBox->text())
        txtTextBox->setText(answer.text);
    return Listed::Taken;
}

bool TextEditor::TakesTyping() const {
    // Typing is closed only for a field of the record itself that takes listed values alone and
    // has a table to choose them from. Without a table there would be no way to fill the box.
    return m_field.IsJoined() || !m_field.lookup.onlyListed || m_field.lookup.table.isEmpty();
}

bool TextEditor::HoldsTypedName() const {
    // Qt forgets the typing when a text is put in by code, as a choice from the pick list is.
    return m_field.IsJoined() && txtTextBox->isModified();
}

QString TextEditor::LinkToTyped() {
    if (!HoldsTypedName())
        return {};
    const QString problem = LinkToTypedName(m_field, *m_form, txtTextBox->text().trimmed());
    // An empty result means that the link was made or that there was nothing to link. After a
    // problem the flag stays set, so the next call tries the same name again.
    if (problem.isEmpty())
        txtTextBox->setModified(false);
    return problem;
}

void TextEditor::SetBoxLayout(const BoxLayout& layout) {
    BoxEditor::SetBoxLayout(layout);
    if (cmdChoose)
        cmdChoose->SetDelimiter(layout.multiselectDelimiter);
}

bool TextEditor::eventFilter(QObject*, QEvent* event) {
    if (event->type() != QEvent::KeyPress || txtTextBox->isReadOnly())
        return false;
    m_ending.Press(static_cast<QKeyEvent&>(*event));
    return RefusesKey(m_field.Typed(), static_cast<QKeyEvent&>(*event));
}
