#include "data/field.h"

#include "data/recordsetprivate.h"
#include "util/values/value.h"

#include <utility>

using namespace Qt::StringLiterals;

Jet::ResultColumn Field::Column() const {
    const RowColumns& columns = m_recordset->d->Columns();
    return size_t(m_index) < columns.size() ? columns[m_index] : Jet::ResultColumn();
}

QString Field::Name() const {
    return Column().name;
}

int Field::Type() const {
    return Column().type;
}

int Field::DefinedSize() const {
    return Column().size;
}

QVariant Field::Value() const {
    return m_recordset->d->Value(m_index);
}

void Field::SetValue(const QVariant& value) {
    m_isAppending = false;
    m_recordset->d->SetValue(m_index, value);
}

void Field::Show(const QVariant& value) {
    m_recordset->d->ShowValue(m_index, value);
}

QVariant Field::OriginalValue() const {
    return m_recordset->d->OriginalValue(m_index);
}

bool Field::IsAssigned() const {
    return m_recordset->d->pending.changes.contains(m_index);
}

bool Field::IsChanged() const {
    return m_recordset->d->IsChanged(m_index);
}

void Field::MarkAutomatic() {
    m_recordset->d->pending.automatic.insert(m_index);
}

bool Field::IsAutomatic() const {
    return m_recordset->d->pending.automatic.contains(m_index);
}

QVariant Field::Property(const QString& name) const {
    if (name == u"ISAUTOINCREMENT")
        return Column().counter;
    if (name == u"BASETABLENAME")
        return Column().table;
    if (name == u"BASECOLUMNNAME")
        return Column().field;
    return Values::Empty();
}

bool Field::Writable() const {
    return m_recordset->d->IsWritable(m_index);
}

qint64 Field::ActualSize() {
    StartPieces();
    m_readTo = 0;
    m_whole = Value();
    if (m_whole.typeId() == QMetaType::QByteArray)
        return m_whole.toByteArray().size();
    if (m_whole.typeId() == QMetaType::QString)
        return m_whole.toString().size() * qint64(sizeof(QChar));
    return Values::HasValue(m_whole) ? DefinedSize() : 0;
}

QVariant Field::GetChunk(int size) {
    StartPieces();
    if (m_readTo == 0 && !m_whole.isValid())
        m_whole = Value();
    QVariant piece = Values::Null();
    qsizetype left = 0;
    const auto cut = [&](const auto& whole) {
        left = whole.size() - m_readTo;
        if (left > 0)
            piece = whole.mid(m_readTo, size);
    };
    if (m_whole.typeId() == QMetaType::QByteArray)
        cut(m_whole.toByteArray());
    else
        cut(m_whole.toString());

    m_readTo = left > 0 ? m_readTo + size : 0;
    // The call after the last piece returns Null, and the one after that starts again.
    if (left <= size)
        m_whole = left > 0 ? Values::Null() : Values::Empty();
    return piece;
}

void Field::AppendChunk(const QVariant& piece) {
    StartPieces();
    if (m_isAppending)
        m_recordset->d->Append(m_index, piece);
    else
        SetValue(piece);
    m_isAppending = true;
}

void Field::StartPieces() {
    if (std::exchange(m_stay, m_recordset->d->stay) == m_recordset->d->stay)
        return;
    m_whole = Values::Empty();
    m_readTo = 0;
    m_isAppending = false;
}
