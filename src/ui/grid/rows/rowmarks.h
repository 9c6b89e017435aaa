#pragma once

#include <QList>
#include <QSet>
#include <QVariant>

struct GridParts;

/// The rows marked with the record selectors, by their bookmarks.
class RowMarks {
public:
    explicit RowMarks(GridParts& parts) : m_parts(parts) {}

    /// In the order of marking.
    const QList<QVariant>& Bookmarks() const { return m_bookmarks; }
    bool Has(const QVariant& bookmark) const { return m_texts.contains(bookmark.toString()); }
    /// Tells when they are other ones.
    void Set(const QList<QVariant>& bookmarks);

    /// A click on a selector: alone, with Ctrl added or taken away, with Shift all from the one
    /// clicked before.
    void Click(int line, Qt::KeyboardModifiers modifiers);
    /// The cursor moved while Shift was held.
    void Extend(int from, int to);

private:
    GridParts& m_parts;
    QList<QVariant> m_bookmarks;
    QSet<QString> m_texts;
    int m_anchor = -1;
};
