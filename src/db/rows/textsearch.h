#pragma once

#include <QString>
#include <QVariant>

class Recordset;

/// A search for a text in one field of the rows that a grid shows. The database picks the rows that
/// can match, so only those are read, and only rows of the recordset are ever found.
struct TextSearch {
    enum class Direction { All, Up, Down };

    QString field;
    /// A yes/no field is searched by "да" and "нет".
    QString text;
    /// Has no effect on a text with wildcards unless `useMask` is set.
    bool wholeField = false;
    bool matchCase = false;
    /// Reads the text as a pattern of `IsLike`.
    bool useMask = false;
    Direction direction = Direction::All;
    /// The edit mask of the field. A text that isn't a pattern is then also read as filters read
    /// it.
    QString editMask = {};

    bool Matches(const QVariant& value, int adoType) const;

    // Both return bookmarks, leave the current row where it is, and throw when rows can't be read.
    // The rows must be sorted and filtered by their query alone, as those of tables are.

    /// Returns the nearest match beside the current row, or Null. `All` goes down and round, and
    /// may end on the current row.
    QVariant FindNext(const Recordset& rows) const;
    /// Returns the first `limit` matches in the order of the rows: all of them, or those above or
    /// below the current row.
    QVariantList FindAll(const Recordset& rows, qsizetype limit) const;
};
