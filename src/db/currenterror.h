#pragma once

#include "data/dberror.h"

#include <QString>

#include <functional>
#include <source_location>
#include <utility>

/// The last failure that an operation of this library has caught. Callers test it right after the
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

/// Throws the current error unless the operation succeeded.
void Require(bool succeeded);

/// Runs a whole operation and returns whether it succeeded. A failure is left in the current error,
/// and logged unless the user may not change the data: grids store their layout whenever they
/// close.
bool Succeeds(const std::function<void()>& work,
              const std::source_location& place = std::source_location::current());

/// Logs the place and the number of an error that is not passed on.
void LogSkipped(const std::exception& error, const std::source_location& place);

/// Runs one step of an operation and returns whether it succeeded. A failure is logged and left in
/// the current error.
template <class Work>
bool Step(Work&& work, const std::source_location& place = std::source_location::current()) {
    try {
        std::forward<Work>(work)();
        return true;
    } catch (const std::exception& error) {
        LogSkipped(error, place);
        CurrentError::Last().Set(error);
        return false;
    }
}

/// Clears the current error and runs a whole operation as a `Step`. Returns `otherwise` when it
/// fails.
template <class Result, class Work>
Result Guarded(Result otherwise, Work&& work,
               const std::source_location& place = std::source_location::current()) {
    CurrentError::Last().Clear();
    try {
        return std::forward<Work>(work)();
    } catch (const std::exception& error) {
        LogSkipped(error, place);
        CurrentError::Last().Set(error);
        return otherwise;
    }
}

/// Returns the answer to a question, or `otherwise` when it fails, and leaves the current error as
/// it is. A locked database also gives `otherwise`, so hold a `ReadLock` or a transaction around
/// questions whose answers decide what is written.
template <class Result, class Work>
Result Quietly(Result otherwise, Work&& work,
               const std::source_location& place = std::source_location::current()) {
    try {
        return std::forward<Work>(work)();
    } catch (const std::exception& error) {
        // That a table does not exist is an ordinary answer.
        const auto* dbError = dynamic_cast<const DbError*>(&error);
        if (!dbError || dbError->kind() != DbError::Kind::NoTable)
            LogSkipped(error, place);
        return otherwise;
    }
}
