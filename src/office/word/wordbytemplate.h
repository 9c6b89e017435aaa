#pragma once

#include "office/word/gridtable.h"
#include "util/files/outputfile.h"

#include <functional>

class WordBookmarks;

// Documents from a Word template, whose bookmarks name what goes where. The template may be a bare
// file name. These functions tell the user of every failure themselves, and a file that was there
// is then as it was.

struct WordTemplateOptions {
    WordTableRows subTables = {};
    bool openAfter = false;
};

/// Makes the document of one record. Returns the file that was written, or an empty text.
QString ExportToWordByTemplate(const SourceRecord& record, const QString& templateName,
                               const OutputFile& file, const WordTemplateOptions& options = {});

/// Makes one file with a copy of the template for each record, each beginning on a new page.
/// Returns the file that was written, or an empty text.
QString ExportPagesToWordByTemplate(const RowSource& source, const QString& templateName,
                                    const OutputFile& file,
                                    const WordTemplateOptions& options = {});

/// Makes a file for each record, at the path that `fileOf` gives; repeated paths are numbered. Asks
/// once whether existing files may be replaced, and otherwise leaves their records out. Returns
/// false after a failure, which ends the run; the documents made so far stay.
[[nodiscard]] bool ExportEachToWordByTemplate(
    const RowSource& source, const QString& templateName,
    const std::function<QString(const SourceRecord&)>& fileOf, WordTableRows subTables = {});

/// Fills the bookmarks from the record and returns what they name in vain (see `FilledTemplate`).
/// Throws when the database can't be read.
QStringList FillWordBookmarks(WordBookmarks& bookmarks, const SourceRecord& record,
                              WordTableRows subTables);
