#pragma once

#include <QString>

class RowSource;

// What the dialogs of all exports ask the user.

/// Returns the question whether to export. A negative count is not mentioned.
QString ConfirmExportLargeTable(const QString& caption, const QString& target, qint64 count,
                                qint64 threshold);
/// Asks that question when there are more than a thousand records. Returns false after No.
[[nodiscard]] bool AgreesToExport(const QString& caption, const QString& target, qint64 count);

/// These ask for a formula and try it on the current record. They return an empty text when the
/// user cancels, and when the formula is faulty, which he is told.
QString InputFileNameFormula(const RowSource& rows, const QString& proposed,
                             const QString& extension);
/// A plain text is taken as a formula that gives this text.
QString InputDocumentCaptionFormula(const RowSource& rows, const QString& proposed);
/// Tells that such a formula is stored. An open dialog goes on with the old one.
void TellFormulaStored();
