#pragma once

#include "data/dberror.h"

#include <QString>

#include <utility>

/// The last failure that an operation of this room swallowed. Callers test it right after the
/// call, to try another way or to report it.
struct CurrentError {
    int number = 0;
    QString description;
    QString sql;
    DbError::Kind kind = DbError::Kind::Other;

    explicit operator bool() const { return number != 0; }
    void Clear() { *this = {}; }
    void Set(const std::exception& error);

    static CurrentError& Last();
};

/// For callers that can't go on when an operation did not succeed: raises what it left in the
/// record.
void Require(bool succeeded);

/// The one place where an operation of this room catches: a failing step is skipped and left in
/// the record. `Guarded` is the outer edge of an operation, which clears the record first; `Step`
/// stands around one step inside it and says whether it succeeded.
template <class Work>
bool Step(Work&& work) {
    try {
        std::forward<Work>(work)();
        return true;
    } catch (const std::exception& error) {
        CurrentError::Last().Set(error);
        return false;
    }
}

template <class Result, class Work>
Result Guarded(Result otherwise, Work&& work) {
    CurrentError::Last().Clear();
    try {
        return std::forward<Work>(work)();
    } catch (const std::exception& error) {
        CurrentError::Last().Set(error);
        return otherwise;
    }
}

/// For questions, which leave no trace in the record and can be asked in between.
template <class Result, class Work>
Result Quietly(Result otherwise, Work&& work) {
    try {
        return std::forward<Work>(work)();
    } catch (const std::exception&) {
        return otherwise;
    }
}
