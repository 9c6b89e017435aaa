/*
 * Loads the settings of one field into a `FieldProperties` and stores back those that differ. Two
 * arrays tie setting keys to members, and reading and writing walk the same arrays, so an entry
 * added there works both ways. The caption, lookups, uniqueness and link button have steps of
 * their own. Writing starts by reading the stored state again and compares with that, not with
 * what the caller once loaded.
 */
#include "db/settings/fieldproperties.h"

#include "db/settings/tablesettings.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "util/text/lists.h"
#include "util/text/numbers.h"

using namespace Qt::StringLiterals;

namespace {

constexpr std::pair<QStringView, QString FieldProperties::*> texts[] = {
    {u"Description", &FieldProperties::description},
    {u"Format", &FieldProperties::format},
    {u"DefaultValue", &FieldProperties::defaultValue},
    {u"EditMask", &FieldProperties::editMask},
    {u"LookupsTable", &FieldProperties::lookupsTable},
    {u"LookupsTableField", &FieldProperties::lookupsTableField},
    {u"Formula", &FieldProperties::formula},
};
constexpr std::pair<QStringView, bool FieldProperties::*> flags[] = {
    {u"WrapText", &FieldProperties::wrapText},
    {u"Required", &FieldProperties::required},
    {u"Confidential", &FieldProperties::confidential},
    {u"SortLookups", &FieldProperties::sortLookups},
    {u"DropDownList", &FieldProperties::dropDownList},
    {u"AddIntoList", &FieldProperties::addIntoList},
    {u"MultipleCheck", &FieldProperties::multipleCheck},
    {u"OtherTableFieldInput", &FieldProperties::otherTableFieldInput},
};

QStringList LookupsFromText(const QString& text) {
    // Splitting an empty text would give a list with one empty item, which would then differ from
    // the empty list of a field without lookups.
    return text.isEmpty() ? QStringList() : text.split(DetectListSeparator(text, u"~"_s));
}

/// A row of the other of the pair would outweigh or outlive the new value, so it follows.
void WriteWithPair(const QString& name, const QString& value) {
    CDb& db = CDb::Instance();
    db.StoreOwnSetting(name, value);
    // A pair without a value of its own gets no row, because reading falls back from one to the
    // other anyway.
    if (const QString pair = PairName(name); !pair.isEmpty() && !db.ReadOwnSetting(pair).isEmpty())
        db.StoreOwnSetting(pair, value);
}

}  // namespace

FieldProperties ReadFieldProperties(const QString& table, const QString& field) {
    const TableSettings settings(table);
    FieldProperties properties{
        .caption = CaptionOf(table, field),
        .linkButton =
            LinkKindFromNumber(CDb::Instance().GetLinkButton(table, field, &settings.All())),
        .lookups = LookupsFromText(settings.FieldValue(field, u"Lookups"_s))};
    for (const auto& [key, text] : texts)
        properties.*text = settings.FieldValue(field, key.toString());
    for (const auto& [key, flag] : flags)
        properties.*flag = settings.IsFieldOn(field, key.toString());
    // The enumerators count from 0, so "1" becomes `Index` and "2" `Warning`. Any other text
    // leaves `None`, and the cast can't make a value outside the enum.
    if (const auto unique = TextToLong(settings.FieldValue(field, u"Unique"_s));
        unique == 1 || unique == 2)
        properties.unique = FieldProperties::Uniqueness(unique);
    return properties;
}

void WriteFieldProperties(const QString& table, const QString& field,
                          const FieldProperties& properties) {
    CDb& db = CDb::Instance();
    const FieldProperties before = ReadFieldProperties(table, field);
    const auto write = [&](QStringView key, const QString& value) {
        WriteWithPair(table + u'.' + field + u'.' + key.toString(), value);
    };
    if (properties.caption != before.caption)
        db.StoreFieldCaption(table, field, properties.caption, true);
    for (const auto& [key, text] : texts)
        if (properties.*text != before.*text)
            write(key, properties.*text);
    for (const auto& [key, flag] : flags)
        if (properties.*flag != before.*flag)
            write(key, properties.*flag ? u"1"_s : QString());
    // The items are joined with a carriage return whatever separator the stored text had: "A~B"
    // with C added becomes A, B and C with returns between them. An unchanged list is not
    // rewritten and keeps its separator.
    if (properties.lookups != before.lookups)
        write(u"Lookups", properties.lookups.join(u'\r'));
    if (const int unique = int(properties.unique); properties.unique != before.unique)
        write(u"Unique", unique == 0 ? QString() : QString::number(unique));
    if (properties.linkButton != before.linkButton) {
        db.StoreLinkButton(table, field, int(properties.linkButton));
        const QString buttons = table + u".LinkButtons"_s;
        // `StoreLinkButton` writes the row of this table only. Reading it back and writing it
        // again carries the whole row, other fields' buttons included, to a pair that has its own.
        WriteWithPair(buttons, db.ReadOwnSetting(buttons));
    }
}
