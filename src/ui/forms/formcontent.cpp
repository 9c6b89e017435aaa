#include "ui/forms/formcontent.h"

#include "ui/controls/find.h"
#include "ui/controls/listbox.h"
#include "ui/controls/lists.h"
#include "ui/controls/value.h"
#include "util/text/replace.h"
#include "util/values/value.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

QString KeyOf(const QWidget& window, const ContentMemory& memory) {
    return memory.key.isEmpty() ? window.objectName() + u".Content"_s : memory.key;
}

QString ValueOf(const QWidget& control) {
    if (const auto* list = qobject_cast<const ListBox*>(&control))
        return GetSelectedListFields(*list, u";"_s);
    return Values::ToText(GetControlText(&control));
}

}  // namespace

QString FormContentText(const QWidget& window) {
    QStringList items;
    for (const QWidget* control : InputControls(window)) {
        if (KindOf(*control) != "GridControl"_L1)
            items += control->objectName() + u'=' + ReplaceLineBreaks(ValueOf(*control), u"_"_s);
    }
    return items.join(u"\r\n"_s);
}

void SetFormContent(const QWidget& window, const QString& text) {
    // Older texts separate the items by "~", which values can contain too.
    static const QRegularExpression separator(u"\r\n?|~(?=[A-Za-z]\\w*=)"_s);
    for (const QString& item : text.split(separator)) {
        const qsizetype end = item.indexOf(u'=');
        auto* control = end > 0 ? window.findChild<QWidget*>(item.left(end)) : nullptr;
        if (auto* list = qobject_cast<ListBox*>(control))
            SelectListItemsFromText(*list, item.mid(end + 1), {.separator = u";"_s});
        else
            SetControlValue(control, item.mid(end + 1));
    }
}

void LoadFormContent(const QWidget& window, const ContentMemory& memory) {
    SetFormContent(window, GetRegSetting(KeyOf(window, memory), memory.defaultValue, memory.place));
}

bool SaveFormContent(const QWidget& window, const ContentMemory& memory) {
    return SaveRegSetting(KeyOf(window, memory), FormContentText(window), memory.place);
}
