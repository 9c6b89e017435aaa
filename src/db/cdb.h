#pragma once

#include "data/catalogue.h"
#include "data/connection.h"
#include "db/permissionrules.h"
#include "sql/builders.h"
#include "sql/engine.h"
#include "util/files/keyedlist.h"

#include <QString>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

class QueryCache;

/// Rows of settings by name, loaded once by a caller who reads many: all those that he may ask for.
/// What it lacks is not set.
using SettingsList = KeyedList<>;

struct SettingOptions {
    QString defaultValue = {};
    /// A user's setting that is missing is read from the administrator's.
    bool tryAdmin = false;
    /// One of a table that is missing is read from its view's, and the other way round.
    bool tryPairTable = false;
    const SettingsList* settings = nullptr;
};

struct TableAndCaption {
    QString table;  ///< empty when the text told none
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
    /// The open database's path; empty when there is none.
    QString DbName() const { return m_con.Path(); }
    /// It could not be brought to the form that this program writes.
    bool OldVersion();
    Engine DbEngine() const { return m_engine; }
    void SetDbEngine(Engine engine) { m_engine = engine; }

    struct User {
        int id = 1;
        QString name = {};
        QString role = {};  ///< without one he is an ordinary user
    };

    // Opening and closing (opening.cpp, closing.cpp, connectedusers.cpp). They tell their failures
    // themselves; callers look at `IsOpen`.

    struct Opening {
        /// Empty: the database opened last.
        QString path = {};
        /// The user chooses the file. When he cancels, the open database stays.
        bool showDialog = false;
        /// Who signed in before, or was signed in when the program closed the file for its own
        /// work. He isn't asked again if the database has his account.
        std::optional<User> user = {};
    };
    /// Closes the open database, opens the other and signs a user in. Without success none is open,
    /// or the program is ending.
    void ConnectToDb(const Opening& opening);
    void CloseConnection(bool clearStatus = false);
    /// Tells the user when there is none.
    bool DatabaseIsOpen();

    /// Keys of the users who have the database open, this one included. A user counts once, however
    /// many programs he runs: real exclusive use is `Connection::Users`.
    std::vector<int> ConcurrentUsers();
    QString GetUserNamesByIDs(const std::vector<int>& userIds);

    // Who is signed in.

    static constexpr QStringView administratorRole = u"Администратор";
    static constexpr QStringView userRole = u"Пользователь";
    static constexpr QStringView guestRole = u"Гость";

    const User& SignedIn() const { return m_user; }
    int UserID() const { return m_user.id; }
    const QString& UserName() const { return m_user.name; }
    const QString& UserRole() const { return m_user.role; }
    void SetUser(const User& user);
    /// Where nobody signs in, whoever sits there is user 1 and may do everything.
    void SetNoUser() { m_user = {.role = administratorRole.toString()}; }
    /// The smallest key of an administrator, 1 when there is none.
    int AdminUserID();
    bool Multiuser() const { return m_multiuser; }
    void SetMultiuserOn(bool on) { m_multiuser = on; }
    QString GetUserNameByID(int userId);
    /// What the signed-in user may not do; see db/users/rights.h.
    const PermissionRules& Permissions() const { return m_permissions; }
    void SetPermissions(const PermissionRules& rules) { m_permissions = rules; }

    // Settings (settings.cpp).

    QString GetDbSetting(const QString& name, const SettingOptions& options = {});
    /// An empty value, or the default, deletes the row. False when it was not written; a guest may
    /// write his own settings only, which is no error.
    bool UpdateDbSetting(const QString& name, const QString& value,
                         const QString& defaultValue = {});
    bool DeleteDbSetting(const QString& name);

    // The program's own bookkeeping: a guest's rights don't touch it, and it is read from the file
    // at all times.

    QString GetOwnSetting(const QString& name);
    /// For whom a failed reading is no missing row: raises.
    QString ReadOwnSetting(const QString& name);
    bool UpdateOwnSetting(const QString& name, const QString& value);

    /// All settings as this program knows them: users' own ones are always read from here. What
    /// other programs write shows after the next `RefreshDictionary`.
    const SettingsList& Settings();
    /// Settings were changed by other means than these: they are loaded anew when next asked for.
    void RefreshDictionary() { m_settings.reset(); }

    // Many settings at once (settingsearch.cpp).

    struct SettingSearch {
        /// Patterns of the database for the names (see `EscapeLike`).
        QString like = {};
        QString notLike = {};
        bool tableExpected = false;
    };
    /// Where a caption stands: the name of the setting when there is one, else the first table (or,
    /// unless one is expected, field) that exists. Settings of tables and fields that are gone go
    /// too.
    QString GetSettingNameByValue(const QString& value, const SettingSearch& search);
    bool CopyTableDbSettings(const QString& fromTable, const QString& toTable);
    void DeleteAllSettingsInRegistry(const QString& table);

    // Constants that users name in filters and formulas (constants.cpp).

    QString GetGlobalConstant(const QString& name, const QString& defaultValue = {});

    // Captions (captions.cpp).

    QString GetTableCaption(const QString& table, bool returnTableIfNotFound = false,
                            const SettingsList* settings = nullptr);
    bool UpdateTableCaption(const QString& table, const QString& caption,
                            bool updatePairTable = false);
    QString GetTableByCaption(const QString& caption, bool baseTable = false);
    bool ChangeTableCaption(const QString& table, const QString& oldCaption,
                            const QString& newCaption);

    QString GetFieldCaption(const QString& table, const QString& field,
                            const CaptionOptions& options = {});
    bool UpdateFieldCaption(const QString& table, const QString& field, const QString& caption,
                            bool updatePairTable = false);
    QString GetFieldByCaption(const QString& table, const QString& caption,
                              bool returnCaptionIfNotFound = false);
    QString GetFieldByCaptionOrField(const QString& table, const QString& fieldOrCaption);

    TableAndCaption RecognizeDbTableAndCaption(const QString& something);

    // Properties of fields (fieldsettings.cpp).

    QString GetLookups(const QString& table, const QString& field,
                       const SettingsList* settings = nullptr);
    bool UpdateLookups(const QString& table, const QString& field, const QString& lookups);
    QString GetFieldFormula(const QString& table, const QString& field);
    bool UpdateFieldFormula(const QString& table, const QString& field, const QString& formula);
    /// What opens a field's value: 0 nothing, 1 file, 2 site, 3 e-mail, 4 telephone, 5 other.
    int GetLinkButton(const QString& table, const QString& field,
                      const SettingsList* settings = nullptr);
    bool UpdateLinkButton(const QString& table, const QString& field, int linkButton);

    // What each user sees (usersettings.cpp).

    /// Empty when neither the table nor its pair has one for the user.
    QString GetToolbarFullString(int userId, const QString& table);
    /// `narrowScreen`: less than 19200 twips wide. A user of 0 is the signed-in one.
    QString GetStatusBarPanels(int userId, bool narrowScreen);
    QString GetSubTables(int userId, const QString& table, const SettingsList* settings = nullptr);
    bool UpdateSubTables(int userId, const QString& table, const QString& value,
                         std::optional<bool> personate = {});

    // Rows of any table; those of a view are its table's (records.cpp).

    /// Nothing when they could not be counted. All rows of the main table show in the status bar.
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
    /// The rows whose field is one of the literals "5, 'x'". Tells the user their number when
    /// asked.
    DeletedRecords DeleteRecords(const QString& table, const QString& field,
                                 const QString& literals, bool tellCount = false);
    DeletedRecords DeleteAllRecords(const QString& table);

    // Views of tables (tableviews.cpp).

    /// Makes the view anew: all columns of its table and what is calculated by the formulas stored
    /// for its fields "...Calc". One with joins, a condition or an order only gets the columns it
    /// lacks.
    bool ReCreateView(const QString& view, const QString& baseTable = {});
    /// Without a formula it is a field of the view's table.
    bool AddFieldToView(const QString& view, const QString& field, const QString& caption,
                        const QString& formula = {});

    /// Something was dropped: the file is worth compacting when the program ends.
    bool CompactNeeded() const { return m_compactNeeded; }
    void SetCompactNeeded(bool needed) { m_compactNeeded = needed; }
    bool UpdatesHistoryOn() const { return m_updatesHistoryOn; }
    void SetUpdatesHistoryOn(bool on) { m_updatesHistoryOn = on; }
    /// The signed-in user wants the same record in front after a refresh.
    bool KeepPoz();
    /// He wants the tree to show what the filters left.
    bool BuildTreeAfterFilters();

private:
    void OpenFile(const QString& path, const std::optional<User>& knownUser, int& step);
    void EnterDatabase();
    void LeaveDatabase();
    /// Programs that crashed could not leave.
    void ForgetLostUsers();
    void ChangeConnectedUsers(const std::function<void(QStringList&)>& change);

    void ForgetOtherDatabase();
    QString ReadSetting(const QString& name, const SettingsList* settings = nullptr);
    bool WriteSetting(const QString& name, const QString& value);
    bool DeleteSettings(const QStringList& names);

    Connection m_con;
    Catalogue m_cat{m_con};
    Engine m_engine = Engine::File;
    User m_user = {.role = administratorRole.toString()};
    std::optional<SettingsList> m_settings;
    /// They were written in a transaction, and may have been rolled back with it.
    bool m_settingsUnsure = false;
    int m_adminUserId = 0;
    /// `Connection::Changes` when no administrator was found: without a write there is none still.
    std::optional<quint64> m_withoutAdmin;
    /// The opened database that these were read from.
    std::weak_ptr<const void> m_session;
    PermissionRules m_permissions;
    /// An opening is under way, and may be waiting for the user.
    bool m_isConnecting = false;
    /// The user is among those who have the database open.
    bool m_isEntered = false;
    bool m_multiuser = false;
    bool m_compactNeeded = false;
    bool m_updatesHistoryOn = false;
};
