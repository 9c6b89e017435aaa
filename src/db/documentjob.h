#pragma once

#include <QElapsedTimer>
#include <QString>

#include <functional>

// What all exports and documents tell the user while they are made, and afterwards.

/// Runs the work, tells the user why it failed if it throws, and ends with the status "Готово".
[[nodiscard]] bool RunDocumentJob(const QString& place, const std::function<void()>& work);

/// Opens a finished document with the user's own program.
void OpenDocument(const QString& file);

/// Shows how far a run over many records has come, a few times a second.
class RunProgress {
public:
    RunProgress(const QString& text, qint64 count);
    void Show(qint64 done);

private:
    QString m_text;
    qint64 m_count;
    QElapsedTimer m_sinceShown;
};
