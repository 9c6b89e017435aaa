#include "util/files/outputfile.h"

#include "util/files/fileerror.h"
#include "util/files/oldpaths.h"
#include "util/messages.h"

#include <QDirIterator>
#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

bool (*isDatabase)(const QString& path) = nullptr;

/// Writing to "D:/Документы" would make a folder "D:" in whatever folder the program runs.
void RequirePathOfThisSystem(const QString& path) {
    if (const QString refusal = RefuseOldPath(path); !refusal.isEmpty())
        throw FileError(refusal);
}

void RequireReplaceable(const QString& path) {
    RequirePathOfThisSystem(path);
    const QFileInfo file(path);
    if (file.isDir())
        throw FileError(u"\"%1\" — это папка. Укажите имя файла."_s.arg(path));
    RequireNoDatabase(path);
    // The system lets an administrator write into a protected file all the same.
    constexpr auto anyone = QFile::WriteOwner | QFile::WriteGroup | QFile::WriteOther;
    if (file.exists() && (!file.isWritable() || !(file.permissions() & anyone)))
        throw FileError(u"Файл \"%1\" защищён от записи."_s.arg(path));
}

/// Returns the paths that a run must leave out, and tells the user why.
QStringList TellRefused(const QStringList& paths) {
    QStringList refused;
    QStringList reasons;
    for (const QString& path : paths) {
        try {
            RequireReplaceable(path);
        } catch (const FileError& error) {
            refused += path;
            reasons += error.Text();
        }
    }
    if (refused.isEmpty())
        return refused;
    constexpr qsizetype maxShown = 5;
    const qsizetype hidden = reasons.size() - maxShown;
    QString text = reasons.first(qMin(reasons.size(), maxShown)).join(u'\n');
    if (hidden > 0)
        text += u"\nТаких файлов ещё %1."_s.arg(hidden);
    text += refused.size() == paths.size() ? u"\n\nНи один документ не создан."_s
                                           : u"\n\nОстальные документы создаются как обычно."_s;
    Messages::Installed().ShowMessage(text, Messages::Icon::Warning);
    return refused;
}

bool IsTaken(const QString& path) {
    const QFileInfo file(path);
    return file.exists() || file.isSymLink();
}

}  // namespace

std::optional<OutputFile> OutputFile::Ask(const QString& path) {
    RequireReplaceable(path);
    return AgreesToReplace({path}) ? std::optional(OutputFile(path)) : std::nullopt;
}

std::vector<std::optional<OutputFile>> OutputFile::Ask(const QStringList& paths) {
    const QStringList refused = TellRefused(paths);
    const bool replaces = AgreesToReplace(paths);
    std::vector<std::optional<OutputFile>> files;
    for (const QString& path : paths) {
        const bool isWritten = !refused.contains(path) && (replaces || !QFileInfo::exists(path));
        files.push_back(isWritten ? std::optional(OutputFile(path)) : std::nullopt);
    }
    return files;
}

OutputFile OutputFile::FreeName(const QString& path) {
    RequirePathOfThisSystem(path);
    return OutputFile(FreePath(path));
}

OutputFile OutputFile::Own(const QString& path) {
    RequireReplaceable(path);
    return OutputFile(path);
}

QString FreePath(const QString& path) {
    const QFileInfo file(path);
    const QString ending = file.suffix().isEmpty() ? QString() : u'.' + file.suffix();
    QString free = path;
    for (int number = 2; IsTaken(free); ++number)
        free = path.chopped(ending.size()) + u" (%1)"_s.arg(number) + ending;
    return free;
}

bool MayBeReplaced(const QString& path) {
    try {
        RequireReplaceable(path);
        return true;
    } catch (const FileError&) {
        return false;
    }
}

bool AgreesToReplace(QStringList paths) {
    paths.removeIf(
        [](const QString& path) { return !QFileInfo::exists(path) || !MayBeReplaced(path); });
    paths.removeDuplicates();
    if (paths.isEmpty())
        return true;
    const QString others = QString::number(paths.size() - 1);
    return Messages::Installed().AskDestructive(
        paths.size() == 1
            ? u"Файл \"%1\" уже существует! Заместить его?"_s.arg(paths[0])
            : u"Файл \"%1\" и ещё %2 уже существуют! Заместить их?"_s.arg(paths[0], others));
}

void RequireNoDatabase(const QString& path) {
    const QFileInfo file(path);
    if (file.isDir()) {
        QDirIterator files(path, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
        while (files.hasNext())
            RequireNoDatabase(files.next());
        return;
    }
    // What can't be read may be another user's database.
    if (file.isFile() && !file.isReadable())
        throw FileError(u"Нет прав на чтение файла \"%1\". Он остался без изменений."_s.arg(path));
    if (isDatabase && isDatabase(path))
        throw FileError(
            u"Файл \"%1\" принадлежит базе данных. Он остался без изменений."_s.arg(path));
}

void InstallDatabaseTest(bool (*test)(const QString& path)) {
    isDatabase = test;
}
