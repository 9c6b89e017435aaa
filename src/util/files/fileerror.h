#pragma once

#include <QString>

#include <exception>

/// A file or folder that could not be read or written, told for people.
class FileError : public std::exception {
public:
    /// `systemError` is the errno of the failed call; its reason is put behind the text.
    explicit FileError(const QString& text, int systemError = 0);

    const QString& Text() const { return m_text; }
    const char* what() const noexcept override { return m_what.constData(); }

private:
    QString m_text;
    QByteArray m_what;
};
