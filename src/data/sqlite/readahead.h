#pragma once

#include <QByteArray>

#include <array>
#include <functional>

/// Reads the pages of a database on a file server. A query over a whole table reads page after
/// page, and each costs a trip to the server, so pages in a row are fetched in growing pieces. A
/// join reads several tables in turn, so several such runs are remembered.
class ReadAhead {
public:
    /// Reads from the file itself. Returns how many bytes it holds there, or -1 after an error.
    using Source = std::function<qint64(char* bytes, qint64 count, qint64 offset)>;

    explicit ReadAhead(Source source) : m_source(std::move(source)) {}

    /// Does what the source does, in fewer trips. Others must be unable to write meanwhile.
    qint64 Read(char* bytes, qint64 count, qint64 offset);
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

    Run& FindRun(qint64 count, qint64 offset);
    bool Fetch(Run& run, qint64 count, qint64 offset);

    Source m_source;
    std::array<Run, 8> m_runs;
    quint64 m_uses = 0;
};
