#pragma once

#include <QString>
#include <QStringList>

#include <optional>
#include <vector>

// Everything in this folder that writes, moves or deletes a file comes by here, and
// `tools/check-files` keeps other libraries from doing it themselves. Only `data` and what copies
// whole databases handle their files without these functions.

/// The permission to write one file, which every writer needs. Whoever asks for it says what may
/// happen to a file that is there already. A database is never replaced, under whatever name or
/// link: then these functions throw `FileError`, as they do for a folder or a protected file.
class OutputFile {
public:
    /// Asks the user before a file is replaced. Returns nothing when he keeps it. A file that is
    /// open in a word processor is never replaced, because that would go on showing the old one,
    /// and save it over the new one. The user can have the new one made beside it, under a free
    /// name.
    static std::optional<OutputFile> Ask(const QString& path);
    /// Asks the same for all files of a run at once. Does not throw for a file that may not be
    /// replaced, but tells the user and returns nothing.
    static std::vector<std::optional<OutputFile>> Ask(const QStringList& paths);
    /// Replaces nothing, but takes a free name, such as "Счёт (2).docx".
    static OutputFile FreeName(const QString& path);
    /// Replaces the file unasked. Only for what the program alone writes, such as its settings and
    /// temporary files, and for what this very run has written or asked about.
    static OutputFile Own(const QString& path);

    const QString& Path() const { return m_path; }

private:
    explicit OutputFile(const QString& path) : m_path(path) {}

    QString m_path;
};

/// Returns the path itself when nothing has that name, otherwise the first free one of
/// "Счёт (2).docx", "Счёт (3).docx" and so on. Names in `taken` are not free.
QString FreePath(const QString& path, const QStringList& taken = {});

/// Returns which was changed last: the file itself or one that `FreePath` has named beside it.
QString NewestBeside(const QString& path);

/// Returns whether a word processor has left its lock beside the file. The lock also stays behind
/// when the word processor crashes.
bool IsOpenElsewhere(const QString& path);

/// Returns false for a database, a folder and a protected file.
bool MayBeReplaced(const QString& path);

/// Throws `FileError` when the path leads to a database or to a folder that holds one. Call it
/// before a file or folder is moved, renamed or deleted.
void RequireNoDatabase(const QString& path);

/// `data` installs here how to tell a database, also a damaged one. The function must not open the
/// file by other means than SQLite's: closing it would drop the locks of an open database.
void InstallDatabaseTest(bool (*isDatabase)(const QString& path));
