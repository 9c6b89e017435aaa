#include "record/form/formrecord.h"

#include "db/currenterror.h"
#include "db/formulas/fielddefaults.h"
#include "db/queries/viewquery.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"
#include "grid/boxes/mybox.h"
#include "sql/fieldtypes.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

/// Calculated and joined values are never saved, and a picture box stores its picture itself.
bool IsSaved(const MyBox& box) {
    return !IsCalcField(box.DataField()) && box.ForeignKey().isEmpty() &&
           box.MainType() != MyBox::Picture;
}

}  // namespace

FormRecord::FormRecord(const TableSettings& settings, Recordset& shape)
    : m_settings(settings),
      m_keyField(KeyFieldOf(settings.Table())),
      m_rules(GetVisibilityRules(settings)) {
    for (int i = 0; i < shape.FieldCount(); ++i)
        m_loaded[shape.Fields(i).Name()] = {shape.Fields(i).Type(), Values::Null()};
}

QList<MyBox*> FormRecord::ShownBoxes() const {
    QList<MyBox*> shown = m_boxes;
    shown.removeIf([](const MyBox* box) { return box->isHidden(); });
    return shown;
}

MyBox* FormRecord::BoxOf(const QString& field) const {
    const auto found = std::ranges::find(m_boxes, field, &MyBox::DataField);
    return found == m_boxes.end() ? nullptr : *found;
}

void FormRecord::LoadNew(const FieldValues& given) {
    m_isNew = true;
    m_key = Values::Null();
    for (MyBox* box : m_boxes)
        box->Load(Values::Null());
    // Defaults may be worked out from the given values, but never replace them.
    for (const auto& [field, value] : given)
        Preset(field, value);
    for (const MyBox* box : m_boxes) {
        // A joined box stands for its foreign key, which may have no box.
        const bool isJoined = !box->ForeignKey().isEmpty();
        const QString field = isJoined ? box->ForeignKey() : box->DataField();
        if ((isJoined || IsSaved(*box)) && !Values::HasValue(m_loaded.value(field).value))
            Step([&] { Preset(field, GetDefaultValue(DbTable(), field, this)); });
    }
}

void FormRecord::Preset(const QString& field, const QVariant& value) {
    const auto loaded = m_loaded.find(field);
    if (loaded == m_loaded.end() || Values::ToText(value).isEmpty())
        return;
    loaded->value = Values::Convert(value, loaded->type).value_or(Values::Null());
    if (MyBox* box = BoxOf(field))
        box->Load(loaded->value);
}

void FormRecord::Load(Recordset& rows) {
    // A row that can't be read whole leaves the form on its record.
    QMap<QString, LoadedField> loaded = m_loaded;
    for (auto field = loaded.begin(); field != loaded.end(); ++field)
        field->value = rows.Fields(field.key()).Value();
    m_loaded = loaded;
    m_isNew = false;
    m_key = m_loaded.value(m_keyField).value;
    m_assigned.clear();
    for (MyBox* box : m_boxes)
        box->Load(m_loaded.value(box->DataField()).value);
}

void FormRecord::LoadSaved(const QVariant& key) {
    const bool isRead = Quietly(false, [&] {
        Recordset rows;
        rows.Open(ViewQuery{.table = DbTable(), .filters = KeyCondition(DbTable(), key)}.Sql(),
                  CDb::Instance().Con(), Recordset::Keyset);
        if (!rows.Eof())
            Load(rows);
        return !rows.Eof();
    });
    if (isRead)
        return;
    // The record may have left its view. The boxes then keep what was saved.
    for (const auto& [field, value] : Changes())
        m_loaded[field].value = value;
    m_isNew = false;
    m_key = key;
    m_assigned.clear();
    for (MyBox* box : m_boxes)
        if (box->MainType() == MyBox::Picture)
            box->FollowRights();
        else
            box->Load(box->IsChanged() ? box->Value() : box->InitValue());
}

void FormRecord::Assign(const QString& field, const QVariant& value) {
    m_assigned[field] = value;
    if (MyBox* box = BoxOf(field))
        box->SetValue(value);
}

FieldValues FormRecord::Changes() const {
    QMap<QString, QVariant> assigned = m_assigned;
    FieldValues values;
    for (const MyBox* box : ShownBoxes()) {
        assigned.remove(box->DataField());
        if (IsSaved(*box) && box->IsChanged())
            values.emplace_back(box->DataField(), box->Value());
    }
    for (auto field = assigned.cbegin(); field != assigned.cend(); ++field)
        if (IsReassigned(field.key()))
            values.emplace_back(field.key(), *field);
    return values;
}

FieldValues FormRecord::SeenValues() const {
    FieldValues values = Changes();
    for (auto& [field, value] : values)
        value = m_loaded.value(field).value;
    return values;
}

void FormRecord::SetSeenValues(const FieldValues& values) {
    for (const auto& [field, value] : values) {
        QVariant& loaded = m_loaded[field].value;
        if (Values::ToText(std::exchange(loaded, value)) == Values::ToText(value))
            continue;
        // What the box showed at first is a change now, too, if it is typed again.
        if (MyBox* box = BoxOf(field)) {
            const QVariant own = box->Value();
            box->Load(value);
            box->SetValue(own);
        }
    }
}

bool FormRecord::IsReassigned(const QString& field) const {
    return Values::ToText(m_assigned.value(field)) != Values::ToText(m_loaded.value(field).value);
}

bool FormRecord::HasInput() const {
    const QStringList assigned = m_assigned.keys();
    return std::ranges::any_of(ShownBoxes(), &MyBox::HasInput) ||
           std::ranges::any_of(assigned, [this](const QString& field) {
               return !BoxOf(field) && IsReassigned(field);
           });
}

FieldValues FormRecord::Presets() const {
    FieldValues values;
    for (auto field = m_loaded.cbegin(); m_isNew && field != m_loaded.cend(); ++field) {
        // What the user has replaced is his own value, and is tested against his rights.
        if (Values::HasValue(field->value) && ValueOf(field.key()) == field->value)
            values.emplace_back(field.key(), field->value);
    }
    return values;
}

QVariant FormRecord::ValueOf(const QString& field) const {
    const QVariant loaded = m_loaded.value(field).value;
    const MyBox* box = BoxOf(field);
    if (box && !box->isHidden())
        return box->IsChanged() ? box->Value() : loaded;
    return m_assigned.value(field, loaded);
}

std::optional<QStringList> FormRecord::FieldsShownByRules() const {
    Recordset row;
    for (auto field = m_loaded.cbegin(); field != m_loaded.cend(); ++field)
        if (field->type != Ado::LongVarBinary)
            row.AppendField(field.key(), field->type);
    row.Open();
    row.AddNew();
    for (int i = 0; i < row.FieldCount(); ++i) {
        Field& field = row.Fields(i);
        // What is half typed counts as empty.
        const QVariant value =
            Values::Convert(ValueOf(field.Name()), field.Type()).value_or(Values::Null());
        field.SetValue(field.Type() == Ado::Boolean ? QVariant(value.toBool()) : value);
    }
    row.Update();
    return GetShownFields(m_rules, row);
}

bool FormRecord::ApplyConditionalVisibility() {
    if (m_rules.empty())
        return false;
    const auto shown = Quietly(std::optional<QStringList>(), [&] { return FieldsShownByRules(); });
    bool changed = false;
    for (MyBox* box : m_boxes) {
        const QString field = box->DataField();
        // A change that hid its own box could be neither saved nor taken back.
        const bool decides =
            box->IsChanged() && std::ranges::count(m_rules, field, &VisibilityRule::field) > 0;
        const bool isHidden = shown && !shown->contains(field) && !decides;
        changed |= box->isHidden() != isHidden;
        box->setHidden(isHidden);
    }
    return changed;
}

QString FormRecord::BaseDbTable() const {
    return GetBaseTable(DbTable());
}

std::optional<ViewField> FormRecord::FindField(const QString& dataField) const {
    const auto loaded = m_loaded.find(dataField);
    if (loaded == m_loaded.end())
        return {};
    const MyBox* box = BoxOf(dataField);
    return ViewField{.dataField = dataField,
                     .caption = box ? box->Caption() : dataField,
                     .value = ValueOf(dataField),
                     .initValue = loaded->value,
                     .type = loaded->type};
}

std::optional<ViewField> FormRecord::FindFieldByCaption(const QString& caption) const {
    const auto box = std::ranges::find(m_boxes, caption, &MyBox::Caption);
    return FindField(box != m_boxes.end() ? (*box)->DataField()
                                          : CDb::Instance().GetFieldByCaption(DbTable(), caption));
}
