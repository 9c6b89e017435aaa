#include "data/sqlite/readahead.h"

#include <sqlite3.h>

#include <algorithm>
#include <cstring>

namespace {

constexpr int mostPages = 64;
constexpr int growth = 4;

/// Smaller reads are not pages. SQLite uses them to ask whether the file has changed.
constexpr int smallestPage = 512;

}  // namespace

int ReadAhead::Read(sqlite3_file& file, void* bytes, int count, qint64 offset) {
    Run* run = count < smallestPage ? nullptr : FindRun(count, offset);
    if (!run || offset < run->start || offset + count > run->End()) {
        // At the end of the file there is nothing more to fetch.
        if (!run || !Fetch(file, *run, count, offset))
            return file.pMethods->xRead(&file, bytes, count, offset);
    }
    run->lastUse = ++m_uses;
    std::memcpy(bytes, run->bytes.constData() + (offset - run->start), size_t(count));
    return SQLITE_OK;
}

void ReadAhead::Forget() {
    if (m_uses == 0)
        return;
    for (Run& run : m_runs)
        run = {};
    m_uses = 0;
}

/// Returns the run that holds the page or is continued by it, or else one to begin anew.
ReadAhead::Run* ReadAhead::FindRun(int count, qint64 offset) {
    // Pages of other tables may lie between two pages of one.
    const auto isNear = [&](const Run& run) {
        const qint64 gap = qint64(run.pages) * count;
        return offset >= run.start - gap - count && offset <= run.End() + gap;
    };
    const auto found = std::ranges::find_if(m_runs, isNear);
    if (found != m_runs.end())
        return &*found;
    Run& oldest = *std::ranges::min_element(m_runs, {}, &Run::lastUse);
    oldest = {};
    return &oldest;
}

/// Fetches the page with those that follow in the direction of the run.
bool ReadAhead::Fetch(sqlite3_file& file, Run& run, int count, qint64 offset) {
    const bool isBackward = run.pages > 0 && offset < run.start;
    const int pages = std::clamp(run.pages * growth, 1, mostPages);
    const qint64 before = isBackward ? std::min(offset, qint64(pages - 1) * count) : 0;
    run.start = offset - before;
    run.pages = pages;
    run.bytes.resize(isBackward ? before + count : qint64(pages) * count);
    if (file.pMethods->xRead(&file, run.bytes.data(), int(run.bytes.size()), run.start) ==
        SQLITE_OK)
        return true;
    run = {};
    return false;
}
