#pragma once

#include "sql/filters/fieldtest.h"
#include "sql/filters/filteroperator.h"

#include <QDateTime>
#include <QString>

#include <optional>

/// Reads the value of a filter on a date field: a phrase such as "Сегодня" or "Прошлая неделя", a
/// typed date, time or year, or an empty text. Phrases are relative to the present moment.
///
/// `format` is the display format of the field, if the table sets one. A date that is typed in this
/// format is compared with the formatted values of the field.
FieldTest BuildDatePhraseCondition(const FilterOperator& op, const QString& value,
                                   const QString& format = {});

/// Returns the day or moment that a phrase or a typed date stands for, or null for weeks, months,
/// years and other texts.
std::optional<QDateTime> ReadMoment(const QString& value);
