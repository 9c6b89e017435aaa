#pragma once

#include "reports/model/reporttable.h"
#include "util/files/outputfile.h"

#include <QString>

/// Writes the report into a new workbook. With chart fields, the workbook also gets a sheet of
/// their values and a chart sheet. Throws a FileError, also when a sheet can't hold that many rows.
void SaveReportWorkbook(const QString& title, const ReportTable& table, const OutputFile& file);
