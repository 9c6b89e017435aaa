#pragma once

#include "data/jet/resultcolumn.h"

#include <QString>
#include <QVariant>

class Recordset;

/// One column of a recordset, seen at its current row. Lives as long as the recordset.
class Field {
public:
    QString Name() const;
    int Type() const;
    int DefinedSize() const;
    /// Returns the column's description, with the table and field that it shows.
    Jet::ResultColumn Column() const;

    /// Empty without a current row.
    QVariant Value() const;
    /// Converts to the field's type, or raises and changes nothing. Starts an edit.
    void SetValue(const QVariant& value);
    /// Shows a value until the row is written or its edit ends, and never writes it: a field that
    /// another table lends follows the key that the row is given.
    void Show(const QVariant& value);
    /// As read from the database, through any number of assignments; for a new row Null.
    QVariant OriginalValue() const;
    /// Returns whether the pending row was given a value here, be it the same one or Null.
    bool IsAssigned() const;
    /// Returns whether saving the pending row would store another value here.
    bool IsChanged() const;
    /// Notes that the pending value comes from the program, like a default, and not from the user.
    /// The next `SetValue` and the end of the edit remove the note.
    void MarkAutomatic();
    bool IsAutomatic() const;

    /// "ISAUTOINCREMENT" (a bool), "BASETABLENAME" and "BASECOLUMNNAME" (empty for calculated
    /// fields); Empty for any other name.
    QVariant Property(const QString& name) const;
    /// Whether a value can be set, in a new row or in the current one.
    bool Writable() const;

    // Long values in pieces.

    /// Bytes of the value. `GetChunk` then starts at the beginning again.
    qint64 ActualSize();
    /// In order, until Null or a short piece. Bytes of a picture, characters of a long text.
    QVariant GetChunk(int size);
    /// The first call replaces the value, later ones append.
    void AppendChunk(const QVariant& piece);

private:
    friend class Recordset;
    Field(Recordset* recordset, int index) : m_recordset(recordset), m_index(index) {}

    /// Another row, or another edit of this one: pieces begin anew.
    void StartPieces();

    Recordset* m_recordset;
    int m_index;
    quint64 m_stay = 0;  ///< the recordset's, when the pieces began
    QVariant m_whole;    ///< what `GetChunk` reads from
    qsizetype m_readTo = 0;
    bool m_isAppending = false;
};
