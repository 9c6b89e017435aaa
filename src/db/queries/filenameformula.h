#pragma once

#include "db/queries/rowsource.h"

// A file-name formula is an expression over one record: "[LastName] & '.docx'". Extensions are
// given with their dot.

/// Where the user is told of a faulty formula.
enum class TellFault { Nowhere, InStatusBar, InBox };

/// Returns the path in `folder`, or in the data folder when that is empty. The formula's value is
/// cleaned as a file name and gets the extension unless it has one. When it gives nothing, the file
/// is named after the table and the record's key, so that no two records share it.
QString BuildFileNameByFormula(const QString& formula, const QString& folder,
                               const SourceRecord& record, const QString& extension,
                               TellFault tell = TellFault::Nowhere);
/// The same for the current record. Without a record or a formula the file is named after the
/// table.
QString BuildFileNameByFormula(const QString& formula, const QString& folder, const RowSource& rows,
                               const QString& extension, TellFault tell = TellFault::Nowhere);

/// Evaluates a formula that may also name folders: "'/srv/cards/' & [LastName] & '/a.docx'". Only
/// what is written in the formula or in a global constant divides folders, never a record's value.
/// The value is empty when the formula gives no file name.
FormulaResult BuildPathByFormula(const QString& formula, const SourceRecord& record,
                                 const QString& extension);

/// Returns the formula that names a file after the first number of the current record, which is
/// usually its key.
QString NumberFileFormula(const RowSource& rows, const QString& extension);
/// Returns the formula that names a file after the first text field.
QString TextFileFormula(const RowSource& rows, const QString& extension);
