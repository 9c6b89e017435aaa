#pragma once

#include <QElapsedTimer>
#include <QHash>
#include <QSet>
#include <QString>

#include <functional>

// What the writers of all kinds of documents do with their files before and after writing.

/// Returns the path of a template; a bare name is looked for in the templates folder, the data
/// folder and its folder "Шаблоны". Returns an empty text when there is none.
QString LocateDocumentTemplate(const QString& name);
/// The same, but tells the user when there is none.
QString FindDocumentTemplate(const QString& name);

/// Makes the file's folder when only that is missing. Otherwise tells the user and returns false.
[[nodiscard]] bool PrepareDocumentFolder(const QString& file);

/// Returns the name of the output with ".docx" for ".doc", or ".xlsx" for ".xls", when the template
/// has the new ending.
QString WithEndingOfTemplate(const QString& file, const QString& templatePath);

/// Runs the work, tells the user why it failed if it throws, and ends with the status "Готово".
[[nodiscard]] bool RunDocumentJob(const QString& place, const std::function<void()>& work);

/// Opens a finished document with the user's own program.
void OpenDocument(const QString& file);

/// Keeps the files of one run apart when the formula gives several records the same name.
class RunFileNames {
public:
    /// Returns the path itself the first time, then "Иванов (2).docx" and so on.
    QString Take(const QString& path);

private:
    QSet<QString> m_taken;
    QHash<QString, int> m_lastNumbers;
};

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
