/*
 * Keeps one shared record of the last caught failure, so that callers can test a result after the
 * call instead of catching. Succeeds clears the record, runs the work and fills it from the
 * exception; Require goes the other way and throws what the record holds. Read it before the next
 * guarded operation, which clears it.
 */
#include "db/currenterror.h"

#include "util/log.h"

void CurrentError::Set(const std::exception& error) {
    // Other exceptions get the number -1, because 0 would make operator bool report no error.
    if (const auto* dbError = dynamic_cast<const DbError*>(&error)) {
        *this = {dbError->Number(), dbError->Text(), dbError->Sql(), dbError->kind()};
        return;
    }
    *this = {-1, QString::fromUtf8(error.what()), {}, DbError::Kind::Other};
}

CurrentError& CurrentError::Last() {
    static CurrentError last;
    return last;
}

void Require(bool succeeded) {
    const CurrentError& last = CurrentError::Last();
    if (!succeeded)
        throw DbError(last.kind, last.description, last.sql);
}

bool Succeeds(const std::function<void()>& work, const std::source_location& place) {
    CurrentError& last = CurrentError::Last();
    last.Clear();
    try {
        work();
        return true;
    } catch (const std::exception& error) {
        last.Set(error);
        if (last.kind != DbError::Kind::Denied && last.kind != DbError::Kind::ReadOnly &&
            last.kind != DbError::Kind::Stopped)
            LogSkippedStep(last.number, place);
        return false;
    }
}

// Works on a local object: Quietly relies on the shared error staying untouched here.
void LogSkipped(const std::exception& error, const std::source_location& place) {
    CurrentError described;
    described.Set(error);
    // What was stopped in time is no fault.
    if (described.kind != DbError::Kind::Stopped)
        LogSkippedStep(described.number, place);
}
