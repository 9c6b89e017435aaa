#pragma once

#include "db/recordview.h"

#include <QString>

/// Returns a field's value for a new record as a user would type it, or an empty text. Formulas and
/// words such as "Текущая дата" and "Максимальное плюс один" are evaluated; formulas read their
/// fields from `view`.
QString GetDefaultValue(const QString& table, const QString& field,
                        const RecordView* view = nullptr);

/// Returns whether the field's default continues the numbers of the other records. Such a number is
/// only proposed: `RowSave` renews it when the record is written.
bool HasRunningNumber(const QString& table, const QString& field);
