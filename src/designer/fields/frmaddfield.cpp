/*
 * Runs the dialog that adds a field or changes one. `FormOpen` loads or proposes a design, which
 * stays unchanged in `m_loaded` while the dialog is open. The inputs are not written back to it:
 * `WithInputs` lays them over a copy whenever a current design is needed, for names, formats,
 * reviews and saving. The radio buttons decide which of the two panes contributes. `Save` reviews
 * the design, hands it to the `FieldPlace` and closes the dialog, or moves the focus to the input
 * that needs correcting.
 */
#include "designer/fields/frmaddfield.h"

#include "db/schema/columns.h"
#include "db/schema/design/structurechange.h"
#include "db/tables/fields.h"
#include "designer/fields/calculatedpane.h"
#include "designer/fields/proposednames.h"
#include "designer/fields/storedpane.h"
#include "grid/table/mygrid.h"
#include "ui/controls/combobox.h"
#include "ui/controls/lists.h"
#include "ui/controls/value.h"
#include "ui/forms/dialogparts.h"
#include "ui/forms/requiredfields.h"
#include "ui/windows/formposition.h"
#include "ui/windows/loadedwindows.h"

#include <QCheckBox>
#include <QIntValidator>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>

using namespace Qt::StringLiterals;
using Input = DesignFinding::Input;
using Kind = FieldDesign::Kind;

namespace {

/// A stored text that is too long for the box is not cut.
void ShowText(QLineEdit* box, const QString& text, int longest) {
    // The limit is set before the text, since `QLineEdit` cuts a text to its limit. A name of 70
    // characters raises the limit from 63 to 70.
    box->setMaxLength(std::max(longest, int(text.size())));
    box->setText(text);
    box->setCursorPosition(0);
}

/// Returns the properties that outlive a change of type. A field must not lose the rules that guard
/// its data unnoticed.
FieldProperties KeptFor(const FieldTypeOffer& type, const FieldDesign& field) {
    // Format, link, wrapping and the rest fall back to their defaults. Types whose values aren't
    // typed in keep nothing, as these rules can't apply to them.
    FieldProperties kept;
    if (!type.isTyped)
        return kept;
    kept.confidential = field.properties.confidential;
    kept.required = field.properties.required;
    if (!field.IsNew())
        kept.unique = field.properties.unique;
    return kept;
}

}  // namespace

void frmAddField::FormOpen(const GridWindowCall& call, const QString& field) {
    // An earlier dialog is closed first, so its unsaved inputs are dropped.
    CloseFormByName(u"frmAddField"_s);
    Messages::Installed().ShowStatus(u"Загрузка..."_s);
    try {
        // If loading throws, no dialog is opened and the error is shown. The status text is set
        // back after the `catch`, so this happens in both cases.
        const FieldPlace place(call);
        auto* dialog = new frmAddField(
            &call.owner, place,
            field.isEmpty() ? ProposeField(place.Table()) : LoadField(place.Table(), field));
        LoadFormPosition(*dialog, {.defaultWidth = 14400, .defaultHeight = 9600});
        dialog->Open();
        // A proposed name is selected, so typing replaces it. For an existing field the focus goes
        // to the Cancel button, where typing changes nothing.
        if (field.isEmpty())
            SetFocusSafe(dialog->txtField, {.selectAll = true});
        else
            SetFocusSafe(dialog->findChild<QWidget*>(u"cmdCancel"_s));
    } catch (const DbError& error) {
        Messages::Installed().ShowErrorMessage(u"frmAddField.FormOpen"_s, error);
    }
    Messages::Installed().ShowStatus(u"Готово"_s);
}

void frmAddField::Unloading() {
    SaveFormPosition(*this);
}

// Showing the field.

void frmAddField::LoadFieldProperties() {
    const FieldDesign& field = m_loaded;
    setWindowTitle(field.IsNew()
                       ? u"Добавление нового поля (в таблицу %1)"_s.arg(field.table)
                       : u"Свойства поля %1 (в таблице %2)"_s.arg(field.name, field.table));
    ShowText(txtField, field.name, 63);
    ShowText(txtFieldCaption, field.properties.caption, 255);
    ShowText(txtDescription, field.properties.description, 255);
    // Without a column the text stays empty. `Save` compares the box with this text to see whether
    // the user moved the field.
    if (const std::optional<int> position = m_place.PositionOf(field))
        m_loadedPosition = QString::number(*position);
    ShowText(txtOrder, m_loadedPosition, 3);
    ShowLooks(field.properties);

    // The kind must be chosen before `OfferFormats` below, which reads it from the radio buttons.
    // An existing field can't change its kind, so the other button is disabled.
    const bool isStored = field.kind == Kind::Stored;
    (isStored ? optTypeStored : optTypeCalc)->setChecked(true);
    if (!field.IsNew()) {
        (isStored ? optTypeCalc : optTypeStored)->setEnabled(false);
        // Nobody should rename a field by accident, on the way to another input.
        txtField->setFocusPolicy(Qt::ClickFocus);
        // The field `ID` can't be renamed.
        txtField->setEnabled(field.name != u"ID");
        SetBold(txtField);
        MarkAsStructural(txtField, txtField->isEnabled());
        txtField->installEventFilter(this);
    }
    OfferFormats();
    RefreshControlsByType();
}

void frmAddField::ShowLooks(const FieldProperties& properties) {
    cboFormat->SetText(properties.format);
    // The list index is the number of the `LinkKind`, here and in `WithInputs`, so the items must
    // stay in the order of the enumeration.
    cboLinkButton->SetListIndex(int(properties.linkButton));
    chkWrapText->setChecked(properties.wrapText);
}

bool frmAddField::eventFilter(QObject* watched, QEvent* event) {
    // The mark goes away while the name is being edited and returns when the focus leaves. The
    // event is passed on, so the box still handles it.
    if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut)
        MarkAsStructural(txtField, event->type() == QEvent::FocusOut);
    return AppWindow::eventFilter(watched, event);
}

// Takes a copy, so whatever has no input here or in the chosen pane, such as the old name, stays
// as it was passed in. `Save` relies on this to lay the inputs over a freshly loaded field.
FieldDesign frmAddField::WithInputs(FieldDesign field) const {
    field.name = txtField->text().trimmed();
    field.properties.caption = txtFieldCaption->text();
    field.properties.description = txtDescription->text();
    field.properties.format = cboFormat->Text();
    field.properties.wrapText = chkWrapText->isChecked();
    // With nothing chosen the index is -1, which is no kind of link; the field then keeps the one
    // it has.
    if (cboLinkButton->ListIndex() >= 0)
        field.properties.linkButton = LinkKind(cboLinkButton->ListIndex());
    if (optTypeStored->isChecked())
        m_stored->StoreIn(field);
    else
        m_calculated->StoreIn(field);
    return field;
}

// Following the inputs.

void frmAddField::ConnectInputs() {
    // The controls are refreshed as well, because a name containing `Url` counts as a link.
    connect(txtField, &QLineEdit::editingFinished, this, [this] {
        SetDefaultFieldName();
        RefreshControlsByType();
    });
    txtOrder->setValidator(new QIntValidator(0, 999'999'999, txtOrder));
    connect(cboLinkButton, &ComboBox::Clicked, this, &frmAddField::RefreshControlsByType);
    // `toggled` is sent for switching on and for switching off, so this one button is enough to
    // notice both directions.
    connect(optTypeCalc, &QRadioButton::toggled, this, &frmAddField::ChangeKind);
    connect(m_stored, &StoredPane::TypeChosen, this, &frmAddField::ChangeType);
    connect(m_stored, &StoredPane::ValueListSwitched, this, &frmAddField::RefreshControlsByType);
    connect(m_stored, &StoredPane::UniqueIndexChosen, this,
            [this] { m_stored->ChooseUniqueFields(WithInputs(m_loaded)); });
    connect(m_calculated, &CalculatedPane::SourceFieldChosen, this, &frmAddField::ChangeSource);
}

void frmAddField::RefreshControlsByType() {
    const bool isStored = optTypeStored->isChecked();
    // For `ID` an empty offer stands in, whose switches are off, so no format can be set while the
    // field is a stored one.
    const FieldTypeOffer type = m_loaded.oldName == u"ID" ? FieldTypeOffer() : m_stored->Type();
    const bool isLink = cboLinkButton->ListIndex() > 0;
    m_stored->setEnabled(isStored);
    // The comparison respects case: `SiteUrl` counts as a link, `siteurl` doesn't.
    m_stored->RefreshControls(isLink || txtField->text().contains(u"Url"));
    m_calculated->setEnabled(!isStored);
    SetEnabled({lblFormat, lblFormatTip, cboFormat}, !isStored || type.takesFormat);
    // A chosen link keeps the box enabled even if the type or a value list would rule it out, so
    // that it can still be removed.
    SetEnabled({lblLinkButton, cboLinkButton},
               !isStored || isLink || (type.isTyped && !m_stored->HasValueList()));
    chkWrapText->setEnabled(!isStored || type.isTyped);
    SetEnabled({lblOrder, txtOrder}, !isStored || type.type != FieldDesign::pictureType);
}

void frmAddField::OfferFormats() {
    const FieldDesign field = WithInputs(m_loaded);
    QString type = field.type;
    // A new joined field gets the formats of the field from which it comes, and a new formula
    // those of a number. An existing field is offered the formats of its own type.
    if (field.IsNew() && field.kind == Kind::Joined)
        type = GetUserFieldType(field.source.otherTable, field.source.otherTableField);
    else if (field.IsNew() && field.kind == Kind::Calculated)
        type = u"Числовой"_s;
    FillFormatList(*cboFormat, type);
}

void frmAddField::SetDefaultFieldName() {
    if (!m_loaded.IsNew())
        return;
    // Both texts are worked out from one copy, so the caption isn't affected by the name being set
    // just before it.
    const FieldDesign field = WithInputs(m_loaded);
    txtField->setText(NameForKind(field));
    txtFieldCaption->setText(CaptionForType(field));
}

/// The properties of one type don't suit another, except between the two text types. Coming back to
/// the type that an existing field has brings its properties back.
void frmAddField::ChangeType() {
    const FieldTypeOffer type = m_stored->Type();
    // For a new field this is always false, so each choice of a type resets the properties.
    const bool suits =
        !m_loaded.IsNew() &&
        (type.type == m_loaded.type || (type.isText && FieldTypeOffer::For(m_loaded.type).isText));
    // Take an existing number field. Choosing text doesn't suit, so its properties are reset and
    // `m_isReset` is set. Choosing the number type again suits, and the flag makes the loaded
    // properties return. Going from one text type to the other without a reset changes nothing, so
    // the user's inputs survive.
    if (!suits || m_isReset) {
        const FieldProperties properties =
            suits ? m_loaded.properties : KeptFor(type, WithInputs(m_loaded));
        m_stored->Show(properties);
        ShowLooks(properties);
    }
    m_isReset = !suits;
    // This must follow `ShowLooks`, which would otherwise overwrite the tick.
    if (type.type == u"Большой текст" && type.type != m_loaded.type)
        chkWrapText->setChecked(true);
    OfferFormats();
    RefreshControlsByType();
    SetDefaultFieldName();
}

void frmAddField::ChangeKind() {
    OfferFormats();
    RefreshControlsByType();
    SetDefaultFieldName();
    if (optTypeCalc->isChecked())
        SetFocusSafe(m_calculated->focusProxy());
}

void frmAddField::ChangeSource() {
    OfferFormats();
    const FieldDesign field = WithInputs(m_loaded);
    // The name follows the source only while it is a proposed one or the one set here last time. A
    // name typed by the user stays.
    if (!IsProposedCalcName(field.name) && field.name != m_nameFromSource)
        return;
    m_nameFromSource = NameForSource(field);
    txtField->setText(m_nameFromSource);
}

// Saving.

void frmAddField::Save() {
    // From here on the dialog closes only after a successful save. A `DbError` from any step in
    // the `try` block is reported, and the inputs stay for another attempt.
    if (!CheckRequiredControls(*this))
        return;
    try {
        RequireRightToChangeStructure();
        if (m_loaded.IsNew())
            RequireOwnStructure();
        // The field may have changed while the dialog was open.
        FieldDesign field =
            WithInputs(m_loaded.IsNew() ? m_loaded : LoadField(m_loaded.table, m_loaded.oldName));
        // A finding that stops the save leads to its input; nothing has been written yet.
        if (const std::optional<DesignFinding> stop = PresentFindings(ReviewField(field)))
            return GoTo(stop->input);
        // An empty answer leaves the other table as it was entered.
        if (const QString table = FindTableOfSource(field); !table.isEmpty())
            field.source.otherTable = table;
        // An unchanged position is passed as nothing, which leaves the column where it is.
        // Changing 4 to 2 passes 2, and `FieldPlace` makes it order 1.
        const bool isMoved = txtOrder->text() != m_loadedPosition;
        const SavedField saved =
            m_place.Save(field, isMoved ? std::optional(txtOrder->text().toInt()) : std::nullopt);
        // The messages appear after the dialog is closed. They come from the local `saved`, so the
        // loop doesn't need the dialog's members.
        Unload();
        for (const auto& [text, title] : saved.messages)
            Messages::Installed().ShowMessage(text, Messages::Icon::Information, title);
    } catch (const DbError& error) {
        GoTo(ReportDesignError(u"frmAddField.cmdOK_Click"_s, error).input);
    }
}

void frmAddField::GoTo(Input input) {
    // These are object names, and `findChild` searches the two panes as well. Renaming a control
    // there without changing it here would lose the focus. An input that isn't in the map only
    // brings the window to the front.
    static const QMap<Input, QString> controls = {
        {Input::Name, u"txtField"_s},
        {Input::Caption, u"txtFieldCaption"_s},
        {Input::Type, u"cboType"_s},
        {Input::Format, u"cboFormat"_s},
        {Input::Unique, u"cboUnique"_s},
        {Input::Formula, u"txtFormula"_s},
        {Input::OtherTable, u"cboOtherTable"_s},
        {Input::OtherTableField, u"cboOtherTableField"_s},
        {Input::ForeignKey, u"cboForeignKey"_s},
        {Input::OtherTableKey, u"cboOtherTableKey"_s},
    };
    activateWindow();
    if (controls.contains(input))
        SetFocusSafe(findChild<QWidget*>(controls[input]));
}

GridWindow AddFieldWindow() {
    // An empty field name makes `FormOpen` propose a new field.
    return {u"FieldAdd"_s, [](const GridWindowCall& call) { frmAddField::FormOpen(call, {}); }};
}

GridWindow FieldPropertiesWindow() {
    return {u"FieldProp"_s, [](const GridWindowCall& call) {
                // Without a field nothing opens, since an empty name would start a new field
                // instead.
                if (!call.field.isEmpty())
                    frmAddField::FormOpen(call, call.field);
            }};
}
