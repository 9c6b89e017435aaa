#pragma once

#include <QString>
#include <QStringView>
#include <QVariant>

/// The value as SQL text for a field of that type (`Ado::Type`), fit to stand behind "=" and inside
/// IN (..). The text "NULL" passes, and what the type cannot hold is NULL.
///
/// An empty number is 0 in conditions and formulas; where a row is stored it must stay empty, so
/// pass "NULL" there. Dates stand between "#", on SQL Server between "'".
QString ToSqlLiteral(const QVariant& value, int adoType, QStringView emptyNumber = u"0",
                     QChar dateQuote = u'#');
