/*
 * Lets the user set the data type of a stored field together with its mask, default value,
 * uniqueness and flags, and leaves the list of values to a pane of its own. The type steers the
 * rest: choosing one renews the offers and emits TypeChosen, and RefreshControls enables what
 * suits it. Show and StoreIn carry the properties to the inputs and back. The fields of a unique
 * index have no input here: m_uniqueFields holds them from construction until StoreIn, and
 * ChooseUniqueFields changes them.
 */
#include "designer/fields/storedpane.h"

#include "db/choices.h"
#include "db/host.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "designer/fields/fieldtips.h"
#include "designer/fields/formulaprompt.h"
#include "designer/fields/valuelistpane.h"
#include "ui/controls/combobox.h"
#include "ui/controls/find.h"
#include "ui/forms/dialogparts.h"
#include "ui/looks/icons.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QLabel>

using namespace Qt::StringLiterals;
using Uniqueness = FieldProperties::Uniqueness;

namespace {

const FormulaPrompt defaultFormula = {
    .title = u"Значение по умолчанию по формуле"_s,
    .request = u"Введите выражение"_s,
    .examples = {u"[Price] * [Quantity]"_s, u"select [Price] from [qdfMain] where [ID] = 1"_s,
                 u"select SUM(Amount) from tblTable1 where ID = <ID>"_s,
                 u"select MAX(Field) + 1 from tblMain where Type = <Type>"_s}};

}  // namespace

// The key is recognised by its old name, so it stays the key while the user edits the name, and a
// new field called "ID" isn't taken for it.
StoredPane::StoredPane(const FieldDesign& field)
    : m_isKey(field.oldName == u"ID"), m_uniqueFields(field.uniqueFields) {
    auto* rows = new QVBoxLayout(this);
    rows->addLayout(MakeTypeRow());
    rows->addLayout(MakeDefaultRow());
    rows->addLayout(MakeFlagsRow());
    m_valueList = new ValueListPane(field.table);
    rows->addWidget(m_valueList, 1);
    defaultFormula.AttachTo(cboDefaultValue, field.table);

    const bool isStored = field.kind == FieldDesign::Kind::Stored;
    // The type goes in first because OfferForType reads it back from the box. Show comes last, so
    // the field's own mask and default value are set after the lists have been filled.
    cboType->SetText(field.type);
    // A new or calculated field has no stored column yet whose type would change, so its type
    // isn't marked.
    MarkAsStructural(cboType, isStored && !field.IsNew());
    OfferForType();
    Show(field.properties);

    // The offers are renewed before the signal goes out, so a listener finds them matching the new
    // type.
    connect(cboType, &ComboBox::Clicked, this, [this] {
        OfferForType();
        Q_EMIT TypeChosen();
    });
    // Choosing the same item again lets the user change the fields of the index.
    connect(cboUnique, &QComboBox::activated, this, [this](int item) {
        if (Uniqueness(item) == Uniqueness::Index)
            Q_EMIT UniqueIndexChosen();
    });
    connect(m_valueList, &ValueListPane::Switched, this, &StoredPane::ValueListSwitched);
}

QBoxLayout* StoredPane::MakeTypeRow() {
    cboType = Named<ComboBox>("cboType");
    Offer(cboType, UserFieldTypes());
    cboType->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    SetBold(cboType);
    QLabel* lblType = LabelFor(
        cboType, u"Тип данных"_s,
        u"Важно правильно задать тип хранимых данных в поле для корректной работы сортировки и фильтров"_s);
    imgType = Named<QLabel>("imgType");

    cboEditMask = Named<ComboBox>("cboEditMask", ComboBox::Editable);
    lblEditMask = LabelFor(
        cboEditMask, u"Маска ввода"_s,
        u"Маска ввода новых значений - это ограничительная формула, в соответствии с которой будет разрешен ввод символов в поле, например \"(###) ###-##-##\" для ввода № телефона, где # - любая цифра"_s);
    lblEditMaskTip = LinkLabel("lblEditMaskTip", u"примеры"_s,
                               [this](QPoint place) { frmTip::Show(*this, EditMaskTip(place)); });

    auto* row = new QHBoxLayout;
    row->addLayout(Headed(lblType, cboType, imgType), 1);
    row->addLayout(Headed(lblEditMask, cboEditMask, lblEditMaskTip), 1);
    return row;
}

QBoxLayout* StoredPane::MakeDefaultRow() {
    cboDefaultValue = Named<ComboBox>("cboDefaultValue", ComboBox::Editable);
    lblDefaultValue = LabelFor(
        cboDefaultValue, u"Значение по умолчанию"_s,
        u"Значение по умолчанию (начальное значение) будет заполняться автоматически, если пользователь ничего не ввел при добавлении новой записи"_s);

    cboUnique = Named<ComboBox>("cboUnique");
    // An item's index is cast to Uniqueness and back in this class, so the order here must match
    // the enum. Moving an item would change what is saved.
    Offer(cboUnique, {{}, u"Уникальное поле"_s, u"Только сообщение"_s});
    lblUnique = LabelFor(
        cboUnique, u"Контроль уникальности"_s,
        u"Контроль уникальности (неповторяемости) вводимых в поле значений возможен в двух режимах: строгая уникальность (уникальное поле) и нестрогая (только сообщение о вводе повторяющегося значения без запрета ввода)"_s);
    SetTip(
        cboUnique,
        u"\"Уникальное поле\" - запрет ввода повторяющихся значений в поле (будет создан уникальный индекс), \"Только сообщение\" - при добавлении существующего значения будет только предупреждение о существовании этого значения"_s);

    auto* row = new QHBoxLayout;
    row->addLayout(Headed(lblDefaultValue, cboDefaultValue), 1);
    row->addLayout(Headed(lblUnique, cboUnique), 1);
    return row;
}

QBoxLayout* StoredPane::MakeFlagsRow() {
    chkRequired = MakeCheckBox(
        "chkRequired", u"Обязательное поле"_s,
        u"Обязательное для заполнения поле. Ввод значения обязателен, иначе возьмется значение по умолчанию. Наименования обязательных полей выделяются красным цветом в таблице и в форме для редактирования"_s);
    chkConfidential = MakeCheckBox(
        "chkConfidential", u"Конфиденциальное"_s,
        u"Значения конфиденциальных полей показываются только при начале редактирования, в режиме просмотра все значения заменяются звездочками"_s);
    // The rows above split their width evenly too, so the flags line up with the two columns.
    auto* row = new QHBoxLayout;
    row->addWidget(chkRequired, 1);
    row->addWidget(chkConfidential, 1);
    return row;
}

// Works from the text in cboType, which must be set before the call. The description goes on the
// box as well as the icon, because RefreshControls can hide the icon.
void StoredPane::OfferForType() {
    const FieldTypeOffer type = Type();
    Offer(cboEditMask, type.masks);
    Offer(cboDefaultValue, type.defaultValues);
    imgType->setPixmap(GetIcon(type.iconKey).pixmap(16));
    SetTip(imgType, type.description);
    SetTip(cboType, type.description);
}

void StoredPane::Show(const FieldProperties& properties) {
    cboEditMask->SetText(properties.editMask);
    cboDefaultValue->SetText(properties.defaultValue);
    // For the key, uniqueness and the required flag are shown as set whatever the properties say.
    // Setting the index here doesn't ask for index fields, since Qt emits activated only for a
    // choice by the user.
    cboUnique->SetListIndex(int(m_isKey ? Uniqueness::Index : properties.unique));
    chkRequired->setChecked(m_isKey || properties.required);
    chkConfidential->setChecked(properties.confidential);
    m_valueList->Show(properties);
}

// For the key only the type is written. The early return keeps the values that Show forces for it
// out of the properties.
void StoredPane::StoreIn(FieldDesign& field) const {
    field.type = cboType->Text();
    if (m_isKey)
        return;
    FieldProperties& properties = field.properties;
    properties.editMask = cboEditMask->Text();
    properties.defaultValue = cboDefaultValue->Text();
    properties.unique = Uniqueness(cboUnique->ListIndex());
    properties.required = chkRequired->isChecked();
    properties.confidential = chkConfidential->isChecked();
    field.uniqueFields = m_uniqueFields;
    // The value list decides for itself whether to write, and leaves its properties alone if its
    // inputs are unchanged.
    m_valueList->StoreIn(properties);
}

FieldTypeOffer StoredPane::Type() const {
    return FieldTypeOffer::For(cboType->Text());
}

bool StoredPane::HasValueList() const {
    return m_valueList->IsOn();
}

void StoredPane::RefreshControls(bool holdsLinks) {
    // The key gets an empty offer in place of its type's, so the masks and default values of that
    // type don't enable anything for it.
    const FieldTypeOffer type = m_isKey ? FieldTypeOffer() : Type();
    // Asks about the pane without its parent's state: the icon disappears when the pane itself is
    // disabled, but stays when the whole dialog is only for looking.
    imgType->setVisible(isEnabledTo(parentWidget()));
    SetEnabled({lblEditMask, lblEditMaskTip, cboEditMask}, type.takesMask);
    // A type without suggestions takes no default value at all, not even a typed one.
    SetEnabled({lblDefaultValue, cboDefaultValue}, !type.defaultValues.isEmpty());
    SetEnabled({lblUnique, cboUnique, chkRequired, chkConfidential}, type.isTyped);
    // A list that is there can always be switched off.
    m_valueList->setEnabled(HasValueList() || (type.isTyped && !holdsLinks));
}

// Items are added in the order of `fields`, so ticked and checked positions are indexes into that
// list. The result stays in m_uniqueFields until StoreIn, and a cancelled or empty choice leaves
// the earlier one in place.
void StoredPane::ChooseUniqueFields(const FieldDesign& field) {
    ChecklistChoice choice{
        .title = u"Выбор полей"_s,
        .descriptions = {
            u"Если требуется построить уникальный индекс более чем по одному полю, отметьте нужные поля"_s,
            u"Список полей:"_s}};
    // Only the table's own fields can be indexed.
    QStringList fields = GetTableFieldNames(GetBaseTable(field.table));
    fields.removeIf(IsPictureField);
    // A new field has no old name. Saving adds the field itself to its index in any case.
    if (field.IsNew())
        fields += field.oldName;
    // With fewer than two names there is nothing to combine the field with, so the user isn't
    // asked.
    if (fields.size() < 2)
        return;
    for (const QString& name : std::as_const(fields)) {
        // For a new field both names are empty here, so its placeholder counts as its own. With
        // the fields "ID", "Name" and the placeholder, and "Name" already in the index, positions
        // 1 and 2 start ticked. The field itself appears under the caption from the dialog, which
        // may not be saved yet.
        const bool isOwn = name == field.oldName;
        if (isOwn || m_uniqueFields.contains(name))
            choice.ticked.push_back(int(choice.items.size()));
        choice.items += isOwn ? field.properties.caption : CaptionOf(field.table, name);
    }
    const std::optional<Checked> checked = Host::Installed().ChooseChecked(choice);
    if (!checked || checked->items.empty())
        return;
    m_uniqueFields.clear();
    for (const int item : checked->items)
        m_uniqueFields += fields[item];
    // Takes out a new field's placeholder: ticking "Name" and the new field leaves just "Name".
    m_uniqueFields.removeAll(QString());
}
