#pragma once

#include <QString>

class QKeyEvent;
class QLineEdit;

/// The ending that a list proposes for a text while it is typed. It counts only when the user moves
/// behind it.
class ProposedEnding {
public:
    explicit ProposedEnding(QLineEdit& line) : m_line(line) {}

    /// Call it before the line handles the key.
    void Press(const QKeyEvent& key);
    /// Returns whether the user has just typed on at the end of the text.
    bool MayFollow(const QString& typed) const;
    /// Shows `listed` behind what was typed. The typed letters stay as they are.
    void Propose(const QString& typed, const QString& listed);
    void Clear() { m_whole.clear(); }

    /// Returns whether the line still holds an ending that the user has not taken.
    bool IsOpen() const;
    /// Returns the text of the line without such an ending.
    QString OwnText() const;

private:
    QLineEdit& m_line;
    QString m_whole;
    QString m_typed;
    bool m_isDeleting = false;  ///< The last key took characters away.
};
