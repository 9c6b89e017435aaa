#pragma once

#include "sql/engine.h"

#include <QString>
#include <QVariant>

/// What stands on both sides of a date in SQL.
inline constexpr QChar DateQuote(Engine engine) {
    return engine == Engine::SqlServer ? u'\'' : u'#';
}

/// The day of a date, or of a text that reads as one: #2005-03-05#. Whatever is no date is NULL.
/// Settings keep the bare day: pass `QChar()`.
QString ToSqlDateLiteral(const QVariant& value, QChar quote = u'#');

/// #2005-03-05 14:07#, and #2005-03-05 14:07:09# with its seconds. Whatever follows the date and
/// time in a text does not matter.
QString ToSqlDateTimeLiteral(const QVariant& value, QChar quote = u'#', bool withSeconds = false);
