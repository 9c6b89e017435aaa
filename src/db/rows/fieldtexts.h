#pragma once

#include "data/recordset.h"

#include <QString>
#include <QVariant>

/// The name of a number format as `Values::Format` knows it: users may have chosen it in Russian.
QString TranslateFormatName(const QString& format);
/// Returns the format of a column for whose field none was chosen.
QString DefaultColumnFormat(int type, const QString& field);
/// The format that was chosen for a field of the table behind the rows; empty when none was.
/// `translated`: by the names that `Values::Format` knows.
QString GetFieldFormatSetting(const Recordset& rows, const QString& field, bool translated);

struct FieldTextOptions {
    QString format = {};
    /// In place of line ends in texts.
    QString lineBreak = {};
    bool asText = false;
    QVariant defaultValue = {};  ///< for whatever is empty
};
/// One field of the current row as it is shown: yes/no as words when a format or a line break is
/// given, else as 1 and 0.
QVariant GetFieldText(Recordset* rows, const QString& field, const FieldTextOptions& options = {});
/// The same by position, from 0.
QVariant GetFieldText(Recordset* rows, int index, const FieldTextOptions& options = {});

/// "ID=5"; nothing for an empty value.
QString GetFieldTextWithCaption(Recordset* rows, const QString& field, const QString& separator);
QString GetNextFieldName(Recordset* rows, const QString& field);

/// "1_0_3" as names joined by "_". Counted from 1, 0 is the empty text of SQL.
QString ColumnNumbersToFieldNames(const QString& numbers, Recordset* rows, bool fromOne);
/// The first field of a table whose values are files.
QString GetLinkButtonsText(const QString& table);
