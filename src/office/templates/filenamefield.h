#pragma once

#include "db/queries/rowsource.h"

// These store a document's path in the record that it was made for, and return whether they did.
// A failure is told in the status bar. `spec` names the field by its name or caption: "[Field]" is
// looked for in the record and then in the current rows of its sub-tables, "[tblExams].[Field]" in
// that sub-table. An empty `spec` does nothing.

/// A named sub-table gets a new row unless the cell of its current row is empty.
bool SaveFileNameToField(const QString& file, const QString& spec, const SourceRecord& record);
/// A named sub-table gets a new row only when it has none.
bool SavePacketFileName(const QString& file, const QString& spec, const SourceRecord& record);
