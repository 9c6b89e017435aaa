#pragma once

#include <QString>
#include <QStringView>
#include <QVariant>

/// Returns the value as an SQL literal for a field of that type (`Ado::Type`), which can be used
/// behind "=" and inside IN (..). The text "NULL" stays as it is, and a value that the type can't
/// hold becomes NULL.
///
/// `emptyNumber` is written for an empty number: 0 in conditions and formulas, "NULL" where a row
/// is stored and must stay empty.
QString ToSqlLiteral(const QVariant& value, int adoType, QStringView emptyNumber = u"0");
