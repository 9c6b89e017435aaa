#pragma once

#include "db/queries/rowsource.h"
#include "formats/workbook/worksheet.h"

/// How the tables of rows in a document look.
struct SheetTableOptions {
    bool autoFit = false;
    bool subTableHeaders = false;
    bool subTableFooters = false;
};

/// Replaces the tokens in brackets by the record's data, and returns what they name in vain (see
/// `FilledTemplate`). Tokens that stand for nothing stay in their cells. What is put in is never
/// searched for tokens again. Throws when the database can't be read.
QStringList FillSheetTokens(Worksheet& sheet, const SourceRecord& record,
                            const SheetTableOptions& options);

struct BracketToken {
    QString name;  ///< Without brackets: "[tblMain].[INN]" gives "tblMain.INN".
    qsizetype start;
    qsizetype end;  ///< Behind the closing bracket.
};
std::optional<BracketToken> FindNextBracketToken(const QString& text, qsizetype from);
