#include "util/files/outputfile.h"

#include "util/files/fileerror.h"
#include "util/files/oldpaths.h"
#include "util/messages.h"

#include <QDirIterator>
#include <QFileInfo>
#include <QRegularExpression>

#include <algorithm>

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

/// Returns "Счёт (2).docx" for "Счёт.docx".
QString WithNumber(const QString& path, int number) {
    const QFileInfo file(path);
    const QString ending = file.suffix().isEmpty() ? QString() : u'.' + file.suffix();
    return path.chopped(ending.size()) + u" (%1)"_s.arg(number) + ending;
}

/// Returns the first path, and how many others there are.
QString Listed(const QStringList& paths) {
    const QString first = u"\"%1\""_s.arg(paths[0]);
    return paths.size() == 1 ? first
                             : u"%1 и ещё %2"_s.arg(first, QString::number(paths.size() - 1));
}

/// Asks what to do about the files that are open in a word processor, as long as there are any and
/// the user wants to look again. Returns whether he wants new files beside them. `count` files are
/// to be written in all.
bool MakesBesideOpen(const QStringList& existing, qsizetype count, QStringList& open) {
    for (;;) {
        open = existing;
        open.removeIf([](const QString& path) { return !IsOpenElsewhere(path); });
        if (open.isEmpty())
            return false;
        QString text =
            open.size() == 1
                ? u"Файл %1 открыт в другой программе, поэтому заместить его нельзя.\n\nЗакройте "
                  u"его и проверьте ещё раз или создайте новый файл рядом, под другим именем."_s
                : u"Файл %1 открыты в другой программе, поэтому заместить их нельзя.\n\nЗакройте "
                  u"их и проверьте ещё раз или создайте новые файлы рядом, под другими именами."_s;
        if (count > open.size())
            text += open.size() == 1 ? u" Если отменить, он останется прежним, а остальные файлы "
                                       u"будут созданы."_s
                                     : u" Если отменить, они останутся прежними, а остальные файлы "
                                       u"будут созданы."_s;
        const int answer = Messages::Installed().AskWhich(
            text.arg(Listed(open)), {u"Проверить ещё раз"_s, u"Создать рядом"_s});
        if (answer != 0)
            return answer == 1;
    }
}

/// Asks one question, with "Нет" preselected.
bool AgreesToReplace(const QStringList& existing) {
    if (existing.isEmpty())
        return true;
    const QString text = existing.size() == 1 ? u"Файл %1 уже существует! Заместить его?"_s
                                              : u"Файл %1 уже существуют! Заместить их?"_s;
    return Messages::Installed().AskDestructive(text.arg(Listed(existing)));
}

}  // namespace

std::optional<OutputFile> OutputFile::Ask(const QString& path) {
    RequireReplaceable(path);
    return Ask(QStringList(path)).front();
}

std::vector<std::optional<OutputFile>> OutputFile::Ask(const QStringList& paths) {
    const QStringList refused = TellRefused(paths);
    QStringList existing = paths;
    existing.removeIf(
        [&](const QString& path) { return !QFileInfo::exists(path) || refused.contains(path); });
    existing.removeDuplicates();
    QStringList open;
    QStringList closed;
    bool makesBeside = false;
    bool replaces = false;
    // A word processor that is still starting locks the file while the user reads the question.
    do {
        makesBeside = MakesBesideOpen(existing, paths.size(), open);
        closed = existing;
        closed.removeIf([&](const QString& path) { return open.contains(path); });
        replaces = AgreesToReplace(closed);
    } while (replaces && std::ranges::any_of(closed, IsOpenElsewhere));

    std::vector<std::optional<OutputFile>> files;
    for (const QString& path : paths) {
        if (open.contains(path) && makesBeside)
            files.push_back(OutputFile(FreePath(path, paths)));
        else if (refused.contains(path) || open.contains(path) ||
                 (!replaces && QFileInfo::exists(path)))
            files.emplace_back();
        else
            files.push_back(OutputFile(path));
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

QString FreePath(const QString& path, const QStringList& taken) {
    QString free = path;
    for (int number = 2; IsTaken(free) || taken.contains(free, Qt::CaseInsensitive); ++number)
        free = WithNumber(path, number);
    return free;
}

QString NewestBeside(const QString& path) {
    static const QRegularExpression numbered(uR"( \((\d+)\)(\.[^.]*)?$)"_s);
    const QFileInfo file(path);
    // Of two that were changed at the same moment, the one with the greater number is newer.
    std::pair newest{file.lastModified(), 1};
    for (const QString& name : file.dir().entryList(QDir::Files, QDir::NoSort)) {
        const int number = numbered.match(name).captured(1).toInt();
        const QFileInfo beside(WithNumber(path, number));
        if (number > 1 && beside.fileName() == name)
            newest = std::max(newest, {beside.lastModified(), number});
    }
    return newest.second > 1 ? WithNumber(path, newest.second) : path;
}

bool IsOpenElsewhere(const QString& path) {
    const QFileInfo file(QFileInfo(path).canonicalFilePath());
    const QString name = file.fileName();
    // Word leaves out up to two letters of a name with more than six. Excel takes the whole name.
    const qsizetype leftOut = std::clamp<qsizetype>(file.completeBaseName().size() - 6, 0, 2);
    const QString locks[] = {u".~lock."_s + name + u'#', u"~$"_s + name,
                             u"~$"_s + name.sliced(leftOut)};
    return std::ranges::any_of(locks, [&](const QString& lock) { return file.dir().exists(lock); });
}

bool MayBeReplaced(const QString& path) {
    try {
        RequireReplaceable(path);
        return true;
    } catch (const FileError&) {
        return false;
    }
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
