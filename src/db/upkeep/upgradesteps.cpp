/*
 * Holds the list of steps that turn older databases into the current format, and the work of each.
 * Most steps rewrite settings: `SettingsLike` reads those of one kind, a function converts the
 * text, and `Write` stores it. A few change the tables themselves. `UpgradeDbStructure` runs the
 * steps in the order of the list, each inside a transaction, so the functions here just throw when
 * something fails.
 */
#include "db/upkeep/upgradesteps.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/dictionary.h"
#include "db/formulas/filters.h"
#include "db/formulas/recordcondition.h"
#include "db/schema/columns.h"
#include "db/schema/indexes.h"
#include "db/settings/columnlists.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/upkeep/upgradetexts.h"
#include "db/upkeep/visitpatients.h"
#include "db/users/multiuser.h"
#include "db/users/usertables.h"
#include "sql/columntypes.h"
#include "util/text/patterns.h"
#include "util/text/quote.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// The settings whose names match a pattern of the database. Of a repeated name the first row
/// counts, as everywhere.
SettingsList SettingsLike(const QString& pattern) {
    // The result is a list in memory, so callers may write settings while they go through it. In
    // the pattern % stands for any text: "%.Menu" finds "tblVisits.Menu".
    SettingsList settings;
    Require(TableToDictionary(
        settings, u"SELECT SettingName, SettingValue FROM tblSettings WHERE SettingName LIKE "_s +
                      QuoteValue(pattern)));
    return settings;
}

void Write(const QString& setting, const QString& value) {
    CDb::Instance().StoreOwnSetting(setting, value);
}

// Values that the conversion leaves alone are not written.
void Convert(const QString& pattern, QString (*convert)(const QString& value)) {
    for (const auto& [name, value] : SettingsLike(pattern))
        if (const QString converted = convert(value); converted != value)
            Write(name, converted);
}

// "tblVisits.Room.LookupsTable" gives "tblVisits".
QString TableOf(const QString& setting) {
    return setting.section(u'.', 0, 0).trimmed();
}

/// A new record says who made it.
void GiveUserNamesTheirDefault() {
    CDb& db = CDb::Instance();
    static const QStringList skipped = {u"MSys*"_s, u"~*"_s, u"*_"_s, u"tblUsers"_s};
    for (const CatalogueTable& table : db.Cat().Tables()) {
        // Views are left out too, since their type is not "TABLE".
        if (table.type != u"TABLE" || IsLikeAny(table.name, false, skipped))
            continue;
        const QString setting = table.name + u".UserName.DefaultValue"_s;
        // A default that someone has already chosen is kept.
        for (const SchemaColumn& column : db.Cat().Columns(table.name))
            if (column.name == u"UserName" && db.GetDbSetting(setting).isEmpty())
                Write(setting, u"Текущий пользователь"_s);
    }
}

void SplitLookupSources() {
    for (const auto& [name, value] : SettingsLike(u"%.LookupsTable"_s)) {
        const std::optional<LookupTableAndField> source = SplitLookupSource(value);
        // A value that can't be split stays as it is.
        if (!source)
            continue;
        Write(name, source->table);
        // The field goes into a setting of its own, "tblVisits.Room.LookupsTableField" beside
        // "tblVisits.Room.LookupsTable".
        Write(name + u"Field"_s, source->field);
    }
}

void ConvertTreeLevels() {
    for (const auto& [name, value] : SettingsLike(u"%.TreeLevels"_s)) {
        const QString table = TableOf(name);
        // Levels named by caption are to be named by field. A caption that leads to no field of
        // the table is answered with an empty text.
        const QString converted = UpgradeTreeLevels(value, [&](const QString& caption) {
            const QString field = CDb::Instance().GetFieldByCaption(table, caption);
            return FieldExistsInTable(table, field) ? field : QString();
        });
        if (converted != value)
            Write(name, converted);
    }
}

/// Every user gets sub-tables of his own.
void HandSubTablesToUsers() {
    Connection& connection = CDb::Instance().Con();
    // User 1 gets his settings even when there is no table of users. If the table lists him too,
    // the second pass finds his row and writes nothing.
    QStringList users = {u"1"_s};
    if (TableExists(u"tblUsers"_s)) {
        Recordset rows;
        rows.Open(u"SELECT ID FROM tblUsers"_s, connection, Recordset::Static,
                  Recordset::ReadOnlyLock);
        for (; !rows.Eof(); rows.MoveNext())
            users += rows.Fields(0).Value().toString();
    }
    for (const auto& [name, value] : SettingsLike(u"%.SubTables"_s)) {
        // One dot means the common setting, as in "tblVisits.SubTables". "7.tblVisits.SubTables"
        // already belongs to user 7 and must not be handed on.
        if (name.count(u'.') != 1)
            continue;
        for (const QString& user : users) {
            const QString own = user + u'.' + name;
            // Also an empty row is his choice.
            const QVariant rows = connection.QueryValue(
                u"SELECT COUNT(*) FROM tblSettings WHERE SettingName = "_s + QuoteValue(own));
            if (rows.toInt() == 0)
                Write(own, value);
        }
    }
}

void ConvertButtons() {
    CDb& db = CDb::Instance();
    for (const auto& [name, value] : SettingsLike(u"%.Buttons"_s)) {
        // "Phone|Mail" stores a button for each of the two fields, of the kind guessed from the
        // field's name.
        for (const QString& field : value.split(u'|'))
            db.StoreLinkButton(TableOf(name), field.trimmed(),
                               int(GuessLinkButton(field.trimmed())));
        // The old list is emptied after its fields have been stored singly.
        db.StoreOwnSetting(name, {});
    }
}

// The index is the last thing that `MakeSettingNamesUnique` makes, so its presence shows that the
// step is done.
bool AreSettingNamesUnique() {
    return HasUniqueIndex(u"tblSettings"_s, u"SettingName"_s);
}

/// Works by statements, because on a server a recordset can't write a table without a counter.
void MakeSettingNamesUnique() {
    Connection& connection = CDb::Instance().Con();
    // What was read so far is what must stay: the first row that has a value.
    const SettingsList settings = SettingsLike(u"%"_s);
    Recordset repeated;
    repeated.Open(
        u"SELECT SettingName FROM tblSettings WHERE SettingName IS NOT NULL "
        u"GROUP BY SettingName HAVING COUNT(*) > 1"_s,
        connection, Recordset::Static);
    // All rows of the name go, and one comes back with the value read above. The static recordset
    // isn't disturbed by these changes.
    for (; !repeated.Eof(); repeated.MoveNext()) {
        const QString name = repeated.Fields(0).Value().toString();
        connection.Execute(u"DELETE FROM tblSettings WHERE SettingName = "_s + QuoteValue(name));
        connection.Execute(
            u"INSERT INTO tblSettings (SettingName, SettingValue) VALUES (%1, %2)"_s.arg(
                QuoteValue(name), QuoteValue(settings.Value(name))));
    }
    // Must come last, because the index is refused while any name is still repeated.
    AddUniqueIndex(u"tblSettings"_s, {u"SettingName"_s});
}

// Rules on text fields with a plain value get the filter's alternatives for that value. For other
// fields, and for values that are expressions, the empty list says that there are none. A field of
// unknown type is treated as text.
QString UpgradeRules(const QString& rules) {
    return UpgradeRecordRules(rules, [](const RecordPermissionRule& rule) {
        const FilterField field = GetFilterField(rule.table, rule.field);
        const bool isText = Ado::IsText(field.type) || field.type == Ado::Unknown;
        return isText && !IsRuleExpression(rule.value, field.type)
                   ? FilterAlternatives(field, rule.value, GetFilterOptions(true))
                   : QStringList();
    });
}

bool AreRulesUpgraded() {
    // Converts on trial without writing. If no text would change, nothing is left to do, which
    // also holds when there are no rules. A converted rule must therefore come through
    // `UpgradeRules` unchanged.
    return std::ranges::all_of(SettingsLike(u"%.RecordsPermissions"_s), [](const auto& setting) {
        return UpgradeRules(setting.value) == setting.value;
    });
}

/// Names the columns in layouts that knew them by their places, which change with the table.
void NameColumnsOfLayouts() {
    const auto convert = [](const QString& key, auto read) {
        for (const auto& [name, value] : SettingsLike(u"%."_s + key)) {
            // The name has the form "7.tblVisits.GridColWidth", so the table is the second part. A
            // value with "=" names its columns already. The places are looked up in the table's
            // present order of fields, and an empty result leaves the old value.
            const QString table = name.section(u'.', 1, 1);
            // What is stored for windows and sub-tables can still be read as it is.
            if (name.count(u'.') == 2 && !value.contains(u'=') && TableExists(table))
                if (const QString named = read(value, GetTableFieldNames(table)); !named.isEmpty())
                    Write(name, named);
        }
    };
    const auto readNumbers = [](const QString& value, const QStringList& fields) {
        return ColumnNumbers::FromText(value, fields).ToText();
    };
    convert(u"GridColWidth"_s, readNumbers);
    convert(u"GridColVisible"_s, readNumbers);
    convert(u"GridColOrder"_s, [](const QString& value, const QStringList& fields) {
        return ColumnOrder::FromText(value, fields).ToText();
    });
}

/// Passwords are stored as hashes, which are longer than the passwords of older versions.
void WidenPasswordField() {
    // Used as a limit: a text field of 50 characters is widened, one of 90 or more stays.
    constexpr int longestHash = 90;
    const QString field = u"UserPassword"_s;
    // Empty when the column isn't found, and then nothing is changed.
    const auto column = FindTableColumn(usersTable, field);
    if (column && column->type == Ado::VarWChar && column->size < longestHash)
        CDb::Instance().Cat().RetypeColumn(
            usersTable, GetUserFieldTypeDdl(usersTable, field, u"Текстовый"_s, Engine::File));
}

void MendOldTables() {
    NameColumnsOfLayouts();
    CompleteHistoryTable();
    WidenPasswordField();
}

}  // namespace

// The versions must rise, because each is stored after its step and lower ones are then passed
// over. Gaps are allowed: from 39 the next is 41. A step with an empty function just raises the
// version. The third member is optional and tells whether the database already has the result. A
// new step goes to the end, and `NewestDbVersion` must be raised with it.
const std::vector<UpgradeStep>& UpgradeSteps() {
    static const std::vector<UpgradeStep> steps = {
        // Other editions got a field here.
        {23, [] {}},
        {24, GiveUserNamesTheirDefault},
        // Joined the two settings that 26 takes apart again: older databases have them as they are
        // read today.
        {25, [] {}},
        {26, SplitLookupSources},
        {28, ConvertTreeLevels},
        {29, HandSubTablesToUsers},
        {30, [] { Convert(u"%.Triggers"_s, UpgradeTriggers); }},
        {31, [] { Convert(u"%.Triggers"_s, AddOperationTypes); }},
        {32, ConvertButtons},
        {33, [] { Convert(u"%.ToolbarFullString"_s, UpgradeToolbar); }},
        {34, [] { Convert(u"RemindRools"_s, UpgradeReminders); }},
        {35, [] { Write(u"tblUsers.UserPassword.Confidential"_s, u"1"_s); }},
        {36, [] { Convert(u"%.SubTables"_s, AddReadOnlyFlag); }},
        {37, [] { Convert(u"%.Menu"_s, AddClearDbItem); }},
        {38, [] { Convert(u"%.Menu"_s, UpgradeMenu); }},
        // Programs of version 38 still wrote old rules.
        {39, [] { Convert(u"RemindRools"_s, UpgradeReminders); }},
        {41, MakeSettingNamesUnique, AreSettingNamesUnique},
        {42, AddVisitPatientTriggers, [] { return !HasConclusionsOfVisits(); }},
        {43, [] { Convert(u"%.RecordsPermissions"_s, UpgradeRules); }, AreRulesUpgraded},
        {44, MendOldTables},
        {45, [] { Convert(u"%.Triggers"_s, UpgradeVisitPatientTriggers); }},
    };
    return steps;
}
