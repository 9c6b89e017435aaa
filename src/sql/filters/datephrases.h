#pragma once

#include "sql/filters/fieldtest.h"
#include "sql/filters/filteroperator.h"

#include <QDateTime>
#include <QString>

#include <optional>

/// What a filter value asks of a date field: "Сегодня", "Прошлая неделя", a typed date, time or
/// year, or nothing at all. Phrases are reckoned from the present moment.
///
/// `format`: how the table shows the field, when that was set. A date typed in this form is
/// compared in it.
FieldTest BuildDatePhraseCondition(const FilterOperator& op, const QString& value,
                                   const QString& format = {});

/// The one day or moment that a phrase or a typed date names. Weeks, months and years are none.
std::optional<QDateTime> ReadMoment(const QString& value);
