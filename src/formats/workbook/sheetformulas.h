#pragma once

#include "formats/workbook/cellreference.h"

#include <QString>

/// Returns the formula after rows of `shiftedSheet` were inserted or deleted. References without a
/// sheet name belong to `ownSheet`. A reference to deleted rows becomes "#REF!". Texts in quotes
/// and references into other files stay.
QString ShiftFormula(const QString& formula, const QString& ownSheet, const QString& shiftedSheet,
                     RowShift shift);

/// Does the same for a list of ranges such as "A1:B2 D4", from which deleted ranges are dropped.
QString ShiftRanges(const QString& ranges, RowShift shift);

/// Returns the formula as it reads when copied that many rows down and columns to the right.
QString CopyFormula(const QString& formula, int rows, int columns);

/// Returns a reference such as "'Лист2'!$A$2:$A$9".
QString AbsoluteReference(const QString& sheet, const CellRange& range);
