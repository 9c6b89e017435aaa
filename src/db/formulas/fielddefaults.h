#pragma once

#include "db/recordview.h"

#include <QString>

/// What a new record gets in a field, as a user would type it: a text, or what one of the words
/// "Текущая дата", "Максимальное плюс один" .. or a formula stands for. Empty when there is
/// nothing. `view`: the record that formulas name fields of.
QString GetDefaultValue(const QString& table, const QString& field,
                        const RecordView* view = nullptr);

/// Returns whether a default, as it is stored, continues the numbers of the other records.
bool IsRunningNumber(const QString& defaultValue);
