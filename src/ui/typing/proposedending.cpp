/*
 * Completes what the user types with the rest of a listed text and selects that rest, so that the
 * next character replaces it. Press must see a key before Follow, which uses what it noted to
 * decide whether a proposal is due. Hide and Show switch between the typed and the whole text
 * while the proposal is open.
 */
#include "ui/typing/proposedending.h"

#include <QKeyEvent>
#include <QLineEdit>

QString TypedLine::Text() const {
    return m_line.text();
}

bool TypedLine::IsTyped() const {
    return m_line.isModified();
}

int TypedLine::SelStart() const {
    return m_line.hasSelectedText() ? m_line.selectionStart() : m_line.cursorPosition();
}

int TypedLine::SelLength() const {
    return m_line.selectionLength();
}

void TypedLine::ShowTyped(const QString& text, int selStart) {
    m_line.setText(text);
    // setText() clears this mark, and without it IsOpen would take the proposal for closed.
    m_line.setModified(true);
    // The negative length selects backwards, so the cursor stands where the typed text ends. For
    // "Ber" in "Berlin" the selection starts at 6 with length -3.
    m_line.setSelection(int(text.size()), selStart - int(text.size()));
}

void ProposedEnding::Press(const QKeyEvent& key) {
    m_isDeleting = key.key() == Qt::Key_Delete || key.key() == Qt::Key_Backspace;
    const bool movesOn = key.key() == Qt::Key_End || key.key() == Qt::Key_Right;
    if (movesOn && m_box.SelLength() > 0 && m_box.SelStart() == m_typed.size())
        Clear();
}

bool ProposedEnding::Follow(const QString& typed) {
    Clear();
    // After Backspace a new proposal would put back what was just deleted.
    return !typed.isEmpty() && !m_isDeleting && m_box.SelStart() >= typed.size();
}

void ProposedEnding::Propose(const QString& typed, const QString& listed) {
    if (listed.size() <= typed.size())
        return;
    m_typed = typed;
    // Keeps the user's own letters: "ber" and the listed "Berlin" give "berlin".
    m_whole = typed + listed.sliced(typed.size());
    m_box.ShowTyped(m_whole, int(typed.size()));
}

void ProposedEnding::Hide() {
    if (IsOpen() && m_box.Text() != m_typed)
        m_box.ShowTyped(m_typed, int(m_typed.size()));
}

void ProposedEnding::Show() {
    if (IsOpen())
        m_box.ShowTyped(m_whole, int(m_typed.size()));
}

bool ProposedEnding::IsOpen() const {
    // Any other text in the box means that it was changed by other means, so the proposal no
    // longer counts.
    return !m_whole.isEmpty() && m_box.IsTyped() &&
           (m_box.Text() == m_whole || m_box.Text() == m_typed);
}

QString ProposedEnding::OwnText() const {
    return IsOpen() ? m_typed : m_box.Text();
}
