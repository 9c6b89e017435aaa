/*
 * Holds the catalogue of settings with their scope, kind and default, and answers questions about
 * a setting from the last part of its stored name. Defaults come from the catalogue, and
 * `GetMachineSetting` falls back on them. Which settings are for administrators is decided by a
 * separate list of keys, so a setting may be on it without being in the catalogue.
 */
#include "db/settings/knownsettings.h"

#include "db/upkeep/folders.h"
#include "sql/server/connectionstring.h"
#include "util/machine/regstore.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using Scope = KnownSetting::Scope;
using Kind = KnownSetting::Kind;

// This must stand above the catalogue: both are built at start-up in the order of their
// definition, and an entry there copies this text. Entries are parted by "~" and a name from its
// value by "|"; most names here have no value yet.
const QString defaultConstants =
    u"НАША_ОРГАНИЗАЦИЯ|~НАШ_АДРЕС|~НАШ_ТЕЛЕФОН|~НАШ_ИНН|~НАШ_КПП|~НАШ_БАНК|~НАШ_БИК|~"
    u"НАШ_РАСЧЕТНЫЙ_СЧЕТ|~НАШ_КОРР_СЧЕТ|~ФИО_РУКОВОДИТЕЛЯ|~"
    u"ДОЛЖНОСТЬ_РУКОВОДИТЕЛЯ|генеральный директор~"
    u"CURRENCY_LEVEL1|рубль,рубля,рублей~CURRENCY_LEVEL2|копейка,копейки,копеек"_s;

// An entry with only a key and a scope is a switch that is off by default. Folders have an empty
// default here, because `DefaultOfSetting` works it out when asked.
const KnownSetting catalogue[] = {
    {u"Multiuser"_s, Scope::Mode},
    {u"UpdatesHistory"_s, Scope::Mode},
    {u"EditInForm"_s, Scope::Common},
    {u"RefreshByTimer"_s, Scope::Common},
    {u"RefreshByTimerSeconds"_s, Scope::Common, Kind::Number, u"60"_s},
    {u"SometimesCompact"_s, Scope::Common, Kind::Switch, u"1"_s},
    {u"DoBackup"_s, Scope::Common, Kind::Switch, u"1"_s},
    {u"BackupFolder"_s, Scope::Common, Kind::Folder, {}},
    {u"BackupFolderMaxFiles"_s, Scope::Common, Kind::Number, u"30"_s},
    {u"DocumentsFolder"_s, Scope::Common, Kind::Folder, {}},
    {u"TemplatesFolder"_s, Scope::Common, Kind::Folder, {}},
    {u"ConnectionString"_s, Scope::Machine, Kind::Connection,
     defaultFileConnectionString.toString()},
    {u"ShowDbList"_s, Scope::Machine, Kind::Switch, u"1"_s},
    {u"FilterButtonsVisible"_s, Scope::Personal},
    {u"AutoRefresh"_s, Scope::Personal, Kind::Switch, u"1"_s},
    {u"FilterLookups"_s, Scope::Personal, Kind::Switch, u"1"_s},
    {u"BuildTreeAfterFilters"_s, Scope::Personal},
    {u"KeepPoz"_s, Scope::Personal},
    {u"AllowGrouping"_s, Scope::Personal},
    {u"ScalePictures"_s, Scope::Personal},

    {u"BackupFileFormula"_s, Scope::Other, Kind::Text, u"FORMAT(NOW, 'yyyy-mm-dd') & '.mdb'"_s},
    {u"ConfirmBackup"_s, Scope::Other},
    {u"CellTipsDelay"_s, Scope::Other, Kind::Number, u"1000"_s},
    {u"Constants"_s, Scope::Other, Kind::Text, defaultConstants},

    // Of a table.
    {u"FontName"_s, Scope::Other, Kind::Text, u"MS Sans Serif"_s},
    {u"FontSize"_s, Scope::Other, Kind::Number, u"8.25"_s},
    {u"HeadLines"_s, Scope::Other, Kind::Number, u"1"_s},
    {u"GridTipVisible"_s, Scope::Other},
    {u"FloatingEditor"_s, Scope::Other},
    {u"Tumbnails"_s, Scope::Other},

    // Of a table and a user.
    {u"GridRowHeight"_s, Scope::Other, Kind::Number, u"225"_s},
    {u"ShowFieldsInContextMenu"_s, Scope::Other, Kind::Switch, u"1"_s},
    {u"AllowColSizing"_s, Scope::Other, Kind::Switch, u"1"_s},
    {u"AllowColMove"_s, Scope::Other, Kind::Switch, u"1"_s},
    {u"AllowSort"_s, Scope::Other, Kind::Switch, u"1"_s},
    {u"RightPanelVisible"_s, Scope::Other},
    {u"TreeVisible"_s, Scope::Other},
    {u"ToolbarCaptionsVisible"_s, Scope::Other, Kind::Number},
    {u"DoNotAskNamesakeFields"_s, Scope::Other},
};

// These are last parts of names, so "DefaultValue" covers that setting for every field of every
// table.
constexpr QStringView administratorsKeys[] = {
    u"FieldsPermissions", u"RecordsPermissions",   u"SubTables",
    u"Triggers",          u"ColorizeRools",        u"Totals",
    u"LookupsTable",      u"DefaultValue",         u"Formula",
    u"BackupFileFormula", u"ConditionalVisibility"};

// Without a dot `lastIndexOf` gives -1, and the whole name is the key. "5.tblMain.AllowSort" gives
// "AllowSort". The result points into the given name and must not outlive it.
QStringView KeyOf(QStringView name) {
    return name.sliced(name.lastIndexOf(u'.') + 1);
}

}  // namespace

std::span<const KnownSetting> KnownSettings() {
    return catalogue;
}

QString DefaultOfSetting(const QString& name) {
    // The key must match in case here, unlike in `IsForAdministrators`.
    const auto* setting = std::ranges::find(catalogue, KeyOf(name), &KnownSetting::key);
    if (setting == std::end(catalogue))
        return {};
    return setting->kind == Kind::Folder ? GetDefaultFolder(setting->key) : setting->defaultValue;
}

bool IsForAdministrators(const QString& name) {
    return std::ranges::any_of(administratorsKeys, [&](QStringView key) {
        // Case is ignored, so a name spelt "formula" is kept for administrators just like
        // "Formula".
        return KeyOf(name).compare(key, Qt::CaseInsensitive) == 0;
    });
}

QString GetMachineSetting(const QString& name) {
    return GetRegSetting(name, DefaultOfSetting(name));
}
