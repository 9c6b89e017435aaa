#pragma once

#include <QByteArray>

#include <array>

struct sqlite3_file;

/// Reads the pages of a database on a file server. A query over a whole table reads page after
/// page, and each costs a trip to the server, so pages in a row are fetched in growing pieces. A
/// join reads several tables in turn, so several such runs are remembered.
class ReadAhead {
public:
    /// Does what the function `xRead` of `file` does. Others must be unable to write meanwhile.
    int Read(sqlite3_file& file, void* bytes, int count, qint64 offset);
    /// Must be called whenever the file may have changed.
    void Forget();

private:
    struct Run {
        QByteArray bytes;
        qint64 start = 0;
        int pages = 0;  ///< how many were fetched at once
        quint64 lastUse = 0;

        qint64 End() const { return start + bytes.size(); }
    };

    Run* FindRun(int count, qint64 offset);
    bool Fetch(sqlite3_file& file, Run& run, int count, qint64 offset);

    std::array<Run, 8> m_runs;
    quint64 m_uses = 0;
};
