#pragma once

#include "data/field.h"

#include <QString>

// `tblUsers.UserPassword` holds a salted slow hash with a mark in front. Older databases hold the
// password itself until its user signs in. An empty password stays empty.

/// Whether the field shows passwords, under whatever name. They never get into histories, formulas,
/// copies and messages.
bool IsPasswordField(const QString& table, const QString& field);
bool IsPasswordField(const Field& field);

/// What is written into a field: of a password the stored form, else the value itself. Every write
/// of a typed value asks it.
QString ToStoredValue(const QString& value, const QString& table, const QString& field);

/// What has the stored form already stays as it is.
QString ToStoredPassword(const QString& password);
bool IsStoredPassword(const QString& text);
bool PasswordMatches(const QString& typed, const QString& stored);
