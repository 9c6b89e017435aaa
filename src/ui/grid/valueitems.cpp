#include "ui/grid/valueitems.h"

#include "util/text/listedtexts.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

QString CellText(const QVariant& value) {
    if (value.typeId() == QMetaType::Bool)
        return value.toBool() ? u"-1"_s : u"0"_s;
    return Values::ToText(value);
}

void ValueItems::Add(const QVariant& value, const QString& displayValue) {
    const QString key = CellText(value).toCaseFolded();
    if (!m_byValue.contains(key))
        m_byValue.insert(key, Count());
    m_items.push_back({value, displayValue});
}

void ValueItems::Clear() {
    m_items.clear();
    m_byValue.clear();
}

QString ValueItems::ShownText(int index) const {
    const Item& item = (*this)[index];
    return m_translate && !item.displayValue.isEmpty() ? item.displayValue : CellText(item.value);
}

int ValueItems::Find(const QVariant& value) const {
    return m_byValue.value(CellText(value).toCaseFolded(), -1);
}

int ValueItems::FindByText(const QString& text) const {
    int found = -1;
    for (int i = 0; i < Count(); ++i) {
        const QString shown = ShownText(i);
        if (shown == text)
            return i;
        if (found < 0 && shown.compare(text, Qt::CaseInsensitive) == 0)
            found = i;
    }
    return found;
}

QStringList ValueItems::TextsBeginning(const QString& text) const {
    QStringList texts;
    for (int i = 0; i < Count(); ++i) {
        if (const QString shown = ShownText(i); BeginsAsTyped(shown, text))
            texts += shown;
    }
    return texts;
}

int ValueItems::FindBeginning(const QString& text) const {
    for (int i = 0; i < Count(); ++i) {
        if (BeginsAsTyped(ShownText(i), text))
            return i;
    }
    return -1;
}
