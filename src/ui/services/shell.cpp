#include "ui/services/shell.h"

#include "ui/windows/wait.h"
#include "util/files/paths.h"
#include "util/messages.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QProcess>
#include <QSettings>
#include <QStandardPaths>
#include <QUrl>

#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

/// Returns whether the file is a program or script. The permission is not enough, since on a
/// network drive every file has it. If the name shows the kind of file, the file is not opened: it
/// could be the open database, and closing it would release its locks.
bool IsProgram(const QString& path) {
    if (!QFileInfo(path).isExecutable())
        return false;
    const QMimeType kind = QMimeDatabase().mimeTypeForFile(path, QMimeDatabase::MatchExtension);
    if (!kind.isDefault())
        return kind.inherits(u"application/x-executable"_s);
    QFile file(path);
    const QByteArray start = file.open(QIODevice::ReadOnly) ? file.read(4) : QByteArray();
    return start.startsWith("#!") || start == "\177ELF";
}

/// Returns the path of a file or, if allowed, of a folder. Returns an empty text when there is
/// none.
QString FindTarget(const QString& path, bool foldersAllowed) {
    if (const QString file = FindDataFile(path); !file.isEmpty() || !foldersAllowed)
        return file;
    const QString folder = FromStoredPath(path);
    const QString inDataFolder = CombinePath(GetDataFolder(), folder);
    if (QFileInfo(folder).isDir() && IsAbsolutePath(folder))
        return folder;
    return QFileInfo(inDataFolder).isDir() ? inDataFolder : QString();
}

/// Returns the command line of the desktop's text editor, without the placeholder for the file.
QStringList TextEditor() {
    QProcess query;
    query.start(u"xdg-mime"_s, {u"query"_s, u"default"_s, u"text/plain"_s});
    if (!query.waitForFinished(5000))
        return {};
    const QString entry = QString::fromUtf8(query.readAllStandardOutput()).trimmed();
    const QString path = entry.isEmpty()
                             ? QString()
                             : QStandardPaths::locate(QStandardPaths::ApplicationsLocation, entry);
    if (path.isEmpty())
        return {};
    const QSettings settings(path, QSettings::IniFormat);
    // An editor that needs a terminal would run on unseen.
    if (settings.value(u"Desktop Entry/Terminal"_s).toBool())
        return {};
    QStringList command =
        QProcess::splitCommand(settings.value(u"Desktop Entry/Exec"_s).toString());
    command.removeIf([](const QString& part) { return part.startsWith(u'%'); });
    return command;
}

/// Names a file and its folder, so that the user can open it by other means.
void TellNoProgram(const QString& target, const QString& title) {
    const QFileInfo file(target);
    const QString text = u"Не нашлось программы, которая открывает \"%1\"."_s;
    Messages::Installed().ShowMessage(
        file.exists() ? text.arg(file.fileName()) +
                            u"\n\nФайл лежит в папке \"%1\"."_s.arg(file.absolutePath())
                      : text.arg(target),
        Messages::Icon::Warning, title);
}

/// Gives a path or an address to the desktop. Its opener starts in any case and fails a moment
/// later when there is no program; the user is told then.
bool OpenOnDesktop(const QString& target, const QString& title = {}) {
    constexpr int slowestFailure = 10'000;
    // Has no owner, since the end of this program must not end the other one, which some openers
    // wait for.
    auto* opener = new QProcess;
    opener->setStandardOutputFile(QProcess::nullDevice());
    opener->setStandardErrorFile(QProcess::nullDevice());
    opener->setChildProcessModifier([] { ::setsid(); });
    QElapsedTimer sinceStart;
    sinceStart.start();
    QObject::connect(opener, &QProcess::finished, qApp, [=](int exitCode) {
        opener->deleteLater();
        if (exitCode != 0 && !sinceStart.hasExpired(slowestFailure))
            TellNoProgram(target, title);
    });
    opener->start(u"xdg-open"_s, {target});
    if (opener->waitForStarted())
        return true;
    delete opener;
    TellNoProgram(target, title);
    return false;
}

}  // namespace

bool OpenFileInShell(const QString& path, const ShellOptions& options) {
    if (path.isEmpty())
        return false;
    Messages& messages = Messages::Installed();
    messages.ShowStatus(u"Проверяем существование файла %1 ..."_s.arg(path));
    QString target = FindTarget(path, options.foldersAllowed);
    QString parameters;
    if (const qsizetype end = path.indexOf(u" /"_s); target.isEmpty() && end > 0) {
        target = FindTarget(path.left(end).trimmed(), options.foldersAllowed);
        parameters = path.mid(end + 1);
    }
    if (target.isEmpty()) {
        const QString text = u"Файл \"%1\" не найден!"_s.arg(path);
        if (options.messageBox)
            messages.ShowMessage(text, Messages::Icon::Information, options.messageTitle);
        else
            messages.ShowStatus(text, 2);
        messages.ShowStatus(u"Готово"_s);
        return false;
    }
    messages.ShowStatus(u"Запускаем \"%1\"..."_s.arg(path));
    const bool opened = IsProgram(target) ? StartProgram(target, QProcess::splitCommand(parameters))
                                          : OpenOnDesktop(target, options.messageTitle);
    if (opened)
        Pause(options.seconds);
    messages.ShowStatus(u"Готово"_s);
    return opened;
}

bool OpenAddress(const QString& address) {
    return OpenOnDesktop(QUrl::fromUserInput(address).toString(QUrl::FullyEncoded));
}

bool OpenAsText(const QString& path) {
    QStringList command = TextEditor();
    if (command.isEmpty()) {
        Messages::Installed().ShowMessage(u"Не нашлось программы для простого текста."_s,
                                          Messages::Icon::Warning);
        return false;
    }
    const QString program = command.takeFirst();
    return StartProgram(program, command << FromStoredPath(path));
}

bool StartProgram(const QString& program, const QStringList& arguments) {
    return QProcess::startDetached(program, arguments);
}
