#pragma once

#include "db/documentjob.h"

#include <QHash>
#include <QSet>
#include <QString>

// What the writers of all kinds of documents do with their files before and after writing.

/// Returns the path of a template; a bare name is looked for in the templates folder, the data
/// folder and its folder "Шаблоны". Returns an empty text when there is none.
QString LocateDocumentTemplate(const QString& name);
/// The same, but tells the user when there is none.
QString FindDocumentTemplate(const QString& name);

/// Returns the path of an output as the user typed it; a relative one lies in the documents folder.
QString FullDocumentPath(const QString& typed);

/// Makes the file's folder when only that is missing. Otherwise tells the user and returns false.
[[nodiscard]] bool PrepareDocumentFolder(const QString& file);

/// Returns the name of the output with ".docx" for ".doc", or ".xlsx" for ".xls", when the template
/// has the new ending.
QString WithEndingOfTemplate(const QString& file, const QString& templatePath);

/// Keeps the files of one run apart when the formula gives several records the same name.
class RunFileNames {
public:
    /// Returns the path itself the first time, then "Иванов (2).docx" and so on.
    QString Take(const QString& path);

private:
    QSet<QString> m_taken;
    QHash<QString, int> m_lastNumbers;
};
