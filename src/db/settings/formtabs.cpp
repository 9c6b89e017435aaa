/*
 * Works out which tab of a record form shows a field, and puts a field on a tab when none shows
 * it. `FindFormTab` decides this for the other functions, from the captions and field lists in the
 * layout. The functions that take a stored text first turn it into a keyed list.
 */
#include "db/settings/formtabs.h"

#include "util/text/patterns.h"
#include "util/text/words.h"

#include <QRegularExpression>

#include <optional>

using namespace Qt::StringLiterals;

namespace {

constexpr int mostTabs = 33;

QString FieldsKey(int tab) {
    return u"Group%1Fields"_s.arg(tab + 1);
}

}  // namespace

QStringList FormTabCaptions(const KeyedList<>& layout) {
    QStringList captions;
    // Tabs count up to the first missing caption: with Group1Caption and Group3Caption alone, the
    // form has one tab.
    for (int number = 1; number <= mostTabs; ++number) {
        const QString caption = layout.Value(u"Group%1Caption"_s.arg(number));
        if (caption.isEmpty())
            break;
        captions += caption;
    }
    return captions;
}

QString FormTabFields(const KeyedList<>& layout, int tab) {
    // Without a list of its own the first tab takes all fields, and any other tab takes none.
    return layout.Value(FieldsKey(tab), tab == 0 ? u"*"_s : QString());
}

int FindFormTab(const KeyedList<>& layout, const QString& field) {
    const int tabs = int(FormTabCaptions(layout).size());
    // Going backwards lets a later tab that names the field win over a first tab with "*".
    for (int tab = tabs - 1; tab >= 0; --tab) {
        const QString fields = FormTabFields(layout, tab);
        if (ContainsWord(fields, field, true) || IsLike(field, fields, true))
            return tab;
    }
    return tabs == 0 ? 0 : -1;
}

QString WithFormField(const QString& layout, const QString& field) {
    // Without the Unicode option `\w` would match Latin letters only, and Cyrillic names would not
    // be counted.
    static const QRegularExpression name(u"\\w+"_s, QRegularExpression::UseUnicodePropertiesOption);
    KeyedList<> properties;
    TextToDictionary(properties, layout);
    if (FindFormTab(properties, field) >= 0)
        return layout;
    std::optional<int> emptiest;
    const auto namesOn = [&](int tab) { return FormTabFields(properties, tab).count(name); };
    // Tabs with a pattern are passed over, since a name can't be added to one. Of equally full
    // tabs the first is taken.
    for (int tab = 0; tab < FormTabCaptions(properties).size(); ++tab)
        if (!HasLikeWildcards(FormTabFields(properties, tab)) &&
            (!emptiest || namesOn(tab) < namesOn(*emptiest)))
            emptiest = tab;
    if (!emptiest)
        return layout;
    const QString fields = FormTabFields(properties, *emptiest).trimmed();
    const QString separator = fields.contains(u',') ? u", "_s : u" "_s;
    properties.Set(FieldsKey(*emptiest), QString(fields + separator + field).trimmed());
    return DictionaryToText(properties, u"|"_s, layout.contains(u'~') ? u"~"_s : u"\r"_s);
}

QString FormTabWith(const QString& layout, const QString& field) {
    KeyedList<> properties;
    TextToDictionary(properties, layout);
    // An index of -1, or 0 in an empty list, makes `value` return an empty text.
    return FormTabCaptions(properties).value(FindFormTab(properties, field));
}
