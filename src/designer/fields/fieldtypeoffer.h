#pragma once

#include <QStringList>

/// What the field dialog offers for one of the seven types that users know.
struct FieldTypeOffer {
    QString type;
    QString description = {};
    QString iconKey = {};
    /// Of a new field's column, in twips.
    int columnWidth = 1360;
    QStringList masks = {};
    /// Empty when the type can't have a default value.
    QStringList defaultValues = {};
    bool isText = false;
    /// The values are typed in. Only then can they be required, unique, confidential, wrapped,
    /// links, or chosen from a list.
    bool isTyped = false;
    bool takesMask = false;
    bool takesFormat = false;

    /// Offers nothing for an unknown type.
    static FieldTypeOffer For(const QString& type);
};

/// Returns the seven types in the order in which lists show them.
QStringList UserFieldTypes();
