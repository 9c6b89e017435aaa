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
#include "util/values/format.h"
#include "util/values/value.h"

#include <QKeyEvent>
#include <QLineEdit>

#include <algorithm>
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
    txtTextBox->installEventFilter(this);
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
    QString text = m_field.writable ? TextToEdit(value, m_field.Typed())
                                    : Values::Format(value, m_field.format);
    if (m_field.password && !text.isEmpty())
        text = maskedValue;
    txtTextBox->setText(text);
    txtTextBox->setCursorPosition(0);
    m_proposed.clear();
}

QVariant TextEditor::Value() const {
    return txtTextBox->text();
}

void TextEditor::SetEditable(bool editable) {
    txtTextBox->setReadOnly(!editable || !TakesTyping());
    if (cmdChoose)
        cmdChoose->SetEditable(editable);
}

void TextEditor::Complete(const QString& typed) {
    m_proposed.clear();
    if (m_isDeleting || txtTextBox->cursorPosition() < typed.size())
        return;
    // A proposal must not slow down the typing.
    const QString whole = ChoicesBeginning(m_field.lookup, typed, 1000).value(0);
    if (whole.size() > typed.size())
        Propose(typed, whole.sliced(typed.size()));
}

void TextEditor::Propose(const QString& typed, const QString& rest) {
    txtTextBox->setText(typed + rest);
    txtTextBox->setSelection(int(typed.size() + rest.size()), -int(rest.size()));
    m_typed = typed;
    m_proposed = txtTextBox->text();
}

/// Whoever deletes the proposed ending keeps what he typed as a new value.
BoxEditor::Listed TextEditor::TakeFromList() {
    if (m_field.IsJoined() || m_field.lookup.table.isEmpty() || !IsTextFieldType(m_field.type))
        return Listed::Taken;
    const QString text = txtTextBox->text();
    const bool isProposed = text == m_proposed;
    const QString own = isProposed ? m_typed : text;
    const QStringList begun = ChoicesBeginning(m_field.lookup, own);
    QStringList fitting = begun;
    fitting.removeIf([&](const QString& each) { return each.size() != own.size(); });
    if (fitting.isEmpty() && isProposed)
        fitting = begun;
    if (fitting.isEmpty())
        return Listed::Taken;
    const bool isOne = std::ranges::all_of(fitting, [&](const QString& each) {
        return each.compare(fitting.first(), Qt::CaseInsensitive) == 0;
    });
    if (!isOne) {
        Propose(own, text.sliced(own.size()));
        return Listed::Several;
    }
    if (!fitting.contains(text))
        txtTextBox->setText(fitting.first());
    return Listed::Taken;
}

bool TextEditor::TakesTyping() const {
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
    // Whoever clicks into the proposed text takes it.
    if (event->type() == QEvent::MouseButtonPress && txtTextBox->hasFocus())
        m_proposed.clear();
    if (event->type() != QEvent::KeyPress || txtTextBox->isReadOnly())
        return false;
    const int key = static_cast<QKeyEvent*>(event)->key();
    m_isDeleting = key == Qt::Key_Delete || key == Qt::Key_Backspace;
    // Whoever moves on to the end of the proposed text takes it.
    if (key == Qt::Key_End || key == Qt::Key_Right)
        m_proposed.clear();
    // The stars of a stored password are not the password, so the first key replaces them all.
    if (m_field.password && txtTextBox->text() == maskedValue && !txtTextBox->isModified())
        txtTextBox->selectAll();
    return RefusesKey(m_field.Typed(), static_cast<QKeyEvent&>(*event));
}
