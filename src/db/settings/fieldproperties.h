#pragma once

#include "util/files/linkkind.h"

#include <QString>
#include <QStringList>

/// What an administrator has set for one field. Each property is a setting named
/// "table.field.Key"; a table and its view share them.
struct FieldProperties {
    /// In the order in which the field dialog offers them.
    enum class Uniqueness { None, Index, Warning };

    QString caption = {};
    QString description = {};
    QString format = {};
    LinkKind linkButton = LinkKind::None;
    bool wrapText = false;

    /// A literal, a phrase such as "Текущая дата", or "FORMULA: " and an expression.
    QString defaultValue = {};
    QString editMask = {};
    bool required = false;
    bool confidential = false;
    Uniqueness unique = Uniqueness::None;

    /// The values to choose from, when they are given one by one.
    QStringList lookups = {};
    /// The table or view that has the values, or "FORMULA: " and a SELECT.
    QString lookupsTable = {};
    QString lookupsTableField = {};
    bool sortLookups = false;
    bool dropDownList = false;
    bool addIntoList = false;
    bool multipleCheck = false;

    /// Of a calculated field: its expression, without " AS " and the name.
    QString formula = {};
    /// Of a field from another table: choosing a value fills the foreign key.
    bool otherTableFieldInput = false;

    bool operator==(const FieldProperties&) const = default;
};

/// Reads the properties as grids read them: what a view lacks is its table's, and the other way
/// round. A field without a caption has its name for one.
FieldProperties ReadFieldProperties(const QString& table, const QString& field);

/// Writes the properties that differ from those read, so that the table and its view both show
/// them. It makes no index and changes no view. Call it in a transaction; it throws on failure.
void WriteFieldProperties(const QString& table, const QString& field,
                          const FieldProperties& properties);
