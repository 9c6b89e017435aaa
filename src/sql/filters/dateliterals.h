#pragma once

#include <QString>
#include <QVariant>

/// Returns the day of a date, or of a text that reads as one, as in #2005-03-05#. Any other value
/// gives NULL. Pass `QChar()` for settings, which store dates without quotes.
QString ToSqlDateLiteral(const QVariant& value, QChar quote = u'#');

/// Returns date and time as in #2005-03-05 14:07#, or #2005-03-05 14:07:09# with seconds. Ignores
/// what follows them in a text.
QString ToSqlDateTimeLiteral(const QVariant& value, QChar quote = u'#', bool withSeconds = false);
