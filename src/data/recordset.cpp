#include "data/recordset.h"

#include "data/backend.h"
#include "data/connection.h"
#include "data/recordsetprivate.h"
#include "data/rows/keysetrows.h"
#include "data/rows/listrows.h"
#include "data/rows/queryreader.h"
#include "data/rows/snapshotrows.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

Recordset::Recordset(QObject* parent) : QObject(parent), d(std::make_unique<Private>(this)) {}

Recordset::~Recordset() = default;

// Opening.

Recordset::Location Recordset::CursorLocation() const {
    return d->origin.location;
}

void Recordset::SetCursorLocation(Location location) {
    d->origin.location = location;
}

void Recordset::Open(const QString& source, Connection& connection, CursorType cursor,
                     LockType lock) {
    if (!d->MayLeave())
        return;
    const bool wasOpen = GetState() == IsOpen;
    d->Drop();
    d->appended.clear();
    d->origin = {d->origin.location, cursor, lock, source, &connection, connection.Session()};
    try {
        d->Show(d->Load());
    } catch (...) {
        if (wasOpen)
            Q_EMIT AllChanged();
        throw;
    }
    Q_EMIT AllChanged();
}

std::shared_ptr<RowStore> Recordset::Private::Load() {
    try {
        const ReadLock lock(*origin.connection);
        auto reader = origin.connection->GetBackend().NewReader(origin.source);
        if (origin.location == ClientSide)
            return std::make_shared<ListRows>(reader->Columns(), reader->AllRows());
        const bool readOnly = origin.lock == ReadOnlyLock;
        const bool fixed = origin.cursor == ForwardOnly || origin.cursor == Static ||
                           (readOnly && origin.cursor != Keyset);
        if (!fixed && reader->IsKeyed())
            return std::make_shared<KeysetRows>(std::move(reader), readOnly);
        return std::make_shared<SnapshotRows>(std::move(reader));
    } catch (DbError& error) {
        error.SetSql(origin.source);
        throw;
    }
}

void Recordset::Private::Show(std::shared_ptr<RowStore> shown) {
    RowOrder arranged = Arrange(*shown, filter, sort);
    if (rows)
        rows->Detach(this);
    rows = std::move(shown);
    rows->Attach(this);
    order = std::move(arranged);
    // The first rows may have been deleted.
    place = order.PlaceAt(1);
    EndEdit();
}

void Recordset::Private::Drop() {
    if (rows)
        rows->Detach(this);
    rows.reset();
    order = {};
    place = AfterLast;
    filter.clear();
    sort.clear();
    origin.connection = nullptr;
    EndEdit();
}

void Recordset::AppendField(const QString& name, int type, int size) {
    if (GetState() == IsOpen)
        throw DbError(DbError::Kind::Other, u"Поля добавляются только в закрытый набор записей."_s);
    if (FindColumn(d->appended, name) >= 0)
        throw DbError(DbError::Kind::Other, u"Поле '%1' уже есть в наборе записей."_s.arg(name));
    d->Drop();
    d->origin.source.clear();
    d->appended.push_back({.name = name, .type = type, .size = size});
}

void Recordset::Open() {
    if (!d->MayLeave())
        return;
    if (d->appended.empty())
        throw DbError(DbError::Kind::Other, u"В наборе записей нет ни одного поля."_s);
    d->Drop();
    d->Show(std::make_shared<ListRows>(d->appended));
    Q_EMIT AllChanged();
}

void Recordset::Close() {
    if (!d->rows || !d->MayLeave())
        return;
    d->Drop();
    Q_EMIT AllChanged();
}

void Recordset::Requery() {
    // A list in memory has no query that could run again.
    if (!d->Settle() || !ActiveConnection())
        return;
    d->Show(d->Load());
    Q_EMIT AllChanged();
}

bool Recordset::IsUpToDate() const {
    // With a filter or sort of its own, the recordset may depend on fields that the query itself
    // does not use.
    return d->IsOpen() && d->filter.isEmpty() && d->sort.isEmpty() && d->rows->IsUpToDate();
}

int Recordset::GetState() const {
    return d->IsOpen() ? IsOpen : Closed;
}

QString Recordset::Source() const {
    return d->origin.source;
}

Connection* Recordset::ActiveConnection() const {
    return d->origin.session.expired() ? nullptr : d->origin.connection;
}

void Recordset::Disconnect() {
    if (d->origin.location == ClientSide)
        d->origin.connection = nullptr;
}

std::unique_ptr<Recordset> Recordset::Clone() const {
    auto clone = std::make_unique<Recordset>();
    clone->d->origin = d->origin;
    clone->d->appended = d->appended;
    if (d->IsOpen())
        clone->d->Show(d->rows);
    return clone;
}

// The current row.

bool Recordset::Bof() const {
    return !d->IsOpen() ||
           (d->pending.mode != NewRow && (d->place == BeforeFirst || d->order.Count() == 0));
}

bool Recordset::Eof() const {
    return !d->IsOpen() ||
           (d->pending.mode != NewRow && (d->place == AfterLast || d->order.Count() == 0));
}

void Recordset::MoveFirst() {
    SetAbsolutePosition(1);
}

void Recordset::MoveLast() {
    if (d->Settle())
        d->GoToPosition(d->order.Count());
}

void Recordset::MoveNext() {
    Move(1);
}

void Recordset::MovePrevious() {
    Move(-1);
}

void Recordset::Move(qint64 count) {
    if (count == 0 || !d->Settle())
        return;
    const qint64 place = d->place;
    qint64 position = 0;
    if (place == AfterLast)
        position = d->order.Count() + 1;
    else if (place != BeforeFirst)
        position = d->order.Position(place);
    // The place of a deleted row counts as the row behind it.
    if (count > 0 && place >= 0 && !d->order.HasRow(place))
        --position;
    d->GoToPosition(position + count);
}

qint64 Recordset::RecordCount() const {
    if (!d->IsOpen())
        return 0;
    return d->origin.cursor == ForwardOnly ? -1 : d->order.Count();
}

qint64 Recordset::AbsolutePosition() const {
    return d->Position();
}

void Recordset::SetAbsolutePosition(qint64 position) {
    if (position != Unknown && d->Settle())
        d->GoToPosition(position == AfterLast ? d->order.Count() + 1 : position);
}

qint64 Recordset::Private::Position() const {
    if (!IsOpen() || pending.mode == NewRow)
        return Unknown;
    if (place < 0)
        return place;
    return order.HasRow(place) ? order.Position(place) : qint64(Unknown);
}

void Recordset::Private::GoToPosition(qint64 position) {
    if (position < 1)
        GoTo(BeforeFirst);
    else
        GoTo(position > order.Count() ? qint64(AfterLast) : order.PlaceAt(position));
}

void Recordset::Private::GoTo(qint64 newPlace) {
    const qint64 from = Position();
    place = newPlace;
    ++stay;
    const qint64 to = Position();
    if (from != to)
        Q_EMIT q->CurrentRowChanged(from, to);
}

// Fields.

int Recordset::FieldCount() const {
    return int(d->Columns().size());
}

Field& Recordset::Fields(int index) {
    if (index < 0 || index >= FieldCount())
        throw DbError::NoField(QString::number(index));
    auto& fields = d->fields;
    if (fields.size() <= size_t(index))
        fields.resize(index + 1);
    if (!fields[index])
        fields[index].reset(new Field(this, index));
    return *fields[index];
}

Field& Recordset::Fields(const QString& name) {
    const int index = FieldIndex(name);
    if (index < 0)
        throw DbError::NoField(name);
    return Fields(index);
}

int Recordset::FieldIndex(const QString& name) const {
    return FindColumn(d->Columns(), name);
}

QVariant Recordset::ValueAt(qint64 position, int field) const {
    if (!d->IsOpen() || position < 1 || position > d->order.Count() || field >= FieldCount())
        return Values::Empty();
    const qint64 place = d->order.PlaceAt(position);
    if (place == d->place && d->pending.mode == EditInProgress)
        return d->Value(field);
    const PackedRow row = d->RowAt(place);
    return row.IsGone() ? Values::Empty() : d->rows->Value(row, field);
}

QVariant Recordset::BookmarkAt(qint64 position) const {
    if (!d->IsOpen() || position < 1 || position > d->order.Count())
        return Values::Null();
    return d->rows->Bookmark(d->order.Row(d->order.PlaceAt(position)));
}
