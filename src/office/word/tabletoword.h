#pragma once

#include "office/word/exportfieldrules.h"
#include "office/word/gridtable.h"
#include "util/files/outputfile.h"

struct WordExport {
    OutputFile file;
    bool openAfter = false;
    bool landscape = false;
    /// The title of the document; it may be empty.
    QString caption = {};
    /// Names or captions, in the order of the output. Those that the source lacks are left out.
    QStringList fields = {};
    /// Whether each line begins with the field's caption.
    bool fieldHeaders = true;
    bool fieldTotals = false;
    /// Names or captions.
    QStringList subTables = {};
    WordTableRows subTableRows = {};
    /// Whether a sub-table has its caption above it, and "Нет" when it is empty.
    bool subTableCaptions = false;
    ExportFieldRules rules = {};
};

/// Writes all records into a new document: a line for each field, then the record's sub-tables.
/// Returns false after a failure, which the user was told.
[[nodiscard]] bool ExportTableToWord(const RowSource& source, const WordExport& choices);
