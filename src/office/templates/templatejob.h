#pragma once

#include "db/queries/rowsource.h"
#include "formats/package/package.h"
#include "util/files/outputfile.h"

#include <QString>
#include <QStringList>

#include <functional>

/// A filled copy of a template, and what it names in vain: placeholders that stand for nothing,
/// columns that don't exist and global constants without a value.
struct FilledTemplate {
    Package package;
    QStringList unresolved;
};

/// Makes Word or Excel files from one template: finds and opens it, saves the filled copies, and
/// reports whatever goes wrong.
struct TemplateJob {
    inline static const QString fillingStatus = QStringLiteral("Вставляем данные в закладки...");

    PackageKind kind;
    QString templateName;

    /// Returns the path that was written, or an empty text after a failure.
    QString MakeOne(const OutputFile& file, bool openAfter,
                    const std::function<FilledTemplate(Package model)>& fill) const;
    /// Makes a file for each record but those whose file the user keeps. Returns false after a
    /// failure.
    bool MakeEach(
        const RowSource& source, const std::function<QString(const SourceRecord&)>& fileOf,
        const std::function<FilledTemplate(Package model, const SourceRecord&)>& fill) const;
};
