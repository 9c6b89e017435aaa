#include "grid/boxes/editors/checkedlisteditor.h"

#include "grid/boxes/boxchoices.h"
#include "grid/boxes/boxform.h"
#include "ui/controls/find.h"
#include "ui/controls/listbox.h"
#include "ui/looks/twips.h"
#include "util/values/value.h"

#include <QEvent>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Returns the choices with the ticks that the text gives them, then the text's other values.
QList<ListEntry> EntriesFor(const QStringList& choices, const QString& text) {
    const QString separator = u", "_s;
    const QString whole = separator + text + separator;
    QString rest = whole;
    QList<ListEntry> entries;
    for (const QString& choice : choices) {
        // A choice may hold the separator itself, so the text can't simply be split.
        const QString item = separator + choice + separator;
        entries += {.text = choice, .ticked = whole.contains(item)};
        rest.replace(item, separator);
    }
    for (const QString& other : rest.split(separator, Qt::SkipEmptyParts))
        entries += {.text = other, .ticked = true};
    return entries;
}

}  // namespace

CheckedListEditor::CheckedListEditor(const BoxField& field, BoxForm* form)
    : BoxEditor(field, form), lstListBox(Named<ListBox>("lstListBox")) {
    lstListBox->setUniformItemSizes(true);
    lstListBox->installEventFilter(this);
    connect(lstListBox, &ListBox::ItemCheck, this, [this] {
        m_text = lstListBox->Text();
        Q_EMIT Changed();
    });
}

QWidget& CheckedListEditor::Control() const {
    return *lstListBox;
}

void CheckedListEditor::Show(const QVariant& value) {
    const QString before = std::exchange(m_text, Values::ToText(value));
    FillList();
    if (m_text != before)
        Q_EMIT Changed();
}

QVariant CheckedListEditor::Value() const {
    return m_text;
}

void CheckedListEditor::SetEditable(bool editable) {
    if (std::exchange(m_editable, editable) != editable)
        FillList();
}

void CheckedListEditor::SetBoxLayout(const BoxLayout& layout) {
    const int twoLines = 2 * lstListBox->fontMetrics().lineSpacing();
    lstListBox->setFixedHeight(std::max(ToPixels(layout.checkedListControlHeight), twoLines));
}

void CheckedListEditor::RefreshList() {
    if (m_field.lookup.query.isEmpty())
        return;
    if (lstListBox->isVisible())
        ReadList();
    else
        m_choices.reset();
}

void CheckedListEditor::ReadList() {
    const QStringList choices = ReadChoices(m_field.lookup, m_form->View());
    if (std::exchange(m_choices, choices) != choices)
        FillList();
}

void CheckedListEditor::FillList() {
    const QSignalBlocker noTickChanges(lstListBox);
    lstListBox->SetEntries(EntriesFor(m_choices.value_or(QStringList()), m_text));
    for (int row = 0; !m_editable && row < lstListBox->count(); ++row)
        lstListBox->item(row)->setFlags(Qt::ItemIsEnabled);
}

bool CheckedListEditor::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::Show && !m_choices)
        ReadList();
    return false;
}
