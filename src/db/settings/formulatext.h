#pragma once

#include <QString>

/// A text that may hold a formula or SQL, and whose rights that is worked out under. Any plain text
/// counts as the signed-in user's: what is hidden from him can't be read by it. Only the settings
/// mark a text as an administrator's, and only if nobody else can have stored it (see
/// `IsForAdministrators`).
class FormulaText {
public:
    FormulaText() = default;
    FormulaText(const QString& typed) : m_text(typed) {}

    const QString& Text() const { return m_text; }
    operator const QString&() const { return m_text; }
    bool IsEmpty() const { return m_text.isEmpty(); }
    bool IsAdministrators() const { return m_isAdministrators; }

    /// Returns a part of this text, or the same formula rewritten. It keeps its author.
    FormulaText As(const QString& text) const { return {text, m_isAdministrators}; }

    bool operator==(const FormulaText& other) const { return m_text == other.m_text; }

private:
    friend class CDb;
    friend class TableSettings;
    FormulaText(const QString& text, bool isAdministrators)
        : m_text(text), m_isAdministrators(isAdministrators) {}

    QString m_text;
    bool m_isAdministrators = false;
};
