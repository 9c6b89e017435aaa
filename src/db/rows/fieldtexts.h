#pragma once

#include "data/recordset.h"

#include <QString>
#include <QVariant>

/// Translates the Russian name of a number format into the name that `Values::Format` knows.
QString TranslateFormatName(const QString& format);
/// Returns the format of a column for whose field none was chosen.
QString DefaultColumnFormat(int type, const QString& field);
/// The format that was chosen for a field of the table behind the rows; empty when none was.
/// `translated`: by the names that `Values::Format` knows.
QString GetFieldFormatSetting(const Recordset& rows, const QString& field, bool translated);

struct FieldTextOptions {
    QString format = {};
    /// Replaces the line ends in texts.
    QString lineBreak = {};
    bool asText = false;
    QVariant defaultValue = {};  ///< Returned for an empty value.
};
/// Returns a field of the current row as it is displayed. Yes/no values are words when a format or
/// a line break is given, else 1 and 0.
QVariant GetFieldText(Recordset* rows, const QString& field, const FieldTextOptions& options = {});
/// Does the same for the field at an index from 0.
QVariant GetFieldText(Recordset* rows, int index, const FieldTextOptions& options = {});

/// Returns a text such as "ID=5", or an empty one for an empty value.
QString GetFieldTextWithCaption(Recordset* rows, const QString& field, const QString& separator);
QString GetNextFieldName(Recordset* rows, const QString& field);

/// Turns column numbers such as "1_0_3" into field names joined by "_". With `fromOne`, 0 stands
/// for an empty SQL string.
QString ColumnNumbersToFieldNames(const QString& numbers, Recordset* rows, bool fromOne);
/// Returns the first field of a table whose values name files.
QString GetLinkButtonsText(const QString& table);
