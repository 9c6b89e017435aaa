/*
 * Rewrites the cell references inside formulas without parsing the formulas as a whole.
 * ChangeReferences walks the matches of one regular expression, turns each reference into two
 * corners, lets a callback change them and writes them back, while the text between is copied as
 * it stands. ShiftFormula and CopyFormula supply the callbacks, for moved rows and for copied
 * cells, and ShiftRanges builds on the former. AbsoluteReference goes the other way and makes a
 * reference from a range.
 */
#include "formats/workbook/sheetformulas.h"

#include <QRegularExpression>

#include <functional>

using namespace Qt::StringLiterals;

namespace {

const QString LostReference = u"#REF!"_s;

/// One end of a reference. Whole columns have no row, and whole rows no column.
struct Corner {
    // Counts from 1; 0 means that the reference names no column.
    int column = 0;
    int row = 0;
    bool fixedColumn = false;
    bool fixedRow = false;

    // Each half is optional: "$B7" gives the fixed column 2 and the free row 7, while "C" gives
    // column 3 and row 0.
    static std::optional<Corner> FromText(const QString& text) {
        static const QRegularExpression form(uR"(^(?:(\$?)([A-Za-z]+))?(?:(\$?)(\d+))?$)"_s);
        const QRegularExpressionMatch parts = form.match(text);
        const Corner corner{GetExcelColumnNumber(parts.capturedView(2)),
                            parts.capturedView(4).toInt(), parts.capturedLength(1) > 0,
                            parts.capturedLength(3) > 0};
        // "ZZZ1" and "A9999999" lie outside the sheet, so they are names.
        if ((parts.capturedLength(2) > 0 && corner.column == 0) || corner.row > MaxSheetRows)
            return {};
        return corner;
    }

    // Parts that are 0 are left out, so whole columns and whole rows keep their short form.
    QString ToText() const {
        QString text;
        if (column > 0)
            text += (fixedColumn ? u"$"_s : QString()) + GetExcelColumnName(column);
        if (row > 0)
            text += (fixedRow ? u"$"_s : QString()) + QString::number(row);
        return text;
    }
};

struct Reference {
    QString sheet;  ///< Without quotes; empty for the formula's own sheet.
    Corner first;
    Corner last;
};

QString Unquoted(QString sheet) {
    // Drops the outer quotes and then halves the doubled ones, so 'It''s' becomes It's.
    if (sheet.startsWith(u'\''))
        return sheet.sliced(1, sheet.size() - 2).replace("''"_L1, "'"_L1);
    return sheet;
}

/// Matches a reference, or something that must be stepped over because it could hold a look-alike:
/// a text, a name, or a table's column in brackets.
const QRegularExpression& FormulaPiece() {
    // The alternatives are tried in order, and only the second fills the group `first`. Its branch
    // reset lets the three forms A1:B2, A:C and 1:5 share the names `first` and `last`. The
    // lookahead rejects "LOG10(", whose beginning looks like a cell, and the last alternative then
    // steps over the whole name. Possessive quantifiers keep a piece from being given back in part
    // and matched anew from its middle.
    static const QRegularExpression piece(
        uR"re(
        "(?:[^"]|"")*+"
      | (?:(?<sheet> '(?:[^']|'')++' | (?:\[\d+\])?[\w.]++(?::[\w.]++)? )!)?
        (?| (?<first>\$?[A-Za-z]{1,3}\$?\d+) (?::(?<last>\$?[A-Za-z]{1,3}\$?\d+))?
          | (?<first>\$?[A-Za-z]{1,3}) : (?<last>\$?[A-Za-z]{1,3})
          | (?<first>\$?\d+) : (?<last>\$?\d+) )
        (?![\w.(\[!])
      | '(?:[^']|'')*+'
      | (?<brackets>\[ (?:'.|[^\[\]]|(?&brackets))*+ \])
      | [\w.\\]++
    )re"_s,
        QRegularExpression::ExtendedPatternSyntaxOption |
            QRegularExpression::UseUnicodePropertiesOption);
    return piece;
}

/// `change` returns false for a reference that no longer points anywhere.
QString ChangeReferences(const QString& formula, const std::function<bool(Reference&)>& change) {
    QString result;
    qsizetype copied = 0;
    for (const QRegularExpressionMatch& piece : FormulaPiece().globalMatch(formula)) {
        // Skipped pieces aren't lost: `copied` stays where it is, so the next copy takes them
        // along.
        if (piece.capturedLength(u"first") == 0)
            continue;
        const bool isRange = piece.capturedLength(u"last") > 0;
        const auto first = Corner::FromText(piece.captured(u"first"));
        // A single cell has two equal corners, so the callbacks can treat it as a range.
        const auto last = isRange ? Corner::FromText(piece.captured(u"last")) : first;
        if (!first || !last)
            continue;

        // Copying up to `first` includes the sheet's name as it was written, so a lost reference
        // reads "Data!#REF!".
        result += QStringView(formula).sliced(copied, piece.capturedStart(u"first") - copied);
        copied = piece.capturedEnd();
        Reference reference{Unquoted(piece.captured(u"sheet")), *first, *last};
        if (!change(reference))
            result += LostReference;
        else if (isRange)
            result += reference.first.ToText() + u':' + reference.last.ToText();
        else
            result += reference.first.ToText();
    }
    return result + formula.sliced(copied);
}

// Returns false when the place leaves the sheet: row 3 moved by -3 would be 0. A missing or fixed
// part doesn't move and can't fail.
bool Move(int& place, bool fixed, int distance, int limit) {
    if (place == 0 || fixed)
        return true;
    place += distance;
    return place >= 1 && place <= limit;
}

}  // namespace

QString ShiftFormula(const QString& formula, const QString& ownSheet, const QString& shiftedSheet,
                     RowShift shift) {
    return ChangeReferences(formula, [&](Reference& reference) {
        const QString& sheet = reference.sheet.isEmpty() ? ownSheet : reference.sheet;
        // Whole columns have no row to shift, and references to other sheets stay. Names of sheets
        // are compared without regard to case, as Excel does.
        if (reference.first.row == 0 || sheet.compare(shiftedSheet, Qt::CaseInsensitive) != 0)
            return true;
        // A range may be written upside down, as in "A9:A2", but the span needs its upper row
        // first. The result is written back from top to bottom.
        const auto [top, bottom] = std::minmax(reference.first.row, reference.last.row);
        const auto rows = shift.Apply(RowShift::Span{top, bottom});
        if (rows) {
            reference.first.row = rows->first;
            reference.last.row = rows->last;
        }
        return rows.has_value();
    });
}

QString ShiftRanges(const QString& ranges, RowShift shift) {
    // Both sheet names are empty and therefore equal, so each range without a sheet name is
    // shifted. If row 4 is deleted, "A1:B2 D4" first becomes "A1:B2 #REF!" and then "A1:B2".
    QStringList shifted = ShiftFormula(ranges, {}, {}, shift).split(u' ', Qt::SkipEmptyParts);
    shifted.removeAll(LostReference);
    return shifted.join(u' ');
}

// Parts behind a dollar sign stay: "$A1+B$2" copied two rows down and one column to the right
// reads "$A3+C$2". One corner outside the sheet is enough to lose the whole reference.
QString CopyFormula(const QString& formula, int rows, int columns) {
    const auto move = [=](Corner& corner) {
        return Move(corner.row, corner.fixedRow, rows, MaxSheetRows) &&
               Move(corner.column, corner.fixedColumn, columns, MaxSheetColumns);
    };
    return ChangeReferences(formula, [&](Reference& reference) {
        return move(reference.first) && move(reference.last);
    });
}

QString AbsoluteReference(const QString& sheet, const CellRange& range) {
    const auto fixed = [](CellAddress cell) {
        return Corner{cell.column, cell.row, true, true}.ToText();
    };
    // The name is quoted in any case, which spares a test for spaces and other special characters.
    // Quotes inside it are doubled, the reverse of Unquoted.
    return u"'%1'!%2:%3"_s.arg(QString(sheet).replace("'"_L1, "''"_L1), fixed(range.first),
                               fixed(range.last));
}
