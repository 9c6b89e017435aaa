#pragma once

#include "db/queries/rowsource.h"
#include "util/files/outputfile.h"

#include <QStringList>

struct ExcelExport {
    OutputFile file;
    bool openAfter = false;
    bool landscape = false;
    QString caption = {};
    bool headers = true;
    bool footers = false;
    /// The captions of the chosen fields and sub-tables. They are written in the table's order.
    QStringList fieldCaptions = {};
    QStringList subTableCaptions = {};
    bool subTableHeaders = false;
    bool subTableFooters = false;
    bool subTableTitles = false;
    /// Puts the fields of sub-tables under the main table's columns of the same caption.
    bool alignSameFields = false;
};

/// Writes the records into a new workbook, each followed by its rows of the chosen sub-tables.
/// Returns false after telling the user what went wrong; an old file is then as it was.
[[nodiscard]] bool ExportTableToExcel(const RowSource& rows, const ExcelExport& options);
