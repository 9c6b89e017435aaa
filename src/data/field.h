#pragma once

#include "data/jet/resultcolumn.h"

#include <QString>
#include <QVariant>

class Recordset;

/// One column of a recordset. Its functions work on the recordset's current row. It exists as long
/// as the recordset.
class Field {
public:
    QString Name() const;
    int Type() const;
    int DefinedSize() const;
    /// Returns the column's description, with the table and field that it shows.
    Jet::ResultColumn Column() const;

    /// Returns Empty when there is no current row.
    QVariant Value() const;
    /// Converts the value to the field's type and starts an edit. Throws when the value can't be
    /// converted; nothing has changed then.
    void SetValue(const QVariant& value);
    /// Displays a value until the row is saved or its edit ends, without ever saving it. This is
    /// for fields of a joined table, whose values depend on the foreign key in the row.
    void Show(const QVariant& value);
    /// Returns the value that was read from the database, whatever was assigned since. Null for a
    /// new row.
    QVariant OriginalValue() const;
    /// Returns whether a value was assigned during the present edit, even the same one or Null.
    bool IsAssigned() const;
    /// Returns whether saving the row would change this field.
    bool IsChanged() const;
    /// Marks the assigned value as one from the program, such as a default, and not from the user.
    /// The next `SetValue` or the end of the edit removes the mark.
    void MarkAutomatic();
    bool IsAutomatic() const;

    /// Supports "ISAUTOINCREMENT" (a bool), "BASETABLENAME" and "BASECOLUMNNAME" (both empty for
    /// calculated fields). Returns Empty for any other name.
    QVariant Property(const QString& name) const;
    /// Returns whether a value can be assigned in the current row or, without one, in a new row.
    bool Writable() const;

    // These read and write long values in pieces.

    /// Returns the size of the value in bytes. The next `GetChunk` starts at the beginning again.
    qint64 ActualSize();
    /// Returns the next piece: bytes of a picture, or characters of a long text. The end is reached
    /// when it returns Null or less than `size`.
    QVariant GetChunk(int size);
    /// The first call replaces the value, and later ones append to it.
    void AppendChunk(const QVariant& piece);

private:
    friend class Recordset;
    Field(Recordset* recordset, int index) : m_recordset(recordset), m_index(index) {}

    /// Starts again at the first piece when another row or another edit has begun.
    void StartPieces();

    Recordset* m_recordset;
    int m_index;
    quint64 m_stay = 0;  ///< value of `Recordset::Private::stay` when the pieces began
    QVariant m_whole;    ///< the value that `GetChunk` returns in pieces
    qsizetype m_readTo = 0;
    bool m_isAppending = false;
};
