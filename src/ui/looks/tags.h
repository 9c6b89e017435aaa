#pragma once

#include <QMap>
#include <QMetaType>
#include <QString>

class QObject;

/// Texts that are stored under keys with a window, control, column, button or menu item. The letter
/// case of keys counts.
struct TagStore {
    QMap<QString, QString> values;
};
Q_DECLARE_METATYPE(TagStore)

TagStore Tags(const QObject* object);
void SetTags(QObject* object, const TagStore& tags);

QString GetTagValue(const QObject* object, const QString& key, const QString& fallback = {});
void SetTagValue(QObject* object, const QString& key, const QString& value);
