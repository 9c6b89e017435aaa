#include "db/upkeep/serverbackup.h"

#include "db/cdb.h"
#include "db/choices.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "db/opening/serveropening.h"
#include "db/upkeep/folders.h"
#include "sql/server/backuptexts.h"
#include "util/files/operations.h"
#include "util/files/paths.h"
#include "util/messages.h"
#include "util/text/trim.h"

#include <QDir>
#include <QRegularExpression>

#include <functional>

using namespace Qt::StringLiterals;

namespace {

/// Returns the path up to and including its last divider, as the server's machine writes it.
QString FolderOf(const QString& path) {
    return path.first(std::max(path.lastIndexOf(u'/'), path.lastIndexOf(u'\\')) + 1);
}

QString WithAskedName(const QString& path) {
    const QString folder = FolderOf(path);
    const QString name = CleanFileName(Host::Installed().AskText(
        {.title = u"Резервное копирование БД"_s,
         .prompt = u"Введите имя файла резервной копии базы данных MS SQL, который будет создан в "
                   u"папке для резервных копий на сервере, где располагается MS SQL Server"_s,
         .text = path.sliced(folder.size())}));
    return name.isEmpty() ? QString() : folder + name;
}

/// Creates a missing folder if it is on this machine. When that fails, the server says why it can't
/// write there.
void MakeFolder(const QString& folder) {
    if (!folder.isEmpty() && !IsOnRemoteServer())
        QDir().mkdir(folder);
}

/// A user who is going home gets no box about a backup that he did not ask for.
void TellRefusal(bool isWanted) {
    Messages& messages = Messages::Installed();
    const QString text = u"Сервер не сделал резервную копию."_s;
    if (isWanted)
        messages.ShowMessage(text + u"\n\n"_s + CurrentError::Last().description,
                             Messages::Icon::Warning, u"Резервное копирование БД"_s);
    else
        messages.ShowStatus(text, 2);
}

QString ChooseServerBackup() {
    const QString title = u"Восстановление резервной копии БД из файла"_s;
    const QString folder = GetBackupFolder();
    Host& host = Host::Installed();
    // A file dialog shows only this machine's files, and not the server's own folder.
    if (folder.isEmpty() || IsOnRemoteServer())
        return host
            .AskText({.title = title,
                      .prompt = u"Введите путь к файлу резервной копии на сервере, где "
                                u"располагается MS SQL Server"_s,
                      .text = folder})
            .trimmed();
    return host.ChooseFileToOpen(
        {.title = title,
         .fileName = GetNewestFile(folder, u"bak"_s),
         .folder = folder,
         .filter = u"Все файлы (*.*)|*.*|Файлы резервных копий баз данных MS SQL (*.bak)|*.bak"_s,
         .filterIndex = 2});
}

/// Returns the database that a backup is named after. The program adds the day, and a formula of
/// the user may leave the database's name out.
QString DatabaseOf(const QString& file) {
    static const QRegularExpression day(
        uR"([ _]*([0-9]{4}-[0-9]{2}-[0-9]{2}|[0-9]{2}\.[0-9]{2}\.[0-9]{4})$)"_s);
    const QString name = GetFileNameOfPath(file, false).trimmed().remove(day);
    const QString open = CDb::Instance().DbName();
    const bool isOpen =
        name.isEmpty() || name.compare(CleanFileName(open), Qt::CaseInsensitive) == 0;
    return isOpen ? open : name;
}

/// Reports a failure.
bool TryRestore(const std::function<void()>& restore) {
    Messages& messages = Messages::Installed();
    messages.ShowStatus(u"Восстановление резервной копии БД..."_s);
    try {
        restore();
        return true;
    } catch (const DbError& error) {
        if (error.kind() == DbError::Kind::Locked) {
            messages.ShowMessage(
                u"База данных не восстановлена: она ещё открыта в другой программе. Закройте её на "
                u"всех компьютерах и повторите."_s,
                Messages::Icon::Warning);
            return false;
        }
        messages.ShowErrorMessage(
            u"RestoreBackup"_s, error,
            {.suffix = u"\n\nДля восстановления вашему имени на сервере нужна роль dbcreator; роли "
                       u"db_owner для этого мало. Администратор сервера может восстановить копию и "
                       u"сам, в SQL Server Management Studio."_s});
        return false;
    }
}

QString SuccessText(const QString& database) {
    return u"База данных '%1' успешно восстановлена."_s.arg(database);
}

/// The server restores no database that is in use, so the statement is sent from another one.
void RestoreOpenDatabase(const QString& file, const QString& title) {
    CDb& db = CDb::Instance();
    const CDb::Opening again = {.path = db.DbName(), .user = db.SignedIn()};
    db.CloseConnection();
    if (TryRestore([&] {
            Connection other;
            OpenServerDatabase(other, u"master"_s);
            other.ExecuteAsWritten(RestoreDatabaseSql(again.path, file));
        }))
        Messages::Installed().ShowMessage(SuccessText(again.path), Messages::Icon::Information,
                                          title);
    db.ConnectToDb(again);
}

}  // namespace

QString BackUpOnServer(const QString& database, const QString& target, bool askName) {
    QString file =
        target.isEmpty() ? database + u".bak"_s : ReplaceSuffix(target, false, u".mdb", u".bak");
    if (askName)
        file = WithAskedName(file);
    if (file.isEmpty())
        return {};
    Messages& messages = Messages::Installed();
    const double seconds = askName ? 1.5 : 0;
    messages.ShowStatus(u"Резервное копирование..."_s, seconds);
    MakeFolder(FolderOf(file));
    if (!Step([&] { CDb::Instance().Con().ExecuteAsWritten(BackupDatabaseSql(database, file)); })) {
        TellRefusal(askName);
        return {};
    }
    if (askName)
        messages.ShowStatus(u"Резервная копия создана"_s, seconds);
    return file;
}

void RestoreOnServer(const QString& title) {
    const QString file = ChooseServerBackup();
    if (file.isEmpty())
        return;
    CDb& db = CDb::Instance();
    Messages& messages = Messages::Installed();
    const QString database = DatabaseOf(file);
    // No connection string could name a database with ";".
    if (database.contains(u';'))
        return messages.ShowMessage(
            u"Имя файла \"%1\" не может быть именем базы данных."_s.arg(file),
            Messages::Icon::Warning, title);
    if (!messages.AskDestructive(
            u"Восстановить базу данных \"%1\" на сервере из копии \"%2\"?\n\nВсё, что введено в "
            u"неё после того, как сделана эта копия, пропадёт."_s.arg(database, file),
            title))
        return;
    if (database == db.DbName())
        return RestoreOpenDatabase(file, title);
    if (TryRestore([&] { db.Con().ExecuteAsWritten(RestoreDatabaseSql(database, file)); }) &&
        messages.AskYesNo(SuccessText(database) + u" Открыть её?"_s, title))
        db.ConnectToDb({.path = database});
}
