/*
 * Gives an editor a small button that opens the field's link or a table to pick from, or gives
 * none when the field has no use for it. The constructor settles which of the two a click does and
 * puts an event filter on the editor, so that keys pressed in the text reach the button. Both
 * actions first move the focus to the editor and then pass that editor on as the place for the
 * result.
 */
#include "grid/boxes/editors/choosebutton.h"

#include "data/dberror.h"
#include "db/recordview.h"
#include "db/users/rights.h"
#include "grid/boxes/boxfield.h"
#include "grid/boxes/boxform.h"
#include "grid/tablewindow.h"
#include "sql/fieldtypes.h"
#include "ui/controls/value.h"
#include "util/messages.h"
#include "util/values/value.h"

#include <QKeyEvent>
#include <QLineEdit>

using namespace Qt::StringLiterals;

namespace {

bool HasPickList(const BoxField& field) {
    return !field.lookup.table.isEmpty() && field.writable;
}

bool HasLink(const BoxField& field) {
    return field.link != LinkKind::None && !field.IsJoined();
}

}  // namespace

ChooseButton* ChooseButton::For(const BoxField& field, BoxForm* form, QWidget& editor) {
    const bool isUseful = HasPickList(field) || HasLink(field) || field.name == u"ColorExample";
    return isUseful ? new ChooseButton(field, *form, editor) : nullptr;
}

ChooseButton::ChooseButton(const BoxField& field, BoxForm& form, QWidget& editor)
    : m_field(field), m_form(form), m_editor(editor) {
    setObjectName(u"cmdChoose"_s);
    setText(u"..."_s);
    setToolTip(HasLink(field) ? LinkLook::Of(field.link).tip.toString() : u"Выбрать"_s);
    setAccessibleName(toolTip() + u": "_s + field.caption);
    setFocusPolicy(Qt::NoFocus);
    if (HasLink(field))
        setIcon(LinkIcon(field.link));
    editor.installEventFilter(this);
    // A link wins over a pick list when the field has both. A field that got its button by name
    // alone, without a pick list, also goes to OpenLink().
    const bool picks = HasPickList(field) && !HasLink(field);
    connect(this, &QToolButton::clicked, this,
            picks ? &ChooseButton::OpenPickList : &ChooseButton::OpenLink);
}

// A link stays clickable in a box that can't be edited, because it can still be followed. Writing
// is held back separately, by mayWrite in OpenLink(), which reads m_editable when it is asked.
void ChooseButton::SetEditable(bool editable) {
    m_editable = editable;
    setEnabled(editable || HasLink(m_field));
}

void ChooseButton::OpenLink() {
    SetFocusSafe(&m_editor);
    const auto mayWrite = [this] {
        if (!m_editable)
            Messages::Installed().ShowNotice(ChangeRefusal().Text(), 2);
        return m_editable;
    };
    OpenFieldLink({.field = m_field.name,
                   .value = Values::ToText(GetControlText(&m_editor)),
                   .kind = m_field.link,
                   .mayWrite = mayWrite,
                   .write = [this](const QString& text) { SetControlValue(&m_editor, text); }});
}

void ChooseButton::OpenPickList() {
    SetFocusSafe(&m_editor);
    // The selection shows the user what his choice will replace.
    if (auto* line = qobject_cast<QLineEdit*>(&m_editor); line && line->cursorPosition() == 0)
        line->selectAll();
    // Several values fit only in a text of the record itself. A number or a joined field passes an
    // empty delimiter.
    const bool takesSeveral = IsTextFieldType(m_field.type) && !m_field.IsJoined();
    const auto present = m_form.View().FindField(m_field.join.foreignKey);
    ChooseFromTable({.dbTable = m_field.lookup.table,
                     .modal = true,
                     .returnField = m_field.lookup.field,
                     .returnFieldType = m_field.type,
                     .multiselectDelimiter = takesSeveral ? m_delimiter : QString(),
                     .controlForChosen = &m_editor,
                     .callingForm = &m_form,
                     .foreignKey = m_field.join.foreignKey,
                     .otherTableKey = m_field.join.key,
                     .presentKey = present ? Values::ToText(present->value) : QString()});
}

bool ChooseButton::eventFilter(QObject*, QEvent* event) {
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    if (key == Qt::Key_F4) {
        click();
        return true;
    }
    const bool isDelete = key == Qt::Key_Delete && m_field.IsJoined();
    // For an editor that is not a QLineEdit this is null, so Delete in a joined field unlinks at
    // once, without the test for typing.
    const auto* line = qobject_cast<const QLineEdit*>(&m_editor);
    // In a name that is being typed, the key deletes a letter.
    if (!isDelete || !m_editable || (line && line->isModified()))
        return false;
    // The shown name and the foreign key are separate, so both are emptied. Returning true then
    // keeps the key from the editor.
    SetControlValue(&m_editor, QString());
    LinkToRecord(m_form, m_field.join.foreignKey, {});
    return true;
}
