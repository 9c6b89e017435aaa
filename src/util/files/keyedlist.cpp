/*
 * Converts between a list of named values and flat text.
 */
#include "util/files/keyedlist.h"

#include <QStringList>

using namespace Qt::StringLiterals;

void TextToDictionary(KeyedList<>& dictionary, const QString& text) {
    QString items = text;
    const QChar separator = text.contains(u'~') ? u'~' : u'\r';
    if (separator == u'\r')
        items.replace(u"\r\n"_s, u"\r"_s);
    // Everything after the first "|" is the value: "a|b|c" gives "a" the value "b|c". An item
    // without "|" gets an empty value.
    for (const QString& item : items.split(separator, Qt::SkipEmptyParts))
        dictionary.Set(item.section(u'|', 0, 0).trimmed(), item.section(u'|', 1));
}

QString DictionaryToText(const KeyedList<>& dictionary, const QString& nameSeparator,
                         const QString& itemSeparator) {
    QStringList items;
    for (const auto& [name, value] : dictionary)
        items << name + nameSeparator + value;
    return items.join(itemSeparator);
}
