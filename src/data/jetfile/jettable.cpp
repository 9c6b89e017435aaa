/*
 * Reads the rows of one Jet table through libmdb and turns their fields into StoredValue. The
 * constructor loads the definition, NextRow walks through pages and rows, and ReadRow splits a row
 * into fields, which Value converts on demand. These fields are shared state that the next row
 * overwrites, so values must be taken before NextRow is called again. ReadPage renews the time
 * limit with each page, compares the rows read with the table's own count at the end and rewinds,
 * so that the same object can be read once more.
 */
#include "data/jetfile/jettable.h"

#include "util/values/date.h"

#include <charconv>
#include <cmath>
#include <cstring>

using namespace Qt::StringLiterals;

namespace {

MdbColumn& ColumnOf(const MdbTableDef& table, int column) {
    return *static_cast<MdbColumn*>(g_ptr_array_index(table.columns, column));
}

QString PropertyOf(const MdbColumn& column, const char* name) {
    return QString::fromUtf8(mdb_col_get_prop(&column, name));
}

// Text sizes come in bytes. Jet 3 uses one byte for a character and later formats two, so 100
// bytes are 50 characters there. Other types get 0. A property that isn't set reads as an empty
// text, so the column is then neither required nor calculated.
JetColumn Describe(const MdbColumn& column, bool isJet3) {
    return {.name = QString::fromUtf8(column.name),
            .type = column.col_type,
            .size = column.col_type == MDB_TEXT ? column.col_size / (isJet3 ? 1 : 2) : 0,
            .counter = column.col_type == MDB_LONGINT && column.is_long_auto,
            .required = PropertyOf(column, "Required") == u"yes",
            .calculated = !PropertyOf(column, "Expression").isEmpty(),
            .defaultValue = PropertyOf(column, "DefaultValue")};
}

/// Returns the number whose shortest decimal form is the same, so that 0.1 stays 0.1.
double Widened(float number) {
    // A plain cast would make 0.10000000149011612 of the float 0.1. Going through its shortest
    // text gives the double 0.1.
    std::array<char, 32> text;
    const char* end = std::to_chars(text.data(), text.data() + text.size(), number).ptr;
    double wide = number;
    std::from_chars(text.data(), end, wide);
    return wide;
}

/// Before 1899-12-30, the days of Jet count backwards and the time forwards.
double DayNumber(double jetDate) {
    // For -1.25 the day is -1 and the time 0.25, so the result is -1 + 0.25 = -0.75, which is
    // 1899-12-29 06:00. Later dates keep their value apart from the rounding, and infinity and NaN
    // skip it.
    const double day = std::trunc(jetDate);
    const double linear = day + std::abs(jetDate - day);
    return std::isfinite(linear) ? Values::RoundToSecond(linear) : linear;
}

qint64 BigNumber(void* bytes) {
    // The low half goes through quint32 so that its top bit doesn't spread over the high half:
    // 0xFFFFFFFF below a high half of 0 is 4294967295, not -1.
    return qint64(quint64(quint32(mdb_get_int32(bytes, 0))) |
                  quint64(quint32(mdb_get_int32(bytes, 4))) << 32);
}

// The fewest bytes that a field must have before Number reads it. The default of 8 covers money,
// doubles, dates and big numbers.
int SizeOf(int type) {
    switch (type) {
        case MDB_BYTE:
            return 1;
        case MDB_INT:
            return 2;
        case MDB_LONGINT:
        case MDB_FLOAT:
            return 4;
        case MDB_REPID:
            return 16;
        case MDB_NUMERIC:
            return 17;
        default:
            return 8;
    }
}

}  // namespace

JetTable::JetTable(JetFile& file, MdbCatalogEntry& entry)
    : m_file(file), m_name(QString::fromUtf8(entry.object_name)) {
    JetFile::AllowTenSeconds();
    m_table.reset(mdb_read_table(&entry));
    if (!m_table)
        RefuseDamaged();
    // The table's own page is in the buffer now, with its last counter behind the number of rows.
    MdbHandle& handle = file.Handle();
    // Must be read before mdb_read_columns, which can load other pages into the same buffer.
    m_lastCounter = qint32(mdb_pg_get_int32(&handle, handle.fmt->tab_num_rows_offset + 4));
    if (!mdb_read_columns(m_table.get()))
        RefuseDamaged();
    mdb_read_indices(m_table.get());
    for (int column = 0; column < int(m_table->num_cols); ++column)
        m_columns.push_back(Describe(ColumnOf(*m_table, column), file.IsJet3()));
    m_fields.resize(m_columns.size());
}

std::vector<JetIndex> JetTable::Indexes() const {
    // The other half of a relation, which belongs to another table.
    constexpr int foreignKey = 2;
    std::vector<JetIndex> indexes;
    for (guint i = 0; m_table->indices && i < m_table->indices->len; ++i) {
        const auto& index = *static_cast<MdbIndex*>(g_ptr_array_index(m_table->indices, i));
        if (index.index_type == foreignKey || index.num_keys == 0)
            continue;
        // A primary key counts as unique by its type, whether or not it carries the flag.
        JetIndex& found = indexes.emplace_back(
            JetIndex{.name = QString::fromUtf8(index.name),
                     .unique = index.index_type == 1 || (index.flags & MDB_IDX_UNIQUE),
                     .primary = index.index_type == 1});
        // libmdb counts key columns from 1 and the list here from 0, so key column 3 becomes 2.
        // The second value tells whether the order is descending.
        for (guint key = 0; key < index.num_keys; ++key)
            found.columns.emplace_back(index.key_col_num[key] - 1,
                                       index.key_col_order[key] == MDB_DESC);
    }
    return indexes;
}

bool JetTable::NextRow() {
    // The row was moved or deleted. A moved one is read in its new place.
    constexpr int isGone = 0x4000;
    constexpr int placeMask = 0x1fff;
    while (true) {
        if (m_row >= m_rowsOnPage && !ReadPage())
            return false;
        // A page can be without rows. The next one is tried then, instead of ending the table.
        if (m_row >= m_rowsOnPage)
            continue;
        int start = 0;
        size_t size = 0;
        const bool isFound = mdb_find_row(&m_file.Handle(), m_row++, &start, &size) == 0;
        // Asked before the checks below, so that a row that is gone isn't taken for damage when
        // nothing is left of it.
        if (start & isGone)
            continue;
        if (!isFound || size == 0)
            RefuseDamaged();
        // The bits above the mask are marks and not part of the place: 0x8123 begins at 0x0123.
        ReadRow(start & placeMask, size);
        ++m_rowsRead;
        return true;
    }
}

void JetTable::Rewind() {
    mdb_rewind_table(m_table.get());
    m_row = 0;
    m_rowsOnPage = 0;
    m_rowsRead = 0;
}

bool JetTable::ReadPage() {
    JetFile::AllowTenSeconds();
    MdbHandle& handle = m_file.Handle();
    m_row = 0;
    m_rowsOnPage = 0;
    if (!mdb_read_next_dpg(m_table.get())) {
        // libmdb takes a page that it can't read for the end of the table.
        if (m_rowsRead < RowCount())
            RefuseDamagedFile(u"в таблице \"%1\" осталось записей: %2 из %3"_s.arg(
                m_name, QString::number(m_rowsRead), QString::number(RowCount())));
        // Comes after the check, since it sets m_rowsRead to 0. The next call of NextRow starts
        // with the first page again.
        Rewind();
        // No further page will renew the limit, and what the caller does next may take longer.
        JetFile::AllowAnyTime();
        return false;
    }
    m_rowsOnPage = mdb_pg_get_int16(&handle, handle.fmt->row_count_offset);
    return true;
}

// A row holds only the columns that the table had when it was written. This makes a copy of the
// definition with just those, so that mdb_crack_row splits the row correctly. With 3 columns
// written, the column numbered 3 is left out and its entry in m_fields is null, which Value treats
// as Null.
void JetTable::SetForm(int columnsWritten) {
    m_columnsWritten = columnsWritten;
    m_form = *m_table;
    m_formColumns.reset(g_ptr_array_new());
    m_form.columns = m_formColumns.get();
    m_form.num_var_cols = 0;
    // Has room for all columns from the start, because m_fields points into it and growing would
    // break these pointers.
    m_formFields.assign(m_columns.size(), {});
    for (int column = 0; column < int(m_columns.size()); ++column) {
        MdbColumn& each = ColumnOf(*m_table, column);
        m_fields[column] = nullptr;
        if (each.col_num >= columnsWritten)
            continue;
        m_fields[column] = &m_formFields[m_formColumns->len];
        g_ptr_array_add(m_formColumns.get(), &each);
        m_form.num_var_cols += each.is_fixed ? 0 : 1;
    }
    m_form.num_cols = m_formColumns->len;
}

void JetTable::ReadRow(int start, size_t size) {
    MdbHandle& handle = m_file.Handle();
    // A row begins with its number of columns, in one byte in Jet 3 and in two later. The form is
    // rebuilt only when this number differs from that of the row before.
    const int columnsWritten =
        m_file.IsJet3() ? mdb_pg_get_byte(&handle, start) : mdb_pg_get_int16(&handle, start);
    if (columnsWritten != m_columnsWritten)
        SetForm(columnsWritten);
    if (m_form.num_cols > 0 && mdb_crack_row(&m_form, start, size, m_formFields.data()) < 0)
        RefuseDamaged();
}

StoredValue JetTable::Value(int column) {
    const MdbField* field = m_fields[column];
    MdbColumn& definition = ColumnOf(*m_table, column);
    // A column that is newer than the row has no field and counts as Null, or as 0 if it is a
    // yes/no column. Yes is -1.
    const bool isNull = !field || field->is_null;
    // Yes/no has no other value than this mark.
    if (definition.col_type == MDB_BOOL)
        return qint64(isNull ? 0 : -1);
    if (isNull)
        return nullptr;
    const auto* bytes = static_cast<const char*>(field->value);
    switch (definition.col_type) {
        case MDB_TEXT:
            return m_file.Text(bytes, field->siz);
        case MDB_BINARY:
            return QByteArray(bytes, field->siz);
        case MDB_OLE:
            return LongValue(definition, *field);
        case MDB_MEMO: {
            const QByteArray text = LongValue(definition, *field);
            return m_file.Text(text.constData(), text.size());
        }
        default:
            return Number(*field, definition.col_type);
    }
}

StoredValue JetTable::Number(const MdbField& field, int type) {
    // The reads below go by the type and not by `siz`, so a shorter field would take in bytes that
    // aren't its own.
    if (field.siz < SizeOf(type))
        RefuseDamaged();
    // libmdb hands over strings that the caller must free, so the text is copied first.
    const auto text = [](char* made) {
        const QString text = QString::fromLatin1(made);
        g_free(made);
        return text;
    };
    switch (type) {
        case MDB_BYTE:
            return qint64(mdb_get_byte(field.value, 0));
        case MDB_INT:
            // The cast to qint16 brings back the sign: 0xFFFF is -1.
            return qint64(qint16(mdb_get_int16(field.value, 0)));
        case MDB_LONGINT:
            return qint64(qint32(mdb_get_int32(field.value, 0)));
        case jetBigNumber:
            return BigNumber(field.value);
        case MDB_MONEY:
            // Money is stored in ten-thousandths, so 12500 is 1.25.
            return double(BigNumber(field.value)) / 10000;
        case MDB_FLOAT:
            return Widened(mdb_get_single(field.value, 0));
        case MDB_DOUBLE:
            return mdb_get_double(field.value, 0);
        case MDB_DATETIME:
            return DayNumber(mdb_get_double(field.value, 0));
        case MDB_REPID:
            return u'{' + text(mdb_uuid_to_string_fmt(field.value, 0, MDB_NOBRACES_4_2_2_2_6)) +
                   u'}';
        case MDB_NUMERIC: {
            // `colnum` counts within the form, which can have fewer columns than the table, so
            // m_table could give the scale of another column.
            const MdbColumn& column = ColumnOf(m_form, field.colnum);
            return text(mdb_numeric_to_string(&m_file.Handle(), field.start, column.col_scale,
                                              column.col_prec))
                .toDouble();
        }
        default:
            return nullptr;
    }
}

QByteArray JetTable::LongValue(MdbColumn& column, const MdbField& field) {
    if (field.siz == 0)
        return {};
    if (field.siz < MDB_MEMO_OVERHEAD)
        RefuseDamaged();
    std::array<char, MDB_MEMO_OVERHEAD> head;
    std::memcpy(head.data(), field.value, head.size());
    // The two top bits don't belong to the length: 0x80000005 means 5 bytes.
    const qsizetype size = mdb_get_int32(head.data(), 0) & 0x3fffffff;

    MdbHandle& handle = m_file.Handle();
    // libmdb keeps its place within the long value in the column itself and writes each piece to
    // bind_ptr, so these must be set before the first read.
    column.cur_value_start = field.start;
    column.cur_value_len = field.siz;
    column.bind_ptr = m_piece.data();
    QByteArray value;
    size_t piece = mdb_ole_read(&handle, &column, head.data(), m_piece.size());
    while (piece > 0) {
        value.append(m_piece.data(), qsizetype(piece));
        // Also ends a value whose pieces lead back to each other.
        piece = value.size() < size ? mdb_ole_read_next(&handle, &column, head.data()) : 0;
    }
    // Refuses values that end too early as well as those that overshoot, such as two pieces of 6
    // bytes for a size of 10.
    if (value.size() != size)
        RefuseDamaged();
    return value;
}

void JetTable::RefuseDamaged() const {
    RefuseDamagedFile(u"таблица \"%1\""_s.arg(m_name));
}
