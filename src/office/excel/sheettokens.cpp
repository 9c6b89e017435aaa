/*
 * Replaces the bracketed tokens of a sheet by a record's data. The cells with brackets are listed
 * once, before anything is written, and `TokenFiller` works through that list, then through the
 * headers and footers. Tables insert and delete rows on the way, so `FollowRowsBelow` has to keep
 * the listed addresses in step with the sheet. Names that resolve to nothing are gathered from
 * both passes and returned once each.
 */
#include "office/excel/sheettokens.h"

#include "office/excel/sheetfiller.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int LastSearchedRow = 3000;
constexpr int LastSearchedColumn = 256;
/// That many empty cells end the search in a row, and that many empty rows in the sheet.
constexpr int EndingGap = 50;

struct TokenCell {
    CellAddress address;
    QString text;
};

std::vector<TokenCell> FindTokenCells(const Worksheet& sheet) {
    std::vector<TokenCell> found;
    // If row 10 is the last filled one, the search still looks at row 60 and ends before row 61.
    for (int row = 1, lastFilled = 0; row <= LastSearchedRow && row - lastFilled <= EndingGap;
         ++row) {
        int previousColumn = 0;
        for (const CellAddress cell : sheet.FilledCells(row)) {
            // After a cell in column 2, one in column 52 is still read, but one in column 53 ends
            // the row. A row whose first filled cell is beyond column 50 counts as empty, since
            // `lastFilled` isn't moved.
            if (cell.column - previousColumn > EndingGap || cell.column > LastSearchedColumn)
                break;
            previousColumn = cell.column;
            lastFilled = row;
            if (const QString text = sheet.Text(cell); text.contains(u'[') && text.contains(u']'))
                found.push_back({cell, text});
        }
    }
    return found;
}

CellValue ToCell(const PlaceholderValue& value) {
    if (value.column)
        return CellFormatOf(*value.column).ToCell(value.value);
    // Without a column, only a count is a number.
    if (value.value.typeId() == QMetaType::Int)
        return {value.value.toDouble()};
    return {value.text};
}

class TokenFiller {
public:
    TokenFiller(Worksheet& sheet, const SourceRecord& record, const SheetTableOptions& options)
        : m_sheet(sheet), m_resolver(record), m_options(options), m_cells(FindTokenCells(sheet)) {}

    QStringList Fill() {
        // Filling a cell may change the addresses of later ones, but never adds or removes
        // entries, so the loop and its references stay valid.
        for (const TokenCell& cell : m_cells) {
            // A table of rows may have been written over the cell meanwhile.
            if (m_sheet.Text(cell.address) == cell.text)
                FillCell(cell.address, cell.text);
        }
        m_sheet.EditHeadersAndFooters([this](const QString& text) { return FillMargin(text); });
        m_unresolved += m_resolver.Blanks();
        m_unresolved.removeDuplicates();
        return m_unresolved;
    }

private:
    /// The first token that stands for nothing ends the work on the cell.
    void FillCell(CellAddress cell, const QString& text) {
        // `done` is how far the original text has been dealt with, and `filled` is what replaces
        // that part. If `[Sum]` is 5 and `[Foo]` is unknown, "No. [Sum] of [Foo]" becomes "No. 5
        // of [Foo]".
        QString filled;
        qsizetype done = 0;
        while (const std::optional<BracketToken> token = FindNextBracketToken(text, done)) {
            const std::optional<Placeholder> found = m_resolver.ResolveToken(token->name);
            if (!found) {
                if (!token->name.isEmpty())
                    m_unresolved += token->name;
                break;
            }
            const QString written = text.sliced(token->start, token->end - token->start);
            filled += text.sliced(done, token->start - done);
            done = token->end;

            // The main table goes below the cell, so the rest of the text is still worked on. A
            // sub-table with rows starts in the cell itself and replaces its whole text; one
            // without rows just removes its token.
            if (const auto* rows = std::get_if<PlaceholderRows>(&*found)) {
                if (rows->isMainTable)
                    WriteMainTable(cell, *rows);
                else if (rows->rows.RowCount() > 0)
                    return WriteSubTable(cell, *rows);
            } else if (const auto& value = std::get<PlaceholderValue>(*found); value.IsPicture()) {
                // The picture isn't part of the cell's text, so nothing is added to `filled` and
                // the token disappears.
                WritePicture(cell, value);
            } else if (written == text) {
                // A token that fills the whole cell gives it a typed value, so a number stays a
                // number. With other text around it, the value is inserted as text.
                m_sheet.SetValue(cell, ToCell(value));
                return m_sheet.WidenForNumbers({cell, cell});
            } else {
                filled += value.text;
            }
        }
        filled += text.sliced(done);
        if (filled != text)
            m_sheet.SetValue(cell, {filled});
    }

    /// Fills a text above or below the pages, where only texts have a place.
    QString FillMargin(const QString& text) {
        QString filled;
        qsizetype done = 0;
        while (const std::optional<BracketToken> token = FindNextBracketToken(text, done)) {
            const std::optional<Placeholder> found = m_resolver.ResolveToken(token->name);
            const auto* value = found ? std::get_if<PlaceholderValue>(&*found) : nullptr;
            if (!value || value->IsPicture()) {
                m_unresolved += token->name;
                break;
            }
            filled += text.sliced(done, token->start - done);
            // In Excel's headers and footers "&" begins a formatting code, so "R&D" has to be
            // written as "R&&D". The template's own text is copied unchanged, which keeps its
            // codes working.
            filled += QString(value->text).replace(u"&"_s, u"&&"_s);
            done = token->end;
        }
        return filled + text.sliced(done);
    }

    void WritePicture(CellAddress cell, const PlaceholderValue& picture) {
        if (picture.column->IsPicture() && PlacePicture(m_sheet, cell, picture.value.toByteArray()))
            m_sheet.SetRowStyle(cell.row, {.vertical = CellStyle::Vertical::Top});
    }

    void WriteMainTable(CellAddress cell, const PlaceholderRows& rows) {
        // The table begins in the next row, and must not cover what the template has there.
        const int madeRow = rows.rows.RowCount() > 0 && !IsExcelRowEmpty(m_sheet, cell.row + 1);
        // Say the token is in row 5, row 6 has text, and there are 3 records without totals. The
        // made row moves the text to row 7; captions and records need 4 rows from row 6 on, so 3
        // more are inserted and the text ends in row 10. That is 1 + 3 = 4 rows further, as
        // `FollowRowsBelow` is told.
        m_sheet.InsertRows(cell.row + 1, madeRow);
        const FilledBlock block = FillExcelSheet(m_sheet, rows,
                                                 {.start = {cell.row + 1, 1},
                                                  .headers = true,
                                                  .footers = true,
                                                  .autoFit = m_options.autoFit,
                                                  .colorTotals = true,
                                                  .insertRows = true});
        FollowRowsBelow(cell.row, madeRow + block.shift);
    }

    void WriteSubTable(CellAddress cell, const PlaceholderRows& rows) {
        const FilledBlock block = FillExcelSheet(m_sheet, rows,
                                                 {.start = cell,
                                                  .headers = m_options.subTableHeaders,
                                                  .footers = m_options.subTableFooters,
                                                  .framed = true,
                                                  .autoFit = m_options.autoFit,
                                                  .insertRows = true});
        FollowRowsBelow(cell.row, block.shift);
    }

    // The shift can be negative: a single record without captions or totals adds no row, yet uses
    // up the empty one below it, which gives -1.
    void FollowRowsBelow(int row, int shift) {
        for (TokenCell& cell : m_cells) {
            if (cell.address.row > row)
                cell.address.row += shift;
        }
    }

    Worksheet& m_sheet;
    PlaceholderResolver m_resolver;
    const SheetTableOptions& m_options;
    std::vector<TokenCell> m_cells;
    QStringList m_unresolved;
};

}  // namespace

QStringList FillSheetTokens(Worksheet& sheet, const SourceRecord& record,
                            const SheetTableOptions& options) {
    return TokenFiller(sheet, record, options).Fill();
}

std::optional<BracketToken> FindNextBracketToken(const QString& text, qsizetype from) {
    // "].[" is tried before the closing bracket, so "[tblMain].[INN]" is one token, while "[a]
    // [b]" is two. The last bracket is optional: an unclosed token runs to the end of the text.
    static const QRegularExpression token(uR"(\[(?:\]\.\[|[^\]])*+\]?)"_s);
    const QRegularExpressionMatch match = token.match(text, from);
    if (!match.hasMatch())
        return {};
    return BracketToken{match.captured().remove(u'[').remove(u']'), match.capturedStart(),
                        match.capturedEnd()};
}
