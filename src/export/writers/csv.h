#pragma once

#include "db/queries/rowsource.h"
#include "util/files/outputfile.h"

struct CsvExport {
    OutputFile file;
    /// "Tab" stands for the tab character, an empty text for ";".
    QString separator = QStringLiteral(";");
    bool captions = true;
    bool totals = false;
    /// Shows the file in a text editor, whatever its extension.
    bool openAfter = false;
};

/// Writes the columns that the user has on screen, and makes the file's folder when only that is
/// missing. The file is in code page 1251, or in UTF-8 when a character needs it. After a failure
/// the user has been told, and an old file is as it was.
[[nodiscard]] bool ExportToCsv(const RowSource& rows, const CsvExport& options);
