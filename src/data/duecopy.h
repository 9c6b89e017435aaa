#pragma once

#include <QDate>

#include <optional>

class Connection;
class Database;
class FileBackend;

/// A copy of a database file is due from the first change of its records or structure after the
/// last copy, until another one is made. The day of that change stands in the file's header, which
/// every commit reads and writes anyway.
namespace DueCopy {

/// Returns the day since which a copy is due, or no value. The clock that gave it may be wrong.
std::optional<QDate> Since(Database& file);
/// Notes today, unless a copy is due already. `FileBackend` calls it before it commits a change.
void Note(Database& file);
void Clear(Database& file);

}  // namespace DueCopy

/// While it lives, writes of this connection make no copy due. They are notes of the program about
/// its own work and the looks of windows, such as who is signed in and how wide a column is.
class ProgramNotes {
public:
    /// The connection must stay open. Does nothing when `areNotes` is false.
    explicit ProgramNotes(Connection& connection, bool areNotes = true);
    ~ProgramNotes();
    Q_DISABLE_COPY_MOVE(ProgramNotes)

private:
    FileBackend* const m_file;
    const bool m_wereNotes;
};
