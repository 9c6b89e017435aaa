#pragma once

#include <QString>

#include <exception>

/// Thrown when a file or folder can't be read or written. Its text is meant for the user.
class FileError : public std::exception {
public:
    /// Appends the reason of the failed system call to the text. `systemError` is its `errno`.
    explicit FileError(const QString& text, int systemError = 0);

    const QString& Text() const { return m_text; }
    const char* what() const noexcept override { return m_what.constData(); }

private:
    QString m_text;
    QByteArray m_what;
};
