#pragma once

#include <QList>
#include <QSet>
#include <QVariant>

struct GridParts;

/// The rows that the user has marked with the record selectors. They are stored as bookmarks.
class RowMarks {
public:
    explicit RowMarks(GridParts& parts) : m_parts(parts) {}

    /// Returns the bookmarks in the order in which the rows were marked.
    const QList<QVariant>& Bookmarks() const { return m_bookmarks; }
    bool Has(const QVariant& bookmark) const { return m_texts.contains(bookmark.toString()); }
    /// Marks these rows. Informs the host if the marks have changed.
    void Set(const QList<QVariant>& bookmarks);

    /// Handles a click on a selector. It marks only this row; with Ctrl it adds or removes the
    /// mark, and with Shift it marks all rows from the one that was clicked before.
    void Click(int line, Qt::KeyboardModifiers modifiers);
    /// Called when another row has become current, or the user has clicked into one. Forgets a
    /// single mark elsewhere, since the next command is meant for this row.
    void TurnTo(const QVariant& bookmark);
    /// Marks the rows between the two lines after the cursor was moved with Shift.
    void Extend(int from, int to);

private:
    GridParts& m_parts;
    QList<QVariant> m_bookmarks;
    QSet<QString> m_texts;
    int m_anchor = -1;
    QVariant m_left;  ///< The single mark that `TurnTo` has forgotten last.
};
