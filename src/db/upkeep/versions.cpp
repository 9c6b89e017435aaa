/*
 * Decides whether this program may use a database, by its tables, its owner in `AppTitle` and the
 * version in `AppVersion`. CheckAppTitle and CheckAppVersion work on the open database and may
 * write these settings, while RequireOpenable and ForgetHigherVersion open a file by its path.
 * Both ways share RefuseOwner and the comparison in Version, so a change to either affects both.
 * UpdateDatabaseSize stands apart and only fills a panel of the status bar.
 */
#include "db/upkeep/versions.h"

#include "data/dberror.h"
#include "data/dbfile.h"
#include "data/duecopy.h"
#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "util/files/operations.h"
#include "util/messages.h"
#include "util/values/format.h"

#include <compare>

using namespace Qt::StringLiterals;

namespace {

/// Returns what speaks against the open database, and claims one that has no owner yet.
QString RefuseDatabase(const QStringList& requiredTables) {
    CDb& db = CDb::Instance();
    QStringList tables;
    for (const CatalogueTable& table : db.Cat().Tables())
        tables += table.name;
    // The setting can be read only where its table exists. Without the table the owner is empty,
    // but RefuseOwner then refuses the database anyway.
    const QString owner =
        tables.contains(u"tblSettings") ? db.ReadOwnSetting(u"AppTitle"_s) : QString();
    const QString refusal = RefuseOwner(db.DbName(), tables, owner, requiredTables);
    // An empty owner that was not refused means nobody has claimed the database. One that lacks a
    // required table is refused first and so never claimed.
    if (refusal.isEmpty() && owner.isEmpty())
        Step([&] {
            const ProgramNotes notes(db.Con());
            db.StoreOwnSetting(u"AppTitle"_s, ApplicationName);
        });
    return refusal;
}

QString SettingIn(Database& file, const QString& name) {
    Statement read(file, "SELECT SettingValue FROM tblSettings WHERE SettingName = ?");
    read.BindText(1, name);
    // A missing setting and an empty one both give an empty text.
    return read.Step() ? QString(read.Text(0)) : QString();
}

// Compares versions of the form major.revision by number, so 4.10 is higher than 4.9, which a
// comparison of texts would reverse. The major number must stay the first member, since the
// default comparison goes by their order. What is no number counts as 0, so a missing setting is
// 0.0 and older than any real version.
struct Version {
    short major = 0;
    short revision = 0;

    explicit Version(const QString& text)
        : major(text.section(u'.', 0, 0).toShort()), revision(text.section(u'.', 1).toShort()) {}
    auto operator<=>(const Version&) const = default;
};

}  // namespace

QString RefuseOwner(const QString& path, const QStringList& tables, const QString& owner,
                    const QStringList& requiredTables) {
    const bool hasSettings = tables.contains(u"tblSettings");
    QStringList reasons;
    // An empty owner is no reason to refuse: the database is still unclaimed.
    if (!hasSettings || (!owner.isEmpty() && owner != ApplicationName))
        reasons += u"Данная база данных \"%1\" не является родной для приложения \"%2\"."_s.arg(
            path, ProductTitle);
    // With the settings table present, the reason above can only be a foreign owner, so there is a
    // name to show here.
    if (!reasons.isEmpty() && hasSettings)
        reasons += u"Она для приложения %1."_s.arg(owner);
    // Every missing table is named, not just the first. The comparison respects upper and lower
    // case.
    for (const QString& table : requiredTables)
        if (!tables.contains(table))
            reasons += u"Обязательная таблица %1 в базе данных не найдена!"_s.arg(table);
    return reasons.join(u' ');
}

bool CheckAppTitle(const QStringList& requiredTables) {
    Messages& messages = Messages::Installed();
    try {
        const QString refusal = RefuseDatabase(requiredTables);
        if (refusal.isEmpty())
            return true;
        messages.ShowMessage(refusal, Messages::Icon::Critical);
    } catch (const DbError& error) {
        // Somebody has it to himself at the moment: that says nothing against the database.
        if (error.kind() == DbError::Kind::Locked) {
            messages.ShowMessage(u"ОШИБКА: "_s + error.Text(), Messages::Icon::Critical);
            // The user sees the error, yet the database stays open, unlike after the other errors
            // below.
            return true;
        }
        messages.ShowErrorMessage({}, error);
    }
    return false;
}

bool CheckAppVersion(const QString& running) {
    CDb& db = CDb::Instance();
    return Guarded(true, [&] {
        const QString stored = db.ReadOwnSetting(u"AppVersion"_s);
        // Raises the stored number to the running one, such as 4.9 to 4.10. A read-only database
        // keeps its old number and is still accepted below.
        if (Version(stored) < Version(running) && !db.IsReadOnly())
            Step([&] {
                const ProgramNotes notes(db.Con());
                db.StoreOwnSetting(u"AppVersion"_s, running);
            });
        // `stored` still holds the number read at the start; an older one passes here whether or
        // not it was raised.
        if (Version(stored) <= Version(running))
            return true;
        const QString question =
            u"Данная база данных уже использовалась более новой версией программы \"%1 %2\", "
            u"а ваша текущая версия %3. Необходимо скачать и установить обновление для программы. "
            u"Перейти на страницу программы в Интернет прямо сейчас?"_s;
        // The answer only decides whether the page opens. The database is refused either way.
        if (Messages::Installed().AskYesNo(question.arg(ProductTitle, stored, running),
                                           u"Старая версия программы"_s))
            Host::Installed().OpenAddress(ProductSite + u'/' + ApplicationName + u".htm"_s);
        return false;
    });
}

// Lowers the stored number to that of this version, after which CheckAppVersion and
// RequireOpenable no longer refuse the file for it. This takes away the protection against newer
// formats, so the caller must know that no newer program has used the file.
void ForgetHigherVersion(const QString& path) {
    Database file(path);
    // A missing setting counts as 0.0 and ends here, so the UPDATE below has a row to change.
    if (Version(SettingIn(file, u"AppVersion"_s)) <= Version(ProductVersion))
        return;
    Statement write(file,
                    "UPDATE tblSettings SET SettingValue = ? WHERE SettingName = 'AppVersion'");
    write.BindText(1, QString(ProductVersion));
    write.Step();
}

void RequireOpenable(const QString& path, const QStringList& requiredTables) {
    DbFile::RequireOurs(path);
    // A `Connection` would leave a lock file beside it.
    Database file(path, Database::Access::ReadOnly);
    QStringList tables;
    // The schema also lists views and indexes, so their names are among `tables` too.
    for (Statement names(file, "SELECT name FROM sqlite_schema"); names.Step();)
        tables += names.Text(0);
    // An unclaimed file passes and stays unclaimed; CheckAppTitle claims it once it is open.
    const QString owner =
        tables.contains(u"tblSettings") ? SettingIn(file, u"AppTitle"_s) : QString();
    if (const QString refusal = RefuseOwner(path, tables, owner, requiredTables);
        !refusal.isEmpty())
        throw DbError(DbError::Kind::Other, refusal);
    // Has to follow the check of the owner, which throws when tblSettings is missing; only then
    // can this query run.
    const QString version = SettingIn(file, u"AppVersion"_s);
    if (Version(version) > Version(ProductVersion))
        throw DbError(DbError::Kind::Other,
                      u"База данных \"%1\" уже использовалась более новой версией программы (%2), "
                      u"а ваша текущая версия %3."_s.arg(path, version, ProductVersion));
}

void UpdateDatabaseSize() {
    CDb& db = CDb::Instance();
    Host& host = Host::Installed();
    const QString panel = u"DatabaseSize"_s;
    // A server has no file to measure, so its name is shown instead, or the name of the data
    // source where no server is given.
    if (db.DbEngine() == Engine::SqlServer) {
        const QString server = db.Con().Property(u"Data Source"_s);
        host.SetStatusPanel(panel,
                            server.isEmpty() ? db.Con().Property(u"Data Source Name"_s) : server,
                            u"Сервер"_s);
        return;
    }
    const qint64 size = GetFileSize(db.DbName(), SizeUnit::Kb);
    host.SetStatusPanel(panel, Values::Format(size, u"#,##0"_s) + u" Kb"_s,
                        u"Размер базы данных"_s);
}
