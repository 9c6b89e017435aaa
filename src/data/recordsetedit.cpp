#include "data/backend.h"
#include "data/connection.h"
#include "data/dberror.h"
#include "data/recordsetprivate.h"
#include "data/unansweredcommit.h"
#include "util/values/value.h"

#include <QScopeGuard>
#include <QScopedValueRollback>

#include <functional>

using namespace Qt::StringLiterals;

namespace {

DbError NoRow() {
    return {DbError::Kind::Other, u"Нет текущей записи."_s};
}

/// Compares strictly, so that a change of letter case alone is saved too. Null and Empty are the
/// same.
bool IsSame(const QVariant& left, const QVariant& right) {
    return Values::HasValue(left) ? left == right : !Values::HasValue(right);
}

}  // namespace

Recordset::Edit Recordset::EditMode() const {
    return d->pending.mode;
}

bool Recordset::Updatable() const {
    return d->IsOpen() && d->rows->IsUpdatable();
}

RecordsetGuard* Recordset::Guard() const {
    return d->guard;
}

void Recordset::SetGuard(RecordsetGuard* guard) {
    d->guard = guard;
}

void Recordset::Resync() {
    if (d->isSaving)
        throw DbError::Reentrance();
    if (!d->IsOpen() || d->pending.mode == NewRow || !d->order.HasRow(d->place))
        return;
    const bool isThere = d->ReadAnew();
    Q_EMIT RowChanged(AbsolutePosition());
    if (!isThere)
        throw DbError::RowGone();
}

void Recordset::AddNew() {
    if (!Updatable())
        throw DbError::ReadOnly();
    // Throws instead of doing nothing, since the caller would then assign his values to the row
    // that stayed current.
    if (!d->Settle())
        throw DbError(DbError::Kind::Other, u"Сначала сохраните или отмените изменения записи."_s);
    const qint64 from = AbsolutePosition();
    d->pending.mode = NewRow;
    ++d->stay;
    Q_EMIT CurrentRowChanged(from, Unknown);
}

void Recordset::Update() {
    if (d->pending.mode != NoEdit)
        d->Settle();
}

void Recordset::CancelUpdate() {
    if (d->isSaving)
        throw DbError::Reentrance();
    const Edit mode = d->pending.mode;
    d->EndEdit();
    if (mode == NewRow)
        Q_EMIT CurrentRowChanged(Unknown, AbsolutePosition());
    else if (mode == EditInProgress)
        Q_EMIT RowChanged(AbsolutePosition());
}

void Recordset::Delete() {
    if (d->pending.mode == NewRow)
        return CancelUpdate();
    if (d->isSaving)
        throw DbError::Reentrance();
    if (!Updatable())
        throw DbError::ReadOnly();
    if (!d->order.HasRow(d->place))
        throw NoRow();
    const std::shared_ptr<RowStore> rows = d->rows;
    const quint32 row = d->order.Row(d->place);
    rows->Delete(row);
    d->EndEdit();
    rows->Tell(RowEvent::Deleted, row);
}

bool Recordset::Private::MayLeave() {
    if (isSaving)
        throw DbError::Reentrance();
    // The guard may save the row through this recordset, which must not ask it again.
    if (pending.mode == NoEdit || !guard || isAsking)
        return true;
    const QScopedValueRollback asking(isAsking, true);
    return guard->MayLeaveRow();
}

bool Recordset::Private::Settle() {
    if (!MayLeave())
        return false;
    if (pending.mode != NoEdit)
        Save();
    return IsOpen();
}

void Recordset::Private::Save() {
    if (!IsOpen())
        throw DbError(DbError::Kind::Other, u"База данных закрыта, запись не сохранена."_s);
    if (pending.unanswered && CompleteUnansweredSave())
        return;
    const std::shared_ptr<RowStore> store = rows;
    const bool isNew = pending.mode == NewRow;
    ForgetUnchanged();
    // Works on copies, since the guard may look at the edit, and a failed save must leave it as it
    // was.
    RowChanges changes = pending.changes;
    const PackedRow read = pending.read;
    quint32 row = isNew ? 0 : order.Row(place);
    if (isNew || !changes.empty()) {
        const QScopedValueRollback saving(isSaving, true);
        const auto forget = qScopeGuard([this] { pending.written.reset(); });
        const auto before = [&] {
            if (guard && !isNew && !ReadAnew())
                throw DbError::RowGone();
            // The guard may refuse to replace what it has not seen. It does so once.
            for (auto& [column, seen] : pending.seen)
                seen = pending.read;
            const QScopedValueRollback preparing(isPreparing, isNew);
            if (guard)
                guard->WritingRow();
            if (isNew)
                changes = pending.changes;
        };
        const auto after = [this](const PackedRow& now) {
            pending.written = now;
            if (guard)
                guard->RowWritten();
        };
        try {
            if (isNew)
                row = store->Add(changes, {before, after});
            else
                store->Save(row, read, changes, {before, after});
        } catch (const UnansweredCommit& error) {
            // What is read from now on may be this save's own, and typing the old value back then
            // changes it.
            pending.seen.clear();
            // Without a written row, the question is about an earlier transaction.
            if (pending.written && error.Commit() != 0)
                pending.unanswered = {error.Commit(), *pending.written, changes};
            throw;
        }
    }
    ShowSaved(isNew, row);
}

bool Recordset::Private::CompleteUnansweredSave() {
    const UnansweredSave save = *pending.unanswered;
    if (!origin.connection->GetBackend().WasStored(save.commit)) {
        pending.unanswered.reset();
        return false;
    }
    const bool isNew = pending.mode == NewRow;
    RowChanges later = pending.changes;
    std::erase_if(later, [&](const auto& change) {
        const auto saved = save.changes.find(change.first);
        // A running number that was proposed since then is not meant for this row.
        return pending.automatic.contains(change.first) ||
               (saved != save.changes.end() && IsSame(saved->second, change.second));
    });
    const quint32 row = isNew ? rows->TakeAdded(save.written) : order.Row(place);
    const quint64 stayed = stay;
    ShowSaved(isNew, row);
    // A handler may have gone elsewhere.
    if (later.empty() || stay != stayed + 1 || pending.mode != NoEdit)
        return true;
    pending.mode = EditInProgress;
    pending.read = save.written;
    pending.changes = std::move(later);
    Q_EMIT q->RowChanged(Position());
    Save();
    return true;
}

void Recordset::Private::ShowSaved(bool isNew, quint32 row) {
    const std::shared_ptr<RowStore> store = rows;
    if (isNew) {
        order.Append(row);
        place = order.PlaceOf(row).value();
    }
    EndEdit();
    const quint64 stayed = stay;
    store->Tell(isNew ? RowEvent::Added : RowEvent::Changed, row);
    if (isNew && stay == stayed)
        Q_EMIT q->CurrentRowChanged(Unknown, Position());
}

void Recordset::Private::ForgetUnchanged() {
    if (pending.mode != EditInProgress)
        return;
    std::erase_if(pending.changes, [&](const auto& change) {
        return IsSame(change.second, rows->Value(OriginalRow(change.first), change.first));
    });
}

const PackedRow& Recordset::Private::OriginalRow(int column) const {
    const auto seen = pending.seen.find(column);
    return isSaving || seen == pending.seen.end() || !pending.changes.contains(column)
               ? pending.read
               : seen->second;
}

bool Recordset::Private::ReadAnew() {
    const PackedRow now = rows->ReadAnew(order.Row(place));
    if (now.IsGone())
        return false;
    if (pending.mode == EditInProgress) {
        // Drops values that were assigned but not changed, since saving them would overwrite the
        // other user's changes.
        ForgetUnchanged();
        pending.read = now;
    }
    return true;
}

void Recordset::Private::EndEdit() {
    pending = {};
    ++stay;
}

PackedRow Recordset::Private::RowAt(qint64 at) const {
    return rows->Row(order.Row(at), [&] { return order.PageOf(at); });
}

bool Recordset::Private::IsWritable(int column) const {
    if (!IsOpen() || size_t(column) >= Columns().size())
        return false;
    // Without a current row, the question is whether a new row can have a value here.
    if (pending.mode != NoEdit || !order.HasRow(place))
        return rows->IsWritable(column, pending.read);
    const PackedRow row = RowAt(place);
    return !row.IsGone() && rows->IsWritable(column, row);
}

bool Recordset::Private::IsChanged(int column) const {
    const auto change = pending.changes.find(column);
    return change != pending.changes.end() && !IsSame(change->second, OriginalValue(column));
}

QVariant Recordset::Private::Value(int column) const {
    if (pending.written)
        return rows->Value(*pending.written, column);
    for (const RowChanges& values : {std::cref(pending.shown), std::cref(pending.changes)}) {
        const auto change = values.find(column);
        if (change != values.end())
            return change->second;
    }
    return OriginalValue(column);
}

QVariant Recordset::Private::OriginalValue(int column) const {
    if (!IsOpen() || size_t(column) >= Columns().size())
        return Values::Empty();
    if (pending.mode == NewRow)
        return Values::Null();
    if (pending.mode == EditInProgress)
        return rows->Value(OriginalRow(column), column);
    if (!order.HasRow(place))
        return Values::Empty();
    const PackedRow row = RowAt(place);
    if (row.IsGone())
        throw DbError::RowGone();
    return rows->Value(row, column);
}

void Recordset::Private::SetValue(int column, const QVariant& value) {
    if (isSaving && !isPreparing)
        throw DbError::Reentrance();
    if (!IsOpen() || size_t(column) >= Columns().size())
        throw NoRow();
    PackedRow read = pending.read;
    if (pending.mode == NoEdit) {
        if (!order.HasRow(place))
            throw NoRow();
        read = RowAt(place);
        if (read.IsGone())
            throw DbError::RowGone();
    }
    if (!rows->IsWritable(column, read))
        throw DbError::ReadOnly(u"Поле '%1' изменить нельзя."_s.arg(Columns()[column].name));
    const QVariant converted = rows->ToField(column, value);
    if (!pending.changes.contains(column))
        pending.seen[column] = read;
    pending.changes[column] = converted;
    pending.shown.erase(column);
    pending.automatic.erase(column);
    pending.read = read;
    if (pending.mode == NoEdit)
        pending.mode = EditInProgress;
    // Nothing is shown inside a transaction.
    if (!isPreparing)
        Q_EMIT q->RowChanged(Position());
}

void Recordset::Private::ShowValue(int column, const QVariant& value) {
    if (pending.mode == NoEdit || isSaving)
        return;
    pending.shown[column] = value;
    Q_EMIT q->RowChanged(Position());
}

void Recordset::Private::Append(int column, const QVariant& piece) {
    if (isSaving)
        throw DbError::Reentrance();
    QVariant& value = pending.changes[column];
    // Appends in place, since a large picture consists of thousands of pieces.
    if (value.typeId() == QMetaType::QByteArray)
        static_cast<QByteArray*>(value.data())->append(piece.toByteArray());
    else
        SetValue(column, value.toString() + piece.toString());
}

void Recordset::Private::Follow(RowEvent event, quint32 row) {
    if (event == RowEvent::Deleted)
        order.Remove(row);
    else if (event == RowEvent::Added && filter.isEmpty() && !order.PlaceOf(row))
        order.Append(row);
}

void Recordset::Private::Announce(RowEvent event, quint32 row) {
    const std::optional<qint64> at = order.PlaceOf(row);
    if (!at)
        return;
    const qint64 position = order.Position(*at);
    if (event == RowEvent::Added)
        Q_EMIT q->RowAdded(position);
    else if (event == RowEvent::Deleted)
        Q_EMIT q->RowDeleted(position);
    else
        Q_EMIT q->RowChanged(position);
}
