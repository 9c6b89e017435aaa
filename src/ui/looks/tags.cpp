#include "ui/looks/tags.h"

#include <QObject>
#include <QStringList>
#include <QVariant>

namespace {
constexpr char propertyName[] = "Tag";
}

TagStore TagStore::FromText(const QString& text) {
    TagStore tags;
    for (const QString& item : text.split(u'~', Qt::SkipEmptyParts)) {
        const qsizetype colon = item.indexOf(u':');
        const QString key = item.left(colon).trimmed();
        if (!key.isEmpty() && !tags.values.contains(key))
            tags.values.insert(key, colon < 0 ? QString() : item.mid(colon + 1).trimmed());
    }
    return tags;
}

QString TagStore::ToText() const {
    QStringList items;
    for (auto item = values.begin(); item != values.end(); ++item)
        items += item.key() + u':' + item.value();
    return items.join(u'~');
}

TagStore Tags(const QObject* object) {
    return object ? object->property(propertyName).value<TagStore>() : TagStore();
}

void SetTags(QObject* object, const TagStore& tags) {
    if (object)
        object->setProperty(propertyName, QVariant::fromValue(tags));
}

QString GetTagValue(const QObject* object, const QString& key, const QString& fallback) {
    return Tags(object).values.value(key, fallback);
}

void SetTagValue(QObject* object, const QString& key, const QString& value) {
    if (key.isEmpty())
        return;
    TagStore tags = Tags(object);
    tags.values.insert(key, value);
    SetTags(object, tags);
}
