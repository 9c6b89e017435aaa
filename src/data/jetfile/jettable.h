#pragma once

#include "data/jetfile/jetfile.h"
#include "data/sqlite/storedvalue.h"

#include <array>

/// The code of the type "big number", which libmdb doesn't know.
constexpr int jetBigNumber = 0x13;

struct JetColumn {
    QString name;
    int type = 0;  ///< libmdb's code, such as MDB_TEXT
    int size = 0;  ///< of a text, in characters
    bool counter = false;
    bool required = false;
    /// The engine calculates the value by a formula and stores it in a form of its own.
    bool calculated = false;
    QString defaultValue;  ///< an expression of Jet
};

struct JetIndex {
    QString name;
    bool unique = false;
    bool primary = false;
    std::vector<std::pair<int, bool>> columns;  ///< the column's number, and whether it descends
};

/// One table of a `JetFile`. Don't read another table between two rows.
class JetTable {
public:
    JetTable(JetFile& file, MdbCatalogEntry& entry);
    Q_DISABLE_COPY_MOVE(JetTable)

    const QString& Name() const { return m_name; }
    const std::vector<JetColumn>& Columns() const { return m_columns; }
    std::vector<JetIndex> Indexes() const;
    /// Returns the number of rows that the engine has counted. After a crash that can be 0.
    qint64 RowCount() const { return m_table->num_rows; }
    /// Returns the last value that the counter has given out.
    qint64 LastCounter() const { return m_lastCounter; }

    /// Returns false behind the last row, after which the first one comes again. Throws when a row
    /// can't be read or rows are missing.
    bool NextRow();
    void Rewind();
    /// Returns a value of the row as this program's files store it.
    StoredValue Value(int column);

private:
    /// A row keeps the form that the table had when it was written, so columns that were added
    /// later are missing in it. libmdb takes other bytes for their values, or drops the row.
    /// So it is given only the columns that are there.
    void SetForm(int columnsWritten);
    bool ReadPage();
    void ReadRow(int start, size_t size);
    StoredValue Number(const MdbField& field, int type);
    QByteArray LongValue(MdbColumn& column, const MdbField& field);
    [[noreturn]] void RefuseDamaged() const;

    struct Closer {
        void operator()(MdbTableDef* table) const { mdb_free_tabledef(table); }
        void operator()(GPtrArray* list) const { g_ptr_array_free(list, TRUE); }
    };

    JetFile& m_file;
    QString m_name;
    std::unique_ptr<MdbTableDef, Closer> m_table;
    std::vector<JetColumn> m_columns;
    qint64 m_lastCounter = 0;

    int m_row = 0;
    int m_rowsOnPage = 0;
    qint64 m_rowsRead = 0;
    int m_columnsWritten = -1;
    MdbTableDef m_form = {};
    std::unique_ptr<GPtrArray, Closer> m_formColumns;
    std::vector<MdbField> m_formFields;
    std::vector<const MdbField*> m_fields;  ///< for each column; null when the row has none
    std::array<char, MDB_PGSIZE> m_piece = {};
};
