#include "data/backend.h"
#include "data/databaseidentity.h"
#include "data/dbfile.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "db/opening/knowndatabases.h"
#include "db/opening/olddatabase.h"
#include "db/opening/serveropening.h"
#include "db/opening/serverrights.h"
#include "db/openingscreen.h"
#include "db/settings/knownsettings.h"
#include "db/tables/tables.h"
#include "db/upkeep/backup.h"
#include "db/upkeep/dailybackup.h"
#include "db/upkeep/structurecheck.h"
#include "db/upkeep/upgrade.h"
#include "db/upkeep/versions.h"
#include "db/upkeep/visitpatients.h"
#include "db/users/accounts.h"
#include "db/users/rights.h"
#include "db/users/signin.h"
#include "sql/server/connectionstring.h"
#include "util/files/paths.h"
#include "util/files/tempfiles.h"
#include "util/machine/regstore.h"
#include "util/messages.h"
#include "util/values/number.h"

#include <QFileInfo>
#include <QScopedValueRollback>

#include <functional>

using namespace Qt::StringLiterals;

namespace {

bool IsOn(const QString& switchValue) {
    return Values::Val(switchValue) != 0;
}

void Tell(const QString& text, Messages::Icon icon) {
    Messages::Installed().ShowMessage(text, icon);
}

QString ChooseFile(const CDb& db) {
    const QString path = OpeningScreen::Installed().ChooseDatabase();
    if (path.isEmpty() || !db.IsOpen() || QFileInfo(path) != QFileInfo(db.DbName()))
        return path;
    Tell(u"Данная база данных уже открыта"_s, Messages::Icon::Information);
    return {};
}

bool NamesServerDatabase(const CDb::Opening& opening) {
    return !opening.showDialog && !IsAbsolutePath(opening.path) &&
           (UsesServer() || CDb::Instance().Con().IsOnServer());
}

/// Returns the file that this machine's connection string makes of the chosen path.
QString FileToOpen(const QString& path) {
    return FromStoredPath(DataSourceOf(GetMachineSetting(u"ConnectionString"_s), path));
}

/// The end of the program backs up only what is open then.
void BackUpBeforeLeaving() {
    OpeningScreen::Installed().CloseTables();
    if (const std::optional<DueBackup> backup = PlanBackup())
        MakeDueBackup(*backup);
}

/// `returns` means that the same database is opened again.
void MakeRoom(CDb& db, bool returns) {
    if (db.IsOpen() && !returns)
        Step(BackUpBeforeLeaving);
    OpeningScreen::Installed().ShowProgressStep(u"Открытие базы данных..."_s);
    db.CloseConnection();
}

void RequireAdministrator() {
    if (!TableExists(u"tblUsers"_s))
        CreateUsersTable();
    const bool hasNobody = GetAccounts().empty();
    const QString added = AddMissingAdministrator();
    // Other users need not learn how to become administrators.
    if (hasNobody && !added.isEmpty())
        IntroduceAdministrator(added);
}

/// Brings the database to this version's format. Returns false when it can't be used, because the
/// server lets only an administrator create what is missing.
bool Upgrade(CDb& db, int& step) {
    const bool hasMainView = TableExists(u"qdfMain"_s);
    const auto isPrepared = [&] {
        return hasMainView && !db.OldVersion() && (db.IsReadOnly() || CanAskForCommits(db.Con()));
    };
    if (db.Con().IsOnServer() && !isPrepared() && !CheckRightToUpgrade(db.Con()))
        return hasMainView;
    if (UpgradeDbStructure())
        db.RefreshDictionary();
    step = 10;
    if (!hasMainView && !db.HasFixedStructure() && !db.IsReadOnly())
        db.ReCreateView(u"qdfMain"_s, u"tblMain"_s);
    return true;
}

/// Runs `open`, and again while others lock the file and the user wants to wait for them: a
/// colleague's long save must not leave him with an empty window. `close` undoes what `open` began.
void OpenWhenFree(const std::function<void()>& open, const std::function<void()>& close) {
    Messages& messages = Messages::Installed();
    for (;;) {
        try {
            return open();
        } catch (const DbError& error) {
            if (error.kind() != DbError::Kind::Locked)
                throw;
            close();
            if (!messages.AskYesNo(error.Text() + u"\n\nПопробовать ещё раз?"_s))
                return messages.ShowStatus(u"Готово"_s);
        }
    }
}

std::optional<CDb::User> SignIn(const std::optional<CDb::User>& known) {
    if (!CDb::Instance().IsReadOnly())
        RequireAdministrator();
    std::optional<CDb::User> user = known ? FindSameUser(*known) : std::nullopt;
    if (!user)
        user = OpeningScreen::Installed().SignIn();
    if (user) {
        RecordSignIn(*user);
        DeleteTempFiles();
    }
    return user;
}

/// What somebody is told who has just come into the database.
void Greet(const CDb& db) {
    if (IsAdministrator() && db.SignedIn().hasInitialPassword)
        Tell(
            u"Под вашим именем может войти любой: пароль начальный, или его нет. Задайте свой в "
            u"таблице \"Пользователи\" (меню \"Таблицы\"), в колонке \"Пароль\"."_s,
            Messages::Icon::Warning);
    CatchUpOnBackup();
}

}  // namespace

void CDb::ConnectToDb(const Opening& opening) {
    // The sign-in window lets other events run.
    if (m_isConnecting || (IsOpen() && !Host::Installed().CommitAllGrids()))
        return;
    const QScopedValueRollback connecting(m_isConnecting, true);
    int step = 1;
    // After maintenance, the user comes back to where he was.
    const bool returns = opening.user && (!IsOpen() || opening.user->id == UserID());
    try {
        if (NamesServerDatabase(opening))
            OpenOnServer(opening, step);
        else
            OpenFile(opening, step);
        if (IsOpen() && !returns)
            Step([&] { Greet(*this); });
    } catch (const std::exception& error) {
        Messages::Installed().ShowErrorMessage(u"CDb.ConnectToDb line "_s + QString::number(step),
                                               error);
        // A file that can't be opened is no reason to close the other one.
        if (step > 1)
            CloseConnection();
        Messages::Installed().ShowStatus(u"Готово"_s);
    }
}

void CDb::OpenFile(const Opening& opening, int& step) {
    QString path = opening.showDialog       ? ChooseFile(*this)
                   : opening.path.isEmpty() ? GetDatabasePath()
                                            : FromStoredPath(opening.path);
    if (path.isEmpty())
        return;
    // A known user returns to the file that he had open, whatever the string says by now.
    QString file = opening.user ? path : FileToOpen(path);
    if (DbFile::KindOf(file) == DbFile::Kind::RealJet) {
        path = file = OpenOldDatabase(file);
        if (path.isEmpty())
            return;
    }
    const auto open = [&] {
        DbFile::RequireOurs(file);
        step = 2;
        MakeRoom(*this, opening.user || DbFile::IsSameFile(file, DbName()));
        step = 4;
        m_engine = Engine::File;
        m_con.Open(file);
        CheckAndSignIn(opening.user, step);
    };
    try {
        OpenWhenFree(open, [&] {
            if (step > 1)
                CloseConnection();
        });
    } catch (const DbError& error) {
        const bool mayBeDamaged =
            error.kind() == DbError::Kind::Damaged || error.kind() == DbError::Kind::Other;
        if (!mayBeDamaged || !DbFile::IsDamaged(file))
            throw;
        if (step > 1)
            CloseConnection();
        if (!OfferRestore(file, error.Text()))
            return;
        open();
    }
    if (IsOpen())
        RememberDatabase(path);
}

void CDb::OpenOnServer(const Opening& opening, int& step) {
    step = 2;
    MakeRoom(*this, opening.user || (m_con.IsOnServer() && opening.path == DbName()));
    step = 4;
    m_engine = Engine::SqlServer;
    const ServerOpening result = ConnectToServer(m_con, opening.path);
    if (result == ServerOpening::Cancelled)
        return Host::Installed().ExitApp(false);
    ForgetOtherDatabase();
    m_membership = Membership{.readOnly = !CheckRightToWrite(m_con)};
    // A password that one database has accepted is no key to another.
    CheckAndSignIn(result == ServerOpening::Opened ? opening.user : std::nullopt, step);
}

void CDb::CheckAndSignIn(const std::optional<User>& knownUser, int& step) {
    OpeningScreen& screen = OpeningScreen::Installed();
    const auto refuse = [&] {
        CloseConnection();
        Host::Installed().ExitApp(false);
    };
    screen.RefreshStatusBarPanels();

    step = 7;
    screen.ShowProgressStep(u"Обновление словаря..."_s);
    if (!CheckAppTitle({u"tblMain"_s, u"tblSettings"_s}))
        return CloseConnection(true);
    step = 8;
    if (!CheckAppVersion())
        return refuse();

    step = 9;
    // At once: while this user types his password, others may enter.
    if (m_con.GetBackend().IsFirstHere())
        ForgetLostUsers();
    if (!m_con.IsOnServer())
        Step([&] { EnsureIdentity(m_con); });
    if (!Upgrade(*this, step))
        return CloseConnection(true);

    step = 11;
    // Without an answer nobody gets in: the default would let him in as administrator.
    m_multiuser = IsOn(ReadOwnSetting(u"Multiuser"_s));
    m_updatesHistoryOn = IsOn(ReadOwnSetting(u"UpdatesHistory"_s));

    step = 12;
    if (m_multiuser) {
        screen.ShowProgressStep(u"Авторизация..."_s);
        const std::optional<User> user = SignIn(knownUser);
        if (!user)
            return refuse();
        SetUser(*user);
    }
    step = 13;
    EnterDatabase();

    step = 15;
    CheckDbStructureWhenDue();
    step = 16;
    LoadPermissions();
    Step(TellOldContradictions);

    step = 18;
    UpdateDatabaseSize();
    screen.RefreshStatusBarPanels();
    step = 19;
    screen.OpenTables();
    screen.ReviewMenuItems();
    Messages::Installed().ShowStatus(u"Готово"_s);
}

bool CDb::DatabaseIsOpen() {
    if (IsOpen())
        return true;
    const Host& host = Host::Installed();
    if (!host.IsStarting() && !host.IsClosingTabs() && !m_isConnecting)
        Tell(
            u"Отсутствует соединение с базой данных. Необходимо открыть какую-либо вашу БД или "
            u"демо-БД."_s,
            Messages::Icon::Warning);
    Messages::Installed().ShowStatus(u"Готово"_s);
    return false;
}

bool CDb::OldVersion() {
    return IsOpen() && Values::Val(GetOwnSetting(u"DbVersion"_s)) < NewestDbVersion;
}

bool CDb::KeepPoz() {
    return IsOn(GetDbSetting(QString::number(UserID()) + u".KeepPoz"_s));
}

bool CDb::BuildTreeAfterFilters() {
    return IsOn(GetDbSetting(QString::number(UserID()) + u".BuildTreeAfterFilters"_s));
}
