#include "db/settings/formtabs.h"

#include "util/text/patterns.h"
#include "util/text/words.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int mostTabs = 33;

QString FieldsKey(int tab) {
    return u"Group%1Fields"_s.arg(tab + 1);
}

}  // namespace

QStringList FormTabCaptions(const KeyedList<>& layout) {
    QStringList captions;
    for (int number = 1; number <= mostTabs; ++number) {
        const QString caption = layout.Value(u"Group%1Caption"_s.arg(number));
        if (caption.isEmpty())
            break;
        captions += caption;
    }
    return captions;
}

QString FormTabFields(const KeyedList<>& layout, int tab) {
    return layout.Value(FieldsKey(tab), tab == 0 ? u"*"_s : QString());
}

int FindFormTab(const KeyedList<>& layout, const QString& field) {
    const int tabs = int(FormTabCaptions(layout).size());
    for (int tab = tabs - 1; tab >= 0; --tab) {
        const QString fields = FormTabFields(layout, tab);
        if (ContainsWord(fields, field, true) || IsLike(field, fields, true))
            return tab;
    }
    return tabs == 0 ? 0 : -1;
}

QString WithFormField(const QString& layout, const QString& field) {
    KeyedList<> properties;
    TextToDictionary(properties, layout);
    if (FindFormTab(properties, field) >= 0)
        return layout;
    for (int tab = 0; tab < FormTabCaptions(properties).size(); ++tab) {
        const QString fields = FormTabFields(properties, tab).trimmed();
        if (HasLikeWildcards(fields))
            continue;
        const QString separator = fields.isEmpty()        ? u""_s
                                  : fields.contains(u',') ? u", "_s
                                                          : u" "_s;
        properties.Set(FieldsKey(tab), fields + separator + field);
        return DictionaryToText(properties, u"|"_s, layout.contains(u'~') ? u"~"_s : u"\r"_s);
    }
    return layout;
}
