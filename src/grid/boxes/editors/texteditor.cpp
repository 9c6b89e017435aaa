#include "grid/boxes/editors/texteditor.h"

#include "db/records/confidential.h"
#include "grid/boxes/editors/choosebutton.h"
#include "sql/fieldtypes.h"
#include "ui/controls/find.h"
#include "ui/looks/tags.h"
#include "ui/typing/typingaids.h"
#include "util/values/format.h"
#include "util/values/value.h"

#include <QKeyEvent>
#include <QLineEdit>

using namespace Qt::StringLiterals;

TextEditor::TextEditor(const BoxField& field, BoxForm* form)
    : BoxEditor(field, form),
      txtTextBox(Named<QLineEdit>("txtTextBox")),
      cmdChoose(ChooseButton::For(field, form, *txtTextBox)) {
    if (field.password) {
        txtTextBox->setEchoMode(QLineEdit::Password);
        txtTextBox->installEventFilter(this);
    }
    if (IsNumericFieldType(field.type)) {
        txtTextBox->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        connect(txtTextBox, &QLineEdit::textEdited, this, [this] {
            NumberTypingAid(*txtTextBox, {.allowNegative = true, .adoType = m_field.type});
        });
        // A refused character brings back the number that was shown, typed or not.
        connect(txtTextBox, &QLineEdit::textChanged, this,
                [this] { SetTagValue(txtTextBox, u"PreviousValue"_s, txtTextBox->text()); });
    }
    connect(txtTextBox, &QLineEdit::textChanged, this, &BoxEditor::Changed);
}

QWidget& TextEditor::Control() const {
    return *txtTextBox;
}

QList<QAbstractButton*> TextEditor::Buttons() const {
    return cmdChoose ? QList<QAbstractButton*>{cmdChoose} : QList<QAbstractButton*>();
}

void TextEditor::Show(const QVariant& value) {
    // What is typed is edited with all its digits; a format would round it.
    const bool isFormatted = !m_field.writable && !m_field.format.isEmpty();
    QString text = isFormatted ? Values::Format(value, m_field.format) : Values::ToText(value);
    if (m_field.password && !text.isEmpty())
        text = maskedValue;
    txtTextBox->setText(text);
    txtTextBox->setCursorPosition(0);
    SetTagValue(txtTextBox, u"PreviousValue"_s, text);
}

QVariant TextEditor::Value() const {
    return txtTextBox->text();
}

void TextEditor::SetEditable(bool editable) {
    const bool isOnlyPicked = m_field.lookup.onlyListed && !m_field.lookup.table.isEmpty();
    txtTextBox->setReadOnly(!editable || isOnlyPicked);
    if (cmdChoose)
        cmdChoose->SetEditable(editable);
}

void TextEditor::SetBoxLayout(const BoxLayout& layout) {
    BoxEditor::SetBoxLayout(layout);
    if (cmdChoose)
        cmdChoose->SetDelimiter(layout.multiselectDelimiter);
}

/// The stars of a stored password are not the password, so the first key replaces them all.
bool TextEditor::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::KeyPress && txtTextBox->text() == maskedValue &&
        !txtTextBox->isModified())
        txtTextBox->selectAll();
    return false;
}
