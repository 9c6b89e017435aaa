/*
 * Makes a new database file out of the open one. CreateAccessDb checks the user's rights and the
 * path, then Write builds a draft in a temporary folder inside the data folder and compacts it to
 * the chosen path, so a failure while the draft is being built leaves a file already there as it
 * was. The draft begins either as a copy of the open file or as an empty file that RebuildDatabase
 * fills; a server's database goes the second way in every case. What could not be carried over
 * comes back as RebuildLosses and is told in the closing question.
 */
#include "db/upkeep/newdatabase.h"

#include "data/databaseidentity.h"
#include "data/dbfile.h"
#include "data/presence.h"
#include "data/replica/replica.h"
#include "db/cdb.h"
#include "db/host.h"
#include "db/records/foreignkeys.h"
#include "db/tables/tables.h"
#include "db/upkeep/administratoronly.h"
#include "db/upkeep/emptying.h"
#include "db/upkeep/rebuilding.h"
#include "util/files/fileerror.h"
#include "util/files/paths.h"
#include "util/messages.h"
#include "util/text/patterns.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>

#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

const QString title = u"Создание новой БД"_s;
const QString workFolderPrefix = u"tempdb-"_s;

bool IsFromServer() {
    return CDb::Instance().Con().IsOnServer();
}

// Writing over the presence file or the journal would harm the open database as much as writing
// over its file, so all three are compared.
bool BelongsToOpenFile(const QString& path) {
    const QString open = CDb::Instance().DbName();
    return DbFile::IsSameFile(path, open) || DbFile::IsSameFile(path, Presence::FileOf(open)) ||
           QFileInfo(path).absoluteFilePath() == DbFile::JournalOf(open);
}

/// Returns why a new database can't be stored at the path, or an empty text.
QString PathProblem(const QString& path) {
    const QFileInfo file(path);
    const QFileInfo folder(file.absolutePath());
    // On a server the open database has a name but no file of its own here, so there is nothing to
    // compare.
    if (!IsFromServer() && BelongsToOpenFile(path))
        return u"Файл \"%1\" занят открытой сейчас базой данных. Укажите для новой БД другое имя "
               u"файла."_s.arg(path);
    // The name is empty when the path ends in a divider, as in "D:/new/", even if no such folder
    // exists.
    if (file.isDir() || file.fileName().isEmpty())
        return u"\"%1\" — это папка. Укажите имя файла новой БД."_s.arg(path);
    // Asked before the right to write, because a missing folder isn't writable either and the user
    // would get the wrong reason.
    if (!folder.isDir())
        return u"Папка \"%1\", в которой нужно создать БД, не найдена!"_s.arg(folder.filePath());
    if (!folder.isWritable())
        return u"Нет прав на запись в папку \"%1\". Выберите для новой БД другую папку."_s.arg(
            folder.filePath());
    if (file.exists() && !file.isWritable())
        return u"Файл \"%1\" защищён от записи. Заместить его нельзя."_s.arg(path);
    return {};
}

/// A program that was killed at this work has left a copy of the records behind. Younger folders
/// may still be in use.
void RemoveOldWorkFolders() {
    // At 10:01 today, a folder last changed at 10:00 yesterday is removed and one changed at 10:02
    // yesterday stays.
    const QDateTime yesterday = QDateTime::currentDateTime().addDays(-1);
    // The six question marks match the six characters that QTemporaryDir puts in place of the
    // "XXXXXX" in Write. The two patterns have to change together.
    for (const QFileInfo& folder :
         QDir(GetDataFolder())
             .entryInfoList({workFolderPrefix + u"??????"_s}, QDir::Dirs | QDir::NoSymLinks))
        if (folder.lastModified() < yesterday)
            QDir(folder.filePath()).removeRecursively();
}

/// Makes the new database at `path`, still with gaps and with its old counters.
RebuildLosses WriteDraft(const QString& path, const NewDatabase& database) {
    Connection& source = CDb::Instance().Con();
    const bool rebuilds = database.recreateStructure || IsFromServer();
    if (rebuilds) {
        DbFile::Create(path);
        // Set while the file has no records yet, so that the draft is no more open to other users
        // than its source. A server has no file to ask, so only the owner gets access. The right
        // to write is added because a read-only source would otherwise make a draft that can't be
        // filled.
        const QFile::Permissions ofSource =
            IsFromServer() ? QFile::ReadOwner : QFile::permissions(source.Path());
        QFile::setPermissions(path, ofSource | QFile::WriteOwner);
    } else {
        DbFile::Copy(source, path);
    }
    Connection draft;
    draft.Open(path);
    // Before the tables are emptied, or an exchange would delete their rows in the whole set.
    Replica::LeaveSet(draft);
    // The copy of a file has that of its source.
    DatabaseIdentity::New().Write(draft.File());
    // Declared after the connection, so it ends before the connection does. When a step below
    // throws, nothing is committed, and the draft disappears with the work folder of Write.
    Transaction transaction(draft);
    RebuildLosses losses;
    if (rebuilds)
        losses = RebuildDatabase(draft, database.clearTables);
    // A rebuilt table is empty already, but the settings that go with its rows were copied.
    EmptyTables(draft, database.clearTables);
    DeleteDefaultsFrom(draft, database.clearTables);
    if (database.clearConstants)
        EmptyConstants(draft);
    // The pattern takes each setting whose name ends in ".Filters". A rebuilt copy of a file
    // passes here too; one from a server keeps these settings.
    if (!IsFromServer())
        ForgetFilters(draft, u"SettingName LIKE '%.Filters'"_s);
    transaction.Commit();
    return losses;
}

// The destructor of the temporary folder deletes the draft both after success and after an
// exception. Only a killed program leaves one behind, which the next call removes once it is old
// enough.
RebuildLosses Write(const NewDatabase& database) {
    RemoveOldWorkFolders();
    const QTemporaryDir work(CombinePath(GetDataFolder(), workFolderPrefix + u"XXXXXX"_s));
    if (!work.isValid())
        throw FileError(u"Не удаётся создать временный файл в папке \"%1\""_s.arg(GetDataFolder()),
                        errno);
    const QString draft = work.filePath(u"tempdb.mdb"_s);
    const RebuildLosses losses = WriteDraft(draft, database);
    // Only pages in use are written, so nothing of the deleted rows reaches the new file.
    DbFile::Compact(draft, database.path, EmptyTablesWithHeldKeys(database.clearTables));
    return losses;
}

/// Returns one paragraph for each kind of loss.
QString LossesText(const RebuildLosses& losses) {
    // Each paragraph ends with an empty line, because CreateAccessDb puts its question straight
    // after this text. Without losses the text is empty and the question stands alone.
    QString text;
    if (!losses.views.isEmpty())
        text +=
            u"Представления %1 не были откопированы по каким-то причинам. Необходимо перенести "
            u"их вручную, соблюдая осторожность.\n\n"_s.arg(losses.views.join(u", "));
    if (!losses.columns.isEmpty())
        text += u"Не перенесены поля: %1.\n\n"_s.arg(losses.columns.join(u", "));
    QStringList rows;
    // Three damaged rows of tblMain give "tblMain — 3". The map is sorted, so the tables come in
    // the order of their names.
    for (const auto& [table, count] : losses.rows)
        rows += u"%1 — %2"_s.arg(table, QString::number(count));
    if (!rows.isEmpty())
        text += u"Не удалось перенести целиком записей: %1.\n\n"_s.arg(rows.join(u", "));
    // Joined by semicolons, since one entry may have commas of its own, as "tblMain (LastName,
    // FirstName)" does.
    if (!losses.indexes.isEmpty())
        text += u"Не перенесены индексы: %1.\n\n"_s.arg(losses.indexes.join(u"; "));
    return text;
}

}  // namespace

std::vector<ClearableTable> GetClearableTables() {
    CDb& db = CDb::Instance();
    std::vector<ClearableTable> tables;
    // Views have no rows to delete, and the settings table isn't offered to the user at all.
    for (const auto& [name, type] : db.Cat().Tables()) {
        if (type != u"TABLE" || IsLikeAny(name, false, {u"~*"_s, u"tblSettings"_s}))
            continue;
        const QString caption = db.GetTableCaption(name).trimmed();
        // In a multi-user database the table of users is offered but not proposed, so its accounts
        // are lost only when somebody chooses that.
        tables.push_back({.name = name,
                          .text = caption.isEmpty() ? name : u"%1 (%2)"_s.arg(caption, name),
                          .proposed = !(name == u"tblUsers" && db.Multiuser())});
    }
    return tables;
}

// With a database open, MayReplaceData gives the answer. Without one there is no structure to
// copy, so the answer is no.
bool MayCreateDb() {
    // In a copy without the table of users, anybody would be the administrator.
    if (CDb::Instance().IsOpen())
        return MayReplaceData(title);
    Messages::Installed().ShowMessage(
        u"Новая база данных создается на основе структуры текущей БД, поэтому вы не можете создать "
        u"новую БД не имея соединения с какой-либо БД. Необходимо сначала открыть какую-либо вашу "
        u"БД или демо-БД."_s,
        Messages::Icon::Information);
    return false;
}

QString NewDbPath(const QString& typedName) {
    const QString path = FromStoredPath(typedName.trimmed());
    // A file that exists keeps its name whatever its suffix, because it is the one to be replaced.
    const QString existing = FindDataFile(path);
    if (!existing.isEmpty())
        return QFileInfo(existing).absoluteFilePath();
    // Without the suffix, no dialog for opening a database would list the file.
    const bool hasSuffix = path.isEmpty() || path.endsWith(u".mdb", Qt::CaseInsensitive);
    // "new" becomes "new.mdb" in the data folder, "new.MDB" stays as typed, and an absolute path
    // keeps its own folder. An empty path gives the data folder itself, which PathProblem then
    // refuses as a folder.
    return QDir(GetDataFolder()).absoluteFilePath(hasSuffix ? path : path + u".mdb"_s);
}

bool CanStoreDbAt(const QString& path, const QString& boxTitle) {
    const QString problem = PathProblem(path);
    if (!problem.isEmpty())
        Messages::Installed().ShowMessage(problem, Messages::Icon::Warning,
                                          boxTitle.isEmpty() ? title : boxTitle);
    return problem.isEmpty();
}

bool CreateAccessDb(const NewDatabase& database) {
    Messages& messages = Messages::Installed();
    // The grids come last, so edits are saved only when nothing else stands in the way. They must
    // be saved before Write, or the new database would lack what was just typed.
    if (!MayCreateDb() || database.path.isEmpty() || !CanStoreDbAt(database.path) ||
        !Host::Installed().CommitAllGrids())
        return false;
    messages.ShowStatus(u"Создаем новую базу данных..."_s, 1);
    RebuildLosses losses;
    try {
        losses = Write(database);
    } catch (const std::exception& error) {
        messages.ShowErrorMessage(
            IsFromServer() ? u"CDb.CreateAccessDbBySqlDb"_s : u"CDb.CreateAccessDb"_s, error);
        return false;
    }
    messages.ShowStatus(u"Новая база данных создана"_s, 1);
    messages.ShowStatus(u"Готово"_s);
    if (messages.AskYesNo(LossesText(losses) + u"Новая база данных \"%1\" успешно создана. "
                                               u"Открыть её?"_s.arg(database.path),
                          title))
        CDb::Instance().ConnectToDb({.path = database.path});
    // True even if the user declines to open the database, since it has been made either way.
    return true;
}
