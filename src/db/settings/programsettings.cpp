/*
 * Loads the settings that the dialog edits, and stores an edited copy of them.
 * `StoreProgramSettings` normalises and checks all changed values before anything is written; then
 * `WriteAll` writes the database rows in a transaction and the machine settings outside it. The
 * loaded copy has two uses: it shows what has changed, and it supplies the machine settings to put
 * back when a write fails. The formula for backup names is read and stored separately.
 */
#include "db/settings/programsettings.h"

#include "data/dbfile.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/opening/knowndatabases.h"
#include "db/opening/serverconnection.h"
#include "db/opening/serveropening.h"
#include "db/settings/knownsettings.h"
#include "db/settings/rereading.h"
#include "db/tables/tables.h"
#include "db/upkeep/folders.h"
#include "db/users/rights.h"
#include "sql/server/connectionstring.h"
#include "util/files/fileerror.h"
#include "util/files/paths.h"
#include "util/machine/regstore.h"
#include "util/text/numbers.h"

#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>
#include <QTemporaryFile>

#include <algorithm>
#include <ranges>

using namespace Qt::StringLiterals;

namespace {

using Scope = KnownSetting::Scope;
using Kind = KnownSetting::Kind;

const QString connectionKey = u"ConnectionString"_s;

/// The settings that the dialog edits.
auto EditedSettings() {
    // The view holds a span over the catalogue, which lives as long as the program, so it may be
    // returned.
    return std::views::filter(
        KnownSettings(), [](const KnownSetting& setting) { return setting.scope != Scope::Other; });
}

// A personal setting carries the user's number: "AutoRefresh" of user 5 is "5.AutoRefresh". The
// connection string has another name when a server is used, so the strings for a file and for a
// server don't overwrite each other.
QString StoredName(const KnownSetting& setting, int userId) {
    if (setting.kind == Kind::Connection && UsesServer())
        return u"MsSqlConnectionString"_s;
    return setting.scope == Scope::Personal ? u"%1.%2"_s.arg(userId).arg(setting.key) : setting.key;
}

bool MayChange(const KnownSetting& setting) {
    // Settings of the machine can be changed with no database open; all others need one.
    if (setting.scope != Scope::Machine && !CDb::Instance().IsOpen())
        return false;
    // This returns before the check for an administrator below, so without a server any user may
    // change it.
    if (setting.key == u"ShowDbList")
        return !UsesServer();
    if (setting.key == u"SometimesCompact" && UsesServer())
        return false;
    return setting.scope == Scope::Personal || IsAdministrator();
}

/// Returns the value in the form in which it is shown and stored.
QString Normalised(const KnownSetting& setting, const QString& text) {
    QString value = text.trimmed();
    if (setting.kind == Kind::Connection)
        TakePassword(value);
    // The user's number doesn't matter here, because defaults are found by the last part of the
    // name. "MsSqlConnectionString" is not in the catalogue, so with a server an empty string
    // stays empty instead of becoming the default for a file.
    if (value.isEmpty())
        return DefaultOfSetting(StoredName(setting, 0));
    if (setting.kind == Kind::Switch)
        return TextToBoolean(value) ? u"1"_s : u"0"_s;
    if (setting.kind == Kind::Number) {
        // A negative number becomes 0, and the refresh interval is raised to its own minimum.
        const int least = setting.key == u"RefreshByTimerSeconds" ? minRefreshSeconds : 0;
        return QString::number(std::max(TextToLong(value), least));
    }
    return value;
}

QString Read(const KnownSetting& setting, int userId) {
    // Others get an empty text for these two. Left as it is, it counts as no change when the
    // settings are stored, so the real value is not overwritten.
    if (!IsAdministrator() && (setting.key == u"BackupFolder" || setting.key == connectionKey))
        return {};
    CDb& db = CDb::Instance();
    const QString name = StoredName(setting, userId);
    if (setting.scope == Scope::Machine)
        return Normalised(setting, GetRegSetting(name));
    return Normalised(setting, db.IsOpen() ? db.ReadOwnSetting(name) : QString());
}

// Checks.

bool CanWriteTo(const QString& folder) {
    // Permission bits don't tell the truth about network shares and read-only disks.
    return QTemporaryFile(CombinePath(folder, u".XXXXXX"_s)).open();
}

void CheckFolder(const QString& key, const QString& text) {
    // `refuse` always throws, so the code after a call runs only if the check has passed.
    const auto refuse = [&](const QString& reason) { throw RefusedSetting{key, reason.arg(text)}; };
    const bool isOnServer = key == u"BackupFolder" && CDb::Instance().Con().IsOnServer();
    if (!IsAbsolutePath(text) && !(isOnServer && text.isEmpty()))
        refuse(u"Укажите полный путь к папке \"%1\"."_s);
    // The server writes the backups under its own account, and alone knows where it may.
    if (isOnServer)
        return;
    // `cleanPath` also drops a slash at the end, with which `path()` below would give the folder
    // itself instead of the one above it.
    const QFileInfo folder(QDir::cleanPath(FromStoredPath(text)));
    // For a missing "D:/Data/Backups" the test file goes into "D:/Data". A file that already has
    // the folder's name is refused. An existing folder for templates is not tested for writing,
    // since it may be read-only.
    if (!folder.isDir()) {
        // A missing folder is made when it is first needed, but the folders above it are not.
        if (folder.exists() || !folder.isAbsolute() || !CanWriteTo(folder.path()))
            refuse(u"Папка \"%1\" не найдена, и создать ее невозможно."_s);
    } else if (key != u"TemplatesFolder" && !CanWriteTo(folder.filePath())) {
        refuse(u"В папку \"%1\" невозможно записывать файлы. Выберите другую папку."_s);
    }
}

/// Refuses a string with which the next start would open nothing.
void CheckFileConnection(const QString& connectionString) {
    const CDb& db = CDb::Instance();
    const QString path = db.IsOpen() ? db.DbName() : GetDatabasePath();
    const QString file = FromStoredPath(DataSourceOf(connectionString, path));
    if (file.isEmpty())
        throw RefusedSetting{connectionKey,
                             u"В строке соединения не указан файл базы данных. Добавьте "
                             u"\"Data Source=<%Path%>\" или очистите строку."_s};
    // Closing the open file after a look into it would drop its locks.
    if (QFileInfo(file) != QFileInfo(path) && DbFile::KindOf(file) != DbFile::Kind::Ours)
        throw RefusedSetting{connectionKey,
                             u"База данных \"%1\" из строки соединения не найдена."_s.arg(file)};
}

void CheckChange(const KnownSetting& setting, const QString& value) {
    if (!MayChange(setting))
        throw DbError::ChangeDenied();
    if (setting.kind == Kind::Folder)
        CheckFolder(setting.key, value);
    if (setting.kind == Kind::Connection && !UsesServer())
        CheckFileConnection(value);
}

// Writes.

/// Switching the forms on for all tables notes which had them before, and those keep them when it
/// is switched off again.
void SwitchEditInFormOfAllTables(bool on) {
    // Say that table A has the forms on and B has not. Switching on stores "1" for both and notes
    // "A"; switching off keeps A, clears B and empties the note. A table whose own setting was
    // turned off in between stays off.
    CDb& db = CDb::Instance();
    const QString noteName = u"TablesEditedInForm"_s;
    const QStringList noted = db.ReadOwnSetting(noteName).split(u'|');
    QStringList inForm;
    for (const QString& table : GetTablesList()) {
        if (table == u"tblSettings" || table.startsWith(u"#Tmp", Qt::CaseInsensitive))
            continue;
        const QString name = table + u".EditInForm"_s;
        const bool isInForm = TextToBoolean(db.ReadOwnSetting(name));
        if (isInForm)
            inForm += table;
        const bool staysOn = on || (isInForm && noted.contains(table));
        db.StoreOwnSetting(name, staysOn ? u"1"_s : QString());
    }
    db.StoreOwnSetting(noteName, on ? inForm.join(u'|') : QString());
}

void WriteDatabaseSettings(const ProgramSettings& loaded, const ProgramSettings& edited) {
    CDb& db = CDb::Instance();
    // Only an administrator may store settings on behalf of another user.
    if (!IsAdministrator() && edited.userId != db.UserID())
        throw DbError::ChangeDenied();
    // A user's setting is not written when it equals the value in memory, which may be out of date.
    RereadSettings();
    for (const KnownSetting& setting : EditedSettings()) {
        const QString value = edited.values[setting.key];
        const bool isChanged = value != loaded.values[setting.key];
        // Personal values go to `StoreSetting` even if unchanged, common ones only if changed.
        // Those of scope `Mode` are not stored here.
        if (setting.scope == Scope::Personal || (setting.scope == Scope::Common && isChanged))
            db.StoreSetting(StoredName(setting, edited.userId), value);
        if (setting.key == u"EditInForm" && isChanged)
            SwitchEditInFormOfAllTables(value == u"1");
    }
    StoreTabList(edited.tabs, {edited.userId});
}

void WriteMachineSettings(const ProgramSettings& settings) {
    const auto write = [](const QString& name, const QString& value) {
        // Equal values are skipped, so a file that can't be written raises no error unless
        // something has to change.
        if (GetRegSetting(name) != value && !SaveRegSetting(name, value))
            throw FileError(u"Не удалось записать файл настроек этого компьютера."_s);
    };
    // This stores the engine explicitly when nothing is stored yet. Otherwise the value equals
    // itself and nothing is written.
    write(u"DBMS"_s, GetRegSetting(u"DBMS"_s, EngineName(Engine::File).toString()));
    for (const KnownSetting& setting : EditedSettings()) {
        // Without `MayChange` the empty connection string that `Read` gives to other users would
        // replace the real one.
        if (setting.scope == Scope::Machine && MayChange(setting))
            write(StoredName(setting, settings.userId), settings.values[setting.key]);
    }
}

void WriteAll(const ProgramSettings& loaded, const ProgramSettings& edited) {
    // The transaction exists only if a database was open at loading. An exception before `Commit`
    // leaves it uncommitted.
    std::optional<Transaction> transaction;
    if (loaded.hasDatabase) {
        transaction.emplace(CDb::Instance().Con());
        WriteDatabaseSettings(loaded, edited);
    }
    // Machine settings are outside the transaction, so they need an undo of their own. The guard
    // is set after the database writes, as nothing of the machine has changed before, and is
    // dismissed only after the commit, so a failed commit also puts the old values back.
    auto undo = qScopeGuard([&] { Step([&] { WriteMachineSettings(loaded); }); });
    WriteMachineSettings(edited);
    if (transaction)
        transaction->Commit();
    undo.dismiss();
}

}  // namespace

bool MayChangeProgramSetting(const QString& key) {
    // The view can't be const, because a filter view searches for its first element when iteration
    // begins.
    auto settings = EditedSettings();
    const auto setting = std::ranges::find(settings, key, &KnownSetting::key);
    return setting != settings.end() && MayChange(*setting);
}

ProgramSettings LoadProgramSettings(int userId) {
    ProgramSettings settings{.userId = userId, .hasDatabase = CDb::Instance().IsOpen()};
    if (settings.hasDatabase) {
        // Rereading comes first, so that the tabs and values are not taken from memory that is out
        // of date.
        RereadSettings();
        settings.tabs = GetTabList(userId);
    }
    for (const KnownSetting& setting : EditedSettings())
        settings.values[setting.key] = Read(setting, userId);
    return settings;
}

ProgramSettings StoreProgramSettings(const ProgramSettings& loaded, ProgramSettings edited) {
    // The password has to go before the comparison: the loaded string has none, and typing just a
    // password would otherwise count as a change of the string.
    const QString password = TakePassword(edited.values[connectionKey]);
    for (const KnownSetting& setting : EditedSettings()) {
        QString& value = edited.values[setting.key];
        // The value is compared again after normalising, so "060" in place of "60" is no change
        // and needs no rights. Untouched values are not normalised.
        if (value != loaded.values[setting.key])
            value = Normalised(setting, value);
        if (value != loaded.values[setting.key])
            CheckChange(setting, value);
    }
    WriteAll(loaded, edited);
    // A database file has no password, so only that of a server is kept.
    if (!password.isEmpty() && UsesServer() && IsAdministrator())
        KeepServerPassword(password);
    // The returned copy has the normalised values and no password.
    return edited;
}

QString ProposedBackupFormula() {
    // `ReadOwnSetting` gives what is stored, so the default of the catalogue doesn't show here.
    // The proposal adds the time to the date, with an underscore because a Windows file name can't
    // hold a colon.
    const QString stored = CDb::Instance().ReadOwnSetting(u"BackupFileFormula"_s);
    return stored.isEmpty() ? u"FORMAT(NOW, 'yyyy-mm-dd hh_mm') & '.mdb'"_s : stored;
}

void StoreBackupFormula(const QString& formula) {
    const QString key = u"BackupFileFormula"_s;
    if (!IsAdministrator())
        throw DbError::ChangeDenied();
    // Clearing the last error first ensures that a description shown below comes from this
    // formula. If there is none, trimming removes the blank lines after the message.
    CurrentError::Last().Clear();
    if (BackupNameOf(formula).isEmpty()) {
        const QString reason = u"По этой формуле не удалось вычислить имя файла.\n\n"_s +
                               CurrentError::Last().description;
        throw RefusedSetting{key, reason.trimmed()};
    }
    CDb::Instance().StoreSetting(key, formula.trimmed());
}
