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

#include <algorithm>
#include <functional>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

/// Returns the kind that the file's name shows, otherwise the one of its first bytes. A file whose
/// name is enough is not opened: it could be the open database, and closing it would release its
/// locks.
QMimeType KindOf(const QString& path) {
    const QMimeDatabase kinds;
    const QMimeType named = kinds.mimeTypeForFile(path, QMimeDatabase::MatchExtension);
    if (!named.isDefault())
        return named;
    QFile file(path);
    const QByteArray start = file.open(QIODevice::ReadOnly) ? file.read(4096) : QByteArray();
    return start.startsWith("#!") ? kinds.mimeTypeForName(u"application/x-executable"_s)
                                  : kinds.mimeTypeForData(start);
}

bool IsOneOf(const QMimeType& kind, std::initializer_list<QLatin1StringView> kinds) {
    return std::ranges::any_of(kinds, [&](QLatin1StringView each) { return kind.inherits(each); });
}

/// Returns whether the file is a program or script. The permission is not enough, since on a
/// network drive every file has it.
bool IsProgram(const QString& path) {
    return QFileInfo(path).isExecutable() &&
           IsOneOf(KindOf(path), {"application/x-executable"_L1, "application/x-sharedlib"_L1});
}

/// Returns whether a program would run if the desktop got the file. Some kinds need no permission
/// for that: shortcuts, and what Java and Wine run.
bool RunsProgram(const QString& path) {
    const QStringList names{path, QFileInfo(path).canonicalFilePath()};
    return std::ranges::any_of(names, [](const QString& name) {
        return IsProgram(name) ||
               IsOneOf(KindOf(name),
                       {"application/x-desktop"_L1, "application/x-java-archive"_L1,
                        "application/x-java-jnlp-file"_L1, "application/x-ms-dos-executable"_L1,
                        "application/x-msi"_L1, "application/x-ms-shortcut"_L1,
                        "application/vnd.appimage"_L1, "application/x-iso9660-appimage"_L1});
    });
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

/// Names a file and its folder, so that the user can open it by other means. An office program that
/// asks about recovering documents refuses others too.
void TellNoProgram(const QString& target, const QString& title) {
    const QFileInfo file(target);
    Messages::Installed().ShowMessage(
        file.exists()
            ? u"Файл \"%1\" не открылся: для него нет программы, или она ждёт ответа в своём "
              u"окне.\n\nФайл лежит в папке \"%2\"."_s.arg(file.fileName(), file.absolutePath())
            : u"Не нашлось программы, которая открывает \"%1\"."_s.arg(target),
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

/// What an administrator has stored for a button: a file or folder, and for a program also its
/// parameters, which begin with " /".
struct StoredCommand {
    QString target;  ///< Empty when there is no such file.
    QString parameters;
};

StoredCommand ReadCommand(const QString& text, bool foldersAllowed) {
    const QString whole = FindTarget(text, foldersAllowed);
    const qsizetype end = text.indexOf(u" /"_s);
    if (!whole.isEmpty() || end <= 0)
        return {whole, {}};
    return {FindTarget(text.left(end).trimmed(), foldersAllowed), text.mid(end + 1)};
}

void TellProgramRefused(const QString& path, const QString& title) {
    Messages::Installed().ShowMessage(
        u"\"%1\" запускает программу, а ссылки и триггеры открывают только документы, папки и "
        u"страницы.\n\nЕсли программа нужна, администратор может добавить для неё кнопку или пункт "
        u"меню."_s.arg(path),
        Messages::Icon::Warning, title);
}

/// Finds the file and gives it to `open`. Tells the user when there is none.
bool Open(const QString& text, const ShellOptions& options,
          const std::function<bool(const StoredCommand&)>& open) {
    if (text.isEmpty())
        return false;
    Messages& messages = Messages::Installed();
    messages.ShowStatus(u"Проверяем существование файла %1 ..."_s.arg(text));
    const StoredCommand command = ReadCommand(text, options.foldersAllowed);
    if (command.target.isEmpty()) {
        const QString missing = u"Файл \"%1\" не найден!"_s.arg(text);
        if (options.messageBox)
            messages.ShowMessage(missing, Messages::Icon::Information, options.messageTitle);
        else
            messages.ShowStatus(missing, 2);
        messages.ShowStatus(u"Готово"_s);
        return false;
    }
    messages.ShowStatus(u"Запускаем \"%1\"..."_s.arg(text));
    const bool opened = open(command);
    if (opened)
        Pause(options.seconds);
    messages.ShowStatus(u"Готово"_s);
    return opened;
}

}  // namespace

bool OpenFileInShell(const QString& path, const ShellOptions& options) {
    const QString title = options.messageTitle;
    return Open(path, options, [&](const StoredCommand& command) {
        if (!RunsProgram(command.target))
            return OpenOnDesktop(command.target, title);
        TellProgramRefused(command.target, title);
        return false;
    });
}

bool RunStoredCommand(const QString& command, const ShellOptions& options) {
    return Open(command, options, [&](const StoredCommand& stored) {
        return IsProgram(stored.target)
                   ? StartProgram(stored.target, QProcess::splitCommand(stored.parameters))
                   : OpenOnDesktop(stored.target, options.messageTitle);
    });
}

bool OpenAddress(const QString& address) {
    const QUrl url = QUrl::fromUserInput(address);
    if (url.isLocalFile())
        return OpenFileInShell(url.toLocalFile());
    // Others start programs that the desktop has for them, with the address as their parameter.
    const QStringList schemes{u"http"_s, u"https"_s,  u"ftp"_s, u"smb"_s,  u"mailto"_s,
                              u"tel"_s,  u"callto"_s, u"sip"_s, u"skype"_s};
    if (schemes.contains(url.scheme()) && !(url.scheme() == u"smb" && RunsProgram(url.path())))
        return OpenOnDesktop(url.toString(QUrl::FullyEncoded));
    Messages::Installed().ShowMessage(
        u"Адрес \"%1\" не открыт: ссылки открывают только страницы, письма и звонки.\n\n"
        u"Проверьте его начало: обычно это \"https://\"."_s.arg(address),
        Messages::Icon::Warning);
    return false;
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
