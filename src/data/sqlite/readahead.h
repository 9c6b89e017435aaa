#pragma once

#include <QByteArray>
#include <QHash>

#include <functional>
#include <vector>

/// Reads the pages of a database on a file server. A query over a whole table or index reads page
/// after page, and each costs a trip to the server. So the pages that it will want next are fetched
/// along, many at once. SQLite's trees name them in their inner pages, which also tells them from
/// the pictures that lie between the rows.
class ReadAhead {
public:
    /// Reads from the file itself. Returns how many bytes it holds there, or -1 after an error.
    /// Called from several threads.
    using Source = std::function<qint64(char* bytes, qint64 count, qint64 offset)>;

    explicit ReadAhead(Source source) : m_source(std::move(source)) {}

    /// Does what the source does, in fewer trips. Others must be unable to write meanwhile.
    qint64 Read(char* bytes, qint64 count, qint64 offset);
    /// Must be called whenever the file may have changed.
    void Forget();

private:
    struct Neighbours {
        qint64 previous;
        qint64 next;
    };

    Neighbours NeighboursOf(qint64 page) const;
    void Learn(const QByteArray& inner, qint64 page);
    std::vector<qint64> Wanted(qint64 page);
    bool Fetch(std::vector<qint64> pages, qint64 size);

    Source m_source;
    /// What the inner pages tell of the pages below them. It is only a guess once others have
    /// written, and never decides what is read.
    QHash<qint64, Neighbours> m_neighbours;
    /// The length of each row of neighbours that were read one after the other, by its last page.
    QHash<qint64, int> m_runs;
    /// Pages that were fetched and not read yet.
    QHash<qint64, QByteArray> m_fetched;
    /// Kept, because new memory costs more time than what is read into it.
    std::vector<QByteArray> m_buffers;
};
