#pragma once

#include "data/catalogue.h"
#include "data/connection.h"
#include "db/permissionrules.h"
#include "db/settings/formulatext.h"
#include "sql/engine.h"
#include "sql/text/builders.h"
#include "util/files/keyedlist.h"

#include <QString>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

class QueryCache;
enum class ReplicaType;

/// Settings by name, loaded once by a caller that reads many. It must hold all that will be asked
/// for, since a missing entry counts as not set.
using SettingsList = KeyedList<>;

struct SettingOptions {
    /// Replaces the default that the catalogue has for the setting (db/settings/knownsettings.h).
    QString defaultValue = {};
    /// Falls back to the administrator's setting when the user has none.
    bool tryAdmin = false;
    /// Falls back from a table's setting to its view's, and the other way round.
    bool tryPairTable = false;
    const SettingsList* settings = nullptr;
};

struct TableAndCaption {
    QString table;  ///< Empty when the text named no table.
    QString caption;
};

struct CaptionOptions {
    bool returnFieldIfNotFound = false;
    bool tryPairTable = false;
    const SettingsList* settings = nullptr;
};

/// The open database: its connection, its settings and who works with it. One instance for the
/// whole run.
///
/// Settings are rows of `tblSettings` under dotted names: "Constants", "tblMain.SubTables",
/// "tblMain.City.Caption", "5.VisibleTabs", "5.qdfMain.GridColWidth" (5 a user's key). A missing
/// row means the default, which is stored only where a user's row must outweigh the
/// administrator's.
class CDb {
public:
    static CDb& Instance();

    CDb() = default;
    Q_DISABLE_COPY_MOVE(CDb)

    Connection& Con() { return m_con; }
    Catalogue& Cat() { return m_cat; }
    bool IsOpen() const { return m_con.GetState() == Connection::IsOpen; }
    /// Returns the open database's path or its name on the server, or an empty text when none is
    /// open.
    QString DbName() const { return m_con.Path(); }
    /// Returns whether the database could not be upgraded to this program's format.
    bool OldVersion();
    Engine DbEngine() const { return m_engine; }
    void SetDbEngine(Engine engine) { m_engine = engine; }

    // The database's place in a replica set (cdb.cpp).

    ::ReplicaType ReplicaType();
    /// Returns whether it belongs to a set. New keys are then random, so the greatest key says
    /// nothing about the age of a record.
    bool IsReplicated();
    /// Returns whether it is a full or partial replica, which gets its structure from the master.
    bool HasFixedStructure();
    /// Returns whether the database can only be read: a replica that was made for that, a file that
    /// is protected from this user's writes, or one on a server where the login lacks rights.
    bool IsReadOnly();

    /// Drops everything that was cached from the database, after work that went past this class.
    void ForgetCachedValues() { m_session.reset(); }

    struct User {
        int id = 1;
        QString name = {};
        QString role = {};  ///< Empty for an ordinary user.
        /// The password that he typed is the initial one, which everybody knows.
        bool hasInitialPassword = false;
    };

    // Opening and closing (opening.cpp, closing.cpp, connectedusers.cpp). These report their own
    // failures; callers check `IsOpen`.

    struct Opening {
        /// A file's path, or on a machine that works with a server the name of a database there.
        /// Empty means the file opened last, or the database that the server's settings name.
        QString path = {};
        /// Asks for the file. If the user cancels, the open database stays open.
        bool showDialog = false;
        /// A user who has already signed in, for example before the program closed the file for
        /// maintenance. No password is asked for if the database has this account.
        std::optional<User> user = {};
    };
    /// Closes the open database, opens the other and signs a user in. After a failure either no
    /// database is open or the program is ending.
    void ConnectToDb(const Opening& opening);
    void CloseConnection(bool clearStatus = false);
    /// Returns whether a database is open, and shows a message when none is.
    bool DatabaseIsOpen();

    /// Returns the keys of the users who have the database open, including this one. A user with
    /// several programs counts once, so use `Connection::Users` to check for exclusive use.
    std::vector<int> ConcurrentUsers();
    QString GetUserNamesByIDs(const std::vector<int>& userIds);

    // Who is signed in.

    static constexpr QStringView administratorRole = u"Администратор";
    static constexpr QStringView userRole = u"Пользователь";
    static constexpr QStringView guestRole = u"Гость";

    const User& SignedIn() const { return m_user; }
    /// Returns false while a database is being opened and nobody has got in yet.
    bool IsEntered() const { return m_isEntered; }
    int UserID() const { return m_user.id; }
    const QString& UserName() const { return m_user.name; }
    const QString& UserRole() const { return m_user.role; }
    void SetUser(const User& user);
    /// In a database without sign-in, the user is number 1 and may do everything.
    void SetNoUser() { m_user = {.role = administratorRole.toString()}; }
    /// Returns the key of the administrator who was added first, or 1 when there is none.
    int AdminUserID();
    bool Multiuser() const { return m_multiuser; }
    void SetMultiuserOn(bool on) { m_multiuser = on; }
    QString GetUserNameByID(int userId);
    /// Returns the signed-in user's rules; see db/users/rights.h.
    const PermissionRules& Permissions() const { return m_permissions; }
    void SetPermissions(const PermissionRules& rules) { m_permissions = rules; }

    // Settings (settings.cpp). Here and below, a function called `Store...` throws on failure, and
    // the one called `Update...` returns false instead.

    QString GetDbSetting(const QString& name, const SettingOptions& options = {});
    /// Returns a setting whose formula is run.
    FormulaText GetFormulaSetting(const QString& name);
    /// An empty value, or the default, deletes the row. Without `defaultValue` the catalogue's
    /// default counts. Guests may store only their own settings, and nobody but administrators what
    /// `IsForAdministrators`.
    void StoreSetting(const QString& name, const QString& value, const QString& defaultValue = {});
    /// Refusing a guest sets no error.
    [[nodiscard]] bool UpdateDbSetting(const QString& name, const QString& value,
                                       const QString& defaultValue = {});
    [[nodiscard]] bool DeleteDbSetting(const QString& name);

    // One row as it is, without defaults and fall-backs. It is always read from the file, and
    // written even for a guest: the program's own bookkeeping is kept so. What only administrators
    // may store is refused here too.

    QString GetOwnSetting(const QString& name);
    /// Like `GetOwnSetting`, but throws when the setting can't be read.
    QString ReadOwnSetting(const QString& name);
    /// An empty value deletes the row.
    void StoreOwnSetting(const QString& name, const QString& value);

    /// Returns the cached settings, from which users' own settings are always read. Changes by
    /// other programs appear after the next `RefreshDictionary`.
    const SettingsList& Settings();
    /// Drops the cache, so that the settings are reloaded when next needed.
    void RefreshDictionary() { m_settings.reset(); }

    // Many settings at once (settingsearch.cpp).

    struct SettingSearch {
        /// LIKE patterns for the names (see `EscapeLike`).
        QString like = {};
        QString notLike = {};
        bool tableExpected = false;
    };
    /// Finds the setting that holds a caption. If several do, it returns the first whose table (or
    /// field, unless a table is expected) exists. Settings of tables and fields that no longer
    /// exist are deleted on the way.
    QString GetSettingNameByValue(const QString& value, const SettingSearch& search);
    /// Replaces the settings of `toTable`, the signed-in user's included. Throws on failure.
    void CopyTableSettings(const QString& fromTable, const QString& toTable);
    [[nodiscard]] bool CopyTableDbSettings(const QString& fromTable, const QString& toTable);
    void DeleteAllSettingsInRegistry(const QString& table);

    // Constants that users name in filters and formulas (constants.cpp).

    QString GetGlobalConstant(const QString& name, const QString& defaultValue = {});

    // Captions (captions.cpp).

    QString GetTableCaption(const QString& table, bool returnTableIfNotFound = false,
                            const SettingsList* settings = nullptr);
    void StoreTableCaption(const QString& table, const QString& caption,
                           bool updatePairTable = false);
    [[nodiscard]] bool UpdateTableCaption(const QString& table, const QString& caption,
                                          bool updatePairTable = false);
    QString GetTableByCaption(const QString& caption, bool baseTable = false);
    /// Also replaces the old caption where other settings quote it. Throws on failure.
    void ReplaceTableCaption(const QString& table, const QString& oldCaption,
                             const QString& newCaption);
    /// Does the same and refreshes the menu and the tabs.
    [[nodiscard]] bool ChangeTableCaption(const QString& table, const QString& oldCaption,
                                          const QString& newCaption);

    QString GetFieldCaption(const QString& table, const QString& field,
                            const CaptionOptions& options = {});
    void StoreFieldCaption(const QString& table, const QString& field, const QString& caption,
                           bool updatePairTable = false);
    [[nodiscard]] bool UpdateFieldCaption(const QString& table, const QString& field,
                                          const QString& caption, bool updatePairTable = false);
    QString GetFieldByCaption(const QString& table, const QString& caption,
                              bool returnCaptionIfNotFound = false);
    QString GetFieldByCaptionOrField(const QString& table, const QString& fieldOrCaption);

    TableAndCaption RecognizeDbTableAndCaption(const QString& something);

    // Properties of fields (fieldsettings.cpp).

    QString GetLookups(const QString& table, const QString& field,
                       const SettingsList* settings = nullptr);
    void StoreLookups(const QString& table, const QString& field, const QString& lookups);
    [[nodiscard]] bool UpdateLookups(const QString& table, const QString& field,
                                     const QString& lookups);
    QString GetFieldFormula(const QString& table, const QString& field);
    void StoreFieldFormula(const QString& table, const QString& field, const QString& formula);
    [[nodiscard]] bool UpdateFieldFormula(const QString& table, const QString& field,
                                          const QString& formula);
    /// Returns how a field's value is opened: 0 not at all, 1 file, 2 site, 3 e-mail, 4 telephone,
    /// 5 other.
    int GetLinkButton(const QString& table, const QString& field,
                      const SettingsList* settings = nullptr);
    void StoreLinkButton(const QString& table, const QString& field, int linkButton);
    [[nodiscard]] bool UpdateLinkButton(const QString& table, const QString& field, int linkButton);

    // What each user sees (usersettings.cpp).

    /// Returns the user's toolbar for the table or its pair, or an empty text.
    QString GetToolbarFullString(int userId, const QString& table);
    /// A narrow screen is less than 19200 twips wide. User 0 is the signed-in one.
    QString GetStatusBarPanels(int userId, bool narrowScreen);
    QString GetSubTables(int userId, const QString& table, const SettingsList* settings = nullptr);
    void StoreSubTables(int userId, const QString& table, const QString& value,
                        std::optional<bool> personate = {});
    [[nodiscard]] bool UpdateSubTables(int userId, const QString& table, const QString& value,
                                       std::optional<bool> personate = {});

    // Rows of any table (records.cpp). For a view these work on its base table.

    /// Returns no value when the rows can't be counted. The total of the main table is also shown
    /// in the status bar.
    std::optional<int> CountTotal(const QString& table, const QString& where = {},
                                  bool inBaseTable = false);
    /// Does the same for the whole table, but takes the count from `cache` while it still holds.
    std::optional<int> CountTotal(const QString& table, QueryCache& cache);
    /// Adds a row. Values are SQL literals, or texts as typed or read from a file; what a field
    /// can't hold becomes Null, a long text is cut. Fields that the table lacks are left out.
    /// Fails unless the user may add a record and fill all the given fields.
    bool DoInsert(const QString& table, const FieldLiterals& values);

    /// The deletions leave the rows that the user may not delete, and fail when that is all of
    /// them. `DeleteRecord` also fails when several rows have the key.
    struct DeletedRecords {
        bool succeeded = false;
        int count = 0;
    };
    DeletedRecords DeleteRecord(const QString& table, const QString& keyLiteral,
                                const QString& keyField);
    /// Deletes the rows whose field equals one of the literals "5, 'x'", and optionally shows how
    /// many were deleted.
    DeletedRecords DeleteRecords(const QString& table, const QString& field,
                                 const QString& literals, bool tellCount = false);
    DeletedRecords DeleteAllRecords(const QString& table);

    // Views of tables (tableviews.cpp).

    /// Recreates the view from all columns of its table and the stored formulas of its "...Calc"
    /// fields. A view with joins, a condition or an order only gets the columns that it lacks.
    bool ReCreateView(const QString& view, const QString& baseTable = {});
    /// Without a formula, `field` names a field of the view's table.
    bool AddFieldToView(const QString& view, const QString& field, const QString& caption,
                        const QString& formula = {});

    /// Returns whether something was dropped, so that the file is worth compacting at exit.
    bool CompactNeeded() const { return m_compactNeeded; }
    void SetCompactNeeded(bool needed) { m_compactNeeded = needed; }
    bool UpdatesHistoryOn() const { return m_updatesHistoryOn; }
    void SetUpdatesHistoryOn(bool on) { m_updatesHistoryOn = on; }
    /// Returns whether the signed-in user wants the current record kept after a refresh.
    bool KeepPoz();
    /// Returns whether the signed-in user wants the tree built from the filtered rows only.
    bool BuildTreeAfterFilters();

private:
    // `step` tells error reports how far the opening came.
    void OpenFile(const Opening& opening, int& step);
    void OpenOnServer(const Opening& opening, int& step);
    void CheckAndSignIn(const std::optional<User>& knownUser, int& step);
    void EnterDatabase();
    void LeaveDatabase();
    /// Removes connected users whose programs crashed before signing out.
    void ForgetLostUsers();
    void ChangeConnectedUsers(const std::function<void(QStringList&)>& change);

    struct Membership {
        ::ReplicaType type = {};
        bool readOnly = false;
    };
    Membership ReadMembership();

    void ForgetOtherDatabase();
    QString ReadSetting(const QString& name, const SettingsList* settings = nullptr);
    bool MayStore(const QString& name) const;
    void DeleteSettings(const QStringList& names);

    Connection m_con;
    Catalogue m_cat{m_con};
    Engine m_engine = Engine::File;
    User m_user = {.role = administratorRole.toString()};
    std::optional<SettingsList> m_settings;
    /// Settings were written in a transaction that may have been rolled back.
    bool m_settingsUnsure = false;
    std::optional<Membership> m_membership;
    int m_adminUserId = 0;
    /// The value of `Connection::Changes` when no administrator was found. The search is repeated
    /// only after a write.
    std::optional<quint64> m_withoutAdmin;
    /// Identifies the open database from which the cached values were read.
    std::weak_ptr<const void> m_session;
    PermissionRules m_permissions;
    /// A database is being opened, possibly waiting for the user.
    bool m_isConnecting = false;
    /// The user is registered as having the database open.
    bool m_isEntered = false;
    bool m_multiuser = false;
    bool m_compactNeeded = false;
    bool m_updatesHistoryOn = false;
};
