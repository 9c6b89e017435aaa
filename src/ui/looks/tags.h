#pragma once

#include <QMap>
#include <QMetaType>
#include <QString>

class QObject;

/// What a window, control, column, button or menu item remembers under keys. Letter case counts.
struct TagStore {
    QMap<QString, QString> values;
};
Q_DECLARE_METATYPE(TagStore)

TagStore Tags(const QObject* object);
void SetTags(QObject* object, const TagStore& tags);

QString GetTagValue(const QObject* object, const QString& key, const QString& fallback = {});
void SetTagValue(QObject* object, const QString& key, const QString& value);
