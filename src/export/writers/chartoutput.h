#pragma once

#include "export/writers/chartdata.h"
#include "util/files/outputfile.h"

class QPrinter;

/// Prints as many copies as the printer is set to, each as a job of its own. Returns false when
/// the printer or its file refuses.
[[nodiscard]] bool PrintChart(const ChartData& chart, QPrinter& printer);

/// Writes a workbook with a column for each series and a sheet with their chart. Steps and pies
/// become columns there. The chart must have records. Throws FileError.
void SaveChartWorkbook(const ChartData& chart, const OutputFile& file);
