#pragma once

#include "office/excel/sheettokens.h"
#include "util/files/outputfile.h"

#include <functional>

// Documents from an Excel template, whose active sheet names in brackets what goes where. The
// template may be a bare file name. These functions tell the user of every failure themselves, and
// a file that was there is then as it was.

struct ExcelTemplateOptions {
    SheetTableOptions tables = {};
    bool openAfter = false;
};

/// Makes the document of one record. Returns the file that was written, or an empty text.
QString ExportToExcelByTemplate(const SourceRecord& record, const QString& templateName,
                                const OutputFile& file, const ExcelTemplateOptions& options = {});

/// Makes a file for each record, at the path that `fileOf` gives; repeated paths are numbered. Asks
/// once whether existing files may be replaced, and otherwise leaves their records out. Returns
/// false after a failure, which ends the run; the documents made so far stay.
[[nodiscard]] bool ExportEachToExcelByTemplate(
    const RowSource& source, const QString& templateName,
    const std::function<QString(const SourceRecord&)>& fileOf,
    const SheetTableOptions& tables = {});
