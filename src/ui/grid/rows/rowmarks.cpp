#include "ui/grid/rows/rowmarks.h"

#include "ui/grid/gridparts.h"
#include "util/values/value.h"

void RowMarks::Set(const QList<QVariant>& bookmarks) {
    // Another row may stand in its line by the time that the user marks again.
    if (bookmarks.isEmpty())
        m_anchor = -1;
    m_left = {};
    if (bookmarks == m_bookmarks)
        return;
    m_bookmarks = bookmarks;
    m_texts.clear();
    for (const QVariant& bookmark : bookmarks)
        m_texts.insert(bookmark.toString());
    m_parts.view.RepaintCells();
    m_parts.Tell([&](GridEvents& events) { events.SelChange(m_parts.grid); });
}

void RowMarks::TurnTo(const QVariant& bookmark) {
    if (m_bookmarks.size() != 1 || m_bookmarks.front() == bookmark)
        return;
    // Whoever then marks more rows with Shift or Ctrl means this one too.
    const int anchor = m_anchor;
    const QVariant left = m_bookmarks.front();
    Set({});
    m_anchor = anchor;
    m_left = left;
}

void RowMarks::Extend(int from, int to) {
    if (m_bookmarks.isEmpty())
        m_anchor = from;
    Click(to, Qt::ShiftModifier);
}

void RowMarks::Click(int line, Qt::KeyboardModifiers modifiers) {
    const QVariant bookmark = m_parts.model.Bookmark(line);
    if (!Values::HasValue(bookmark))
        return;
    QList<QVariant> marked;
    if (modifiers & Qt::ShiftModifier && m_anchor >= 0) {
        const int step = line < m_anchor ? -1 : 1;
        for (int i = m_anchor; i != line + step; i += step) {
            // The empty line has no bookmark, and neither has a line behind the end of a table that
            // became shorter.
            if (const QVariant between = m_parts.model.Bookmark(i); Values::HasValue(between))
                marked += between;
        }
        return Set(marked);
    }
    m_anchor = line;
    if (modifiers & Qt::ControlModifier) {
        marked = m_bookmarks;
        if (Values::HasValue(m_left) && m_left != bookmark)
            marked += m_left;
        if (marked.removeAll(bookmark) > 0)
            return Set(marked);
    }
    Set(marked << bookmark);
}
