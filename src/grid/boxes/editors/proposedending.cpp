/*
 * Completes a typed text with a listed one and keeps track of which part the user typed, until he
 * accepts the ending or changes the line.
 */
#include "grid/boxes/editors/proposedending.h"

#include <QKeyEvent>
#include <QLineEdit>

void ProposedEnding::Press(const QKeyEvent& key) {
    m_isDeleting = key.key() == Qt::Key_Delete || key.key() == Qt::Key_Backspace;
    const bool movesOn = key.key() == Qt::Key_End || key.key() == Qt::Key_Right;
    if (movesOn && m_line.selectionStart() == m_typed.size())
        Clear();
}

bool ProposedEnding::MayFollow(const QString& typed) const {
    return !typed.isEmpty() && !m_isDeleting && m_line.cursorPosition() >= typed.size();
}

void ProposedEnding::Propose(const QString& typed, const QString& listed) {
    if (listed.size() <= typed.size())
        return;
    m_typed = typed;
    m_whole = typed + listed.sliced(typed.size());
    m_line.setText(m_whole);
    // setText() resets the modified flag, and without it IsOpen() would take the text for one
    // chosen from a list.
    m_line.setModified(true);
    // The negative length selects backwards: "ab" completed to "abcd" gives start 4 and length -2,
    // so the cursor stays behind "ab" and the next letter replaces "cd".
    m_line.setSelection(int(m_whole.size()), int(typed.size() - m_whole.size()));
}

bool ProposedEnding::IsOpen() const {
    // A text that was chosen from a list is not modified.
    return !m_whole.isEmpty() && m_line.isModified() && m_line.text() == m_whole;
}

QString ProposedEnding::OwnText() const {
    return IsOpen() ? m_typed : m_line.text();
}
