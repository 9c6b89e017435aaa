/*
 * Packs the values of a row into one block of bytes and converts them back on demand. The
 * constructors write the cells one after another, and the reading methods use Cell, which steps
 * over all earlier cells to reach the wanted one. No offsets are stored, so a column takes longer
 * to reach the further right it stands. Callers must pass a valid column and rule out an empty row
 * with IsGone first.
 */
#include "data/rows/packedrow.h"

#include "data/sqlite/statement.h"
#include "data/sqlite/storedvalue.h"
#include "util/values/value.h"

#include <cstring>

namespace {

// A cell begins with its kind. A number follows with eight bytes, and a text or picture with its
// length and its bytes.
enum CellKind : char { NullCell, WholeCell, RealCell, TextCell, BytesCell };

template <class Number>
Number ReadNumber(const char* from) {
    Number number;
    // Cells follow each other without padding, so a number may lie at any address and has to be
    // copied, not read through a cast pointer.
    std::memcpy(&number, from, sizeof number);
    return number;
}

template <class Number>
char* WriteNumber(char* to, CellKind kind, Number number) {
    *to++ = kind;
    std::memcpy(to, &number, sizeof number);
    return to + sizeof number;
}

char* WriteBytes(char* to, CellKind kind, const void* bytes, qint32 size) {
    to = WriteNumber(to, kind, size);
    // SQLite returns a null pointer for an empty blob, and memcpy must not be given one even for
    // no bytes.
    if (size > 0)
        std::memcpy(to, bytes, size_t(size));
    return to + size;
}

constexpr qsizetype numberSize = 1 + sizeof(qint64);
// A number takes 1 + 8 = 9 bytes and the head of a text 1 + 4 = 5, so the text "abc" takes 8.
constexpr qsizetype headSize = 1 + sizeof(qint32);

qsizetype SizeOf(const char* cell) {
    switch (*cell) {
        case NullCell:
            return 1;
        case WholeCell:
        case RealCell:
            return numberSize;
        default:
            return headSize + ReadNumber<qint32>(cell + 1);
    }
}

}  // namespace

PackedRow::PackedRow(const Statement& statement, int columns) {
    sqlite3_stmt* from = statement.Handle();
    // The first pass only measures, so that the block is allocated once at its exact size. The
    // second pass relies on that size, so a new kind of cell has to be added to both.
    qsizetype size = 0;
    for (int i = 0; i < columns; ++i) {
        const int type = sqlite3_column_type(from, i);
        if (type == SQLITE_NULL)
            size += 1;
        else if (type == SQLITE_INTEGER || type == SQLITE_FLOAT)
            size += numberSize;
        else
            size += headSize + sqlite3_column_bytes(from, i);
    }
    m_bytes = QByteArray(size, Qt::Uninitialized);
    char* to = m_bytes.data();
    for (int i = 0; i < columns; ++i) {
        switch (sqlite3_column_type(from, i)) {
            case SQLITE_NULL:
                *to++ = NullCell;
                break;
            case SQLITE_INTEGER:
                to = WriteNumber(to, WholeCell, qint64(sqlite3_column_int64(from, i)));
                break;
            case SQLITE_FLOAT:
                to = WriteNumber(to, RealCell, sqlite3_column_double(from, i));
                break;
            case SQLITE_TEXT:
                to = WriteBytes(to, TextCell, sqlite3_column_text(from, i),
                                sqlite3_column_bytes(from, i));
                break;
            default:
                to = WriteBytes(to, BytesCell, sqlite3_column_blob(from, i),
                                sqlite3_column_bytes(from, i));
        }
    }
}

PackedRow::PackedRow(const std::vector<QVariant>& values) {
    const auto append = [this](const auto& stored) {
        using Type = std::decay_t<decltype(stored)>;
        char number[numberSize];
        if constexpr (std::is_same_v<Type, std::nullptr_t>) {
            m_bytes.append(char(NullCell));
        } else if constexpr (std::is_arithmetic_v<Type>) {
            // Numbers must be eight bytes wide here, because numberSize bytes are appended
            // whatever the type is.
            WriteNumber(number, std::is_integral_v<Type> ? WholeCell : RealCell, stored);
            m_bytes.append(number, numberSize);
        } else {
            constexpr bool isText = std::is_same_v<Type, QString>;
            QByteArray bytes;
            if constexpr (isText)
                bytes = stored.toUtf8();
            else
                bytes = stored;
            // The head uses only the first 5 bytes of the buffer.
            WriteNumber(number, isText ? TextCell : BytesCell, qint32(bytes.size()));
            m_bytes.append(number, headSize).append(bytes);
        }
    };
    // An empty list leaves the row gone, but a row of Nulls is not gone, since each Null takes one
    // byte.
    for (const QVariant& value : values)
        std::visit(append, ToStored(value));
}

const char* PackedRow::Cell(int column) const {
    const char* cell = m_bytes.constData();
    // With the cells Null, 7 and "abc", column 2 is reached by stepping over 1 and then 9 bytes,
    // and so begins at offset 10.
    for (; column > 0; --column)
        cell += SizeOf(cell);
    return cell;
}

QVariant PackedRow::Value(int column, int type) const {
    const char* cell = Cell(column);
    switch (*cell) {
        case NullCell:
            return Values::Null();
        case WholeCell:
            return FromStored(ReadNumber<qint64>(cell + 1), type);
        case RealCell:
            return FromStored(ReadNumber<double>(cell + 1), type);
        // Only stored numbers need the ADO type, since a number may also stand for a date or a
        // yes/no value.
        case TextCell:
            return QString::fromUtf8(cell + headSize, ReadNumber<qint32>(cell + 1));
        default:
            return QByteArray(cell + headSize, ReadNumber<qint32>(cell + 1));
    }
}

bool PackedRow::IsNull(int column) const {
    return *Cell(column) == NullCell;
}

qint64 PackedRow::Whole(int column) const {
    // The kind of the cell is not looked at, so the caller must rule out Null first, as SourceKey
    // does.
    return ReadNumber<qint64>(Cell(column) + 1);
}

double PackedRow::Number(int column) const {
    const char* cell = Cell(column);
    if (*cell == RealCell)
        return ReadNumber<double>(cell + 1);
    // Null, texts and bytes all give 0, so a caller that has to tell Null from 0 must ask IsNull.
    return *cell == WholeCell ? double(ReadNumber<qint64>(cell + 1)) : 0;
}

std::string_view PackedRow::Text(int column) const {
    const char* cell = Cell(column);
    if (*cell != TextCell)
        return {};
    // The view points into this row's block and must not be used after the block is gone. Null and
    // an empty text both give an empty view.
    return {cell + headSize, size_t(ReadNumber<qint32>(cell + 1))};
}
