#include "data/sqlite/readahead.h"

#include <QThreadPool>
#include <QtEndian>

#include <algorithm>
#include <atomic>
#include <latch>
#include <unistd.h>

namespace {

/// Pages in a row that come in one trip.
struct Piece {
    qint64 first;
    qint64 end = 0;
    qint64 size = 0;  ///< how many bytes the file holds there, or -1 after an error
};

/// Smaller reads are not pages. SQLite uses them to ask whether the file has changed.
constexpr int smallestPage = 512;

/// How many pages are fetched along, for each that was read in a row before, and at most.
constexpr int growth = 4;
constexpr int mostAhead = 64;

/// So many pages between two wanted ones are fetched along, since that is faster than another trip.
constexpr int mostBetween = 3;

constexpr int tripsAtOnce = 16;

/// SQLite leaves the page with this byte unused, since the locks are there. A Windows server
/// refuses to read what somebody has locked.
constexpr qint64 firstLock = 0x40000000;

// These bound the memory, to about 16 MB of pages and as much of what is known of them.
constexpr int mostFetched = 4096;
constexpr int mostKnown = 500'000;

/// Threads that wait for the server more than they work.
QThreadPool& Threads() {
    static QThreadPool* threads = nullptr;
    static pid_t owner = 0;
    // A forked process has none of its parent's threads.
    if (owner != ::getpid()) {
        owner = ::getpid();
        threads = new QThreadPool;  // outlives all that reads
        threads->setMaxThreadCount(tripsAtOnce);
    }
    return *threads;
}

/// Calls `work` with each number below `count`, several at once.
void RunAtOnce(int count, const std::function<void(int)>& work) {
    std::atomic<int> next = 0;
    const auto run = [&] {
        for (int i = next++; i < count; i = next++)
            work(i);
    };
    const int others = std::min(count, tripsAtOnce) - 1;
    std::latch done(others);
    for (int i = 0; i < others; ++i)
        Threads().start([&] {
            run();
            done.count_down();
        });
    run();
    done.wait();
}

}  // namespace

qint64 ReadAhead::Read(char* bytes, qint64 count, qint64 offset) {
    if (count < smallestPage || offset % count != 0)
        return m_source(bytes, count, offset);
    const qint64 page = offset / count + 1;
    const std::vector<qint64> wanted = Wanted(page);
    if (!m_fetched.contains(page) && !Fetch(wanted, count))
        return -1;
    const QByteArray fetched = m_fetched.take(page);
    std::ranges::copy(fetched, bytes);
    Learn(fetched, page);
    return fetched.size();
}

void ReadAhead::Forget() {
    m_fetched.clear();
    m_runs.clear();
}

ReadAhead::Neighbours ReadAhead::NeighboursOf(qint64 page) const {
    if (const auto known = m_neighbours.find(page); known != m_neighbours.end())
        return *known;
    // It may belong to a long text or picture, whose pages mostly follow each other in the file.
    const auto beside = [&](qint64 other) { return m_neighbours.contains(other) ? 0 : other; };
    return {beside(page - 1), beside(page + 1)};
}

/// Notes the order of the pages below an inner page of a tree.
void ReadAhead::Learn(const QByteArray& inner, qint64 page) {
    constexpr int fileHeader = 100;
    constexpr int treeHeader = 12;
    const int start = page == 1 ? fileHeader : 0;
    const char* bytes = inner.constData();
    const qint64 size = inner.size();
    if (size < smallestPage || (bytes[start] != 2 && bytes[start] != 5))
        return;
    const int cells = qFromBigEndian<quint16>(bytes + start + 3);
    if (start + treeHeader + 2 * cells > size)
        return;
    if (m_neighbours.size() > mostKnown)
        m_neighbours.clear();
    qint64 previous = 0;
    for (int i = 0; i <= cells; ++i) {
        const int place = i < cells ? qFromBigEndian<quint16>(bytes + start + treeHeader + 2 * i)
                                    : start + treeHeader - 4;
        if (place + 4 > size)
            return;
        const qint64 below = qFromBigEndian<quint32>(bytes + place);
        m_neighbours[below] = {previous, 0};
        if (previous != 0)
            m_neighbours[previous].next = below;
        previous = below;
    }
}

/// Returns the page with those that will probably be read after it.
std::vector<qint64> ReadAhead::Wanted(qint64 page) {
    const Neighbours beside = NeighboursOf(page);
    const bool isBackward = !m_runs.contains(beside.previous) && m_runs.contains(beside.next);
    const int run = m_runs.take(isBackward ? beside.next : beside.previous);
    m_runs[page] = run + 1;
    std::vector<qint64> wanted{page};
    for (int i = std::min(run * growth, mostAhead); i > 0; --i) {
        const Neighbours last = NeighboursOf(wanted.back());
        const qint64 next = isBackward ? last.previous : last.next;
        if (next <= 0 || m_fetched.contains(next))
            break;
        wanted.push_back(next);
    }
    return wanted;
}

/// Returns false when one of them can't be read.
bool ReadAhead::Fetch(std::vector<qint64> pages, qint64 size) {
    if (m_fetched.size() > mostFetched)
        m_fetched.clear();
    const qint64 locked = firstLock / size + 1;
    std::erase(pages, locked);
    std::ranges::sort(pages);
    std::vector<Piece> pieces;
    for (const qint64 page : pages) {
        const bool isBehindLocks = !pieces.empty() && pieces.back().end <= locked && page > locked;
        if (pieces.empty() || page > pieces.back().end + mostBetween || isBehindLocks)
            pieces.push_back({.first = page});
        pieces.back().end = page + 1;
    }
    m_buffers.resize(std::max(m_buffers.size(), pieces.size()));
    RunAtOnce(int(pieces.size()), [&](int i) {
        Piece& piece = pieces[size_t(i)];
        QByteArray& buffer = m_buffers[size_t(i)];
        buffer.resize((piece.end - piece.first) * size);
        piece.size = m_source(buffer.data(), buffer.size(), (piece.first - 1) * size);
    });
    for (size_t i = 0; i < pieces.size(); ++i) {
        const Piece& piece = pieces[i];
        if (piece.size < 0)
            return false;
        for (qint64 page = piece.first; page < piece.end; ++page) {
            const qint64 start = (page - piece.first) * size;
            // The last one may end with the file.
            const qint64 there = std::clamp<qint64>(piece.size - start, 0, size);
            m_fetched[page] = QByteArray(m_buffers[i].constData() + start, there);
        }
    }
    return true;
}
