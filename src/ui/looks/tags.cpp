/*
 * Keeps a map of texts in a single dynamic property of a QObject. A null object reads as an empty
 * map, and writing to it does nothing.
 */
#include "ui/looks/tags.h"

#include <QObject>
#include <QVariant>

namespace {
constexpr char propertyName[] = "Tag";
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
    // This is a copy, so the new value reaches the object only through SetTags.
    TagStore tags = Tags(object);
    tags.values.insert(key, value);
    SetTags(object, tags);
}
