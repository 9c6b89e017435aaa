#pragma once

#include "formats/package/package.h"

/// Returns a workbook with one empty sheet.
Package NewWorkbookPackage();

/// Returns the name of the part with the styles, which is added when the workbook has none.
QString EnsureStylesPart(Package& package);

struct AddedSheet {
    QString name;
    QString part;
};
// These add an empty A4 sheet behind the others, named as Excel would name it.
AddedSheet AddWorksheetPart(Package& package);
AddedSheet AddChartSheetPart(Package& package);
