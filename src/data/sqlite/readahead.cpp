#include "data/sqlite/readahead.h"

#include <algorithm>

namespace {

constexpr int mostPages = 64;
constexpr int growth = 4;

/// Smaller reads are not pages. SQLite uses them to ask whether the file has changed.
constexpr int smallestPage = 512;

}  // namespace

qint64 ReadAhead::Read(char* bytes, qint64 count, qint64 offset) {
    if (count < smallestPage)
        return m_source(bytes, count, offset);
    Run& run = FindRun(count, offset);
    if ((offset < run.start || offset + count > run.End()) && !Fetch(run, count, offset))
        return -1;
    run.lastUse = ++m_uses;
    // The last run may end with the file.
    const qint64 there = std::clamp<qint64>(run.End() - offset, 0, count);
    std::copy_n(run.bytes.constData() + (offset - run.start), there, bytes);
    return there;
}

void ReadAhead::Forget() {
    if (m_uses == 0)
        return;
    for (Run& run : m_runs)
        run = {};
    m_uses = 0;
}

/// Returns the run that holds the page or is continued by it, or else one to begin anew.
ReadAhead::Run& ReadAhead::FindRun(qint64 count, qint64 offset) {
    // Pages of other tables may lie between two pages of one.
    const auto isNear = [&](const Run& run) {
        const qint64 gap = qint64(run.pages) * count;
        return offset >= run.start - gap - count && offset <= run.End() + gap;
    };
    const auto found = std::ranges::find_if(m_runs, isNear);
    if (found != m_runs.end())
        return *found;
    Run& oldest = *std::ranges::min_element(m_runs, {}, &Run::lastUse);
    oldest = {};
    return oldest;
}

/// Fetches the page with those that follow in the direction of the run.
bool ReadAhead::Fetch(Run& run, qint64 count, qint64 offset) {
    const bool isBackward = run.pages > 0 && offset < run.start;
    const int pages = std::clamp(run.pages * growth, 1, mostPages);
    const qint64 before = isBackward ? std::min(offset, qint64(pages - 1) * count) : 0;
    run.start = offset - before;
    run.pages = pages;
    run.bytes.resize(isBackward ? before + count : qint64(pages) * count);
    const qint64 size = m_source(run.bytes.data(), run.bytes.size(), run.start);
    if (size < 0) {
        run = {};
        return false;
    }
    run.bytes.truncate(size);
    return true;
}
