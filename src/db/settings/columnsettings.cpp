/*
 * Loads, stores and copies how one user sees the columns of one grid. Order, widths and visibility
 * are kept under the layout's name, merging, colours and options under the table's name, and
 * captions and visibility rules without a user's key. Loading builds structs from these settings
 * under a read lock. Storing and copying demand an administrator, open a transaction, reread the
 * settings and only then write, so that the writes are compared with current values.
 */
#include "db/settings/columnsettings.h"

#include "db/cdb.h"
#include "db/schema/design/fieldmentions.h"
#include "db/schema/design/fieldplaces.h"
#include "db/schema/design/structurechange.h"
#include "db/settings/rereading.h"
#include "db/settings/settingscopy.h"
#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "util/text/numbers.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const QString orderKey = u"GridColOrder"_s;
const QString widthKey = u"GridColWidth"_s;
const QString visibleKey = u"GridColVisible"_s;
const QString mergeKey = u"GridColMerge"_s;
const QString panelFieldsKey = u"RightPanelFields"_s;
const QString backColourEnd = u".BackColor"_s;
const QString foreColourEnd = u".ForeColor"_s;

const std::pair<QString, bool ColumnOptions::*> switches[] = {
    {u"ShowFieldsInContextMenu"_s, &ColumnOptions::showFieldsInContextMenu},
    {u"AllowColSizing"_s, &ColumnOptions::allowColSizing},
    {u"AllowSort"_s, &ColumnOptions::allowSort},
    {u"AllowColMove"_s, &ColumnOptions::allowColMove},
    {u"RightPanelVisible"_s, &ColumnOptions::rightPanelVisible},
};

/// The settings of one user whose names begin alike, such as "5.qdfMain.".
class UserRows {
public:
    // The name is filled in last, so a percent sign and digit inside it are not taken for a
    // placeholder.
    UserRows(int userId, const QString& name) : m_start(u"%1.%2."_s.arg(userId).arg(name)) {}

    QString Name(const QString& key) const { return m_start + key; }
    QString Read(const QString& key) const { return CDb::Instance().GetDbSetting(Name(key)); }
    void Write(const QString& key, const QString& value) const {
        CDb::Instance().StoreSetting(Name(key), value);
    }

private:
    QString m_start;
};

QString RulesName(const QString& table) {
    return table + u".ConditionalVisibility"_s;
}

// A field that both tables have gets its caption from the grid's own table; the link table serves
// only fields that are missing there.
QString CaptionTable(const ColumnsPlace& place, const QString& field) {
    return place.linkTable.isEmpty() || FieldExistsInTable(place.table, field) ? place.table
                                                                               : place.linkTable;
}

// Loading.

std::optional<qint64> ColourFromText(const QString& text) {
    // An empty text means no colour of its own, which differs from the colour 0.
    return text.trimmed().isEmpty() ? std::nullopt : std::optional(text.trimmed().toLongLong());
}

/// Orders the columns as a grid does: an unlisted one goes to the end, but the key goes first.
void Arrange(ColumnSettingList& columns, const QStringList& order) {
    // A stored order that lacks some columns sends ID to the front, even if it lists ID elsewhere.
    // With ID, Age and Phone and the order "Phone", the places are -1, 1 and 0, which gives ID,
    // Phone, Age. With no stored order all places are 0, and the stable sort keeps the order of
    // the query.
    const bool keyGoesFirst = !order.isEmpty() && order.size() < std::ssize(columns);
    std::ranges::stable_sort(columns, {}, [&](const ColumnSetting& column) -> qsizetype {
        if (keyGoesFirst && column.field == u"ID")
            return -1;
        const qsizetype place = order.indexOf(column.field);
        return place < 0 ? order.size() : place;
    });
}

ColumnSettingList LoadColumns(const ColumnsPlace& place, int userId) {
    const UserRows ofTable(userId, place.table);
    const UserRows ofLayout(userId, place.layoutName);
    QStringList fields;
    for (const ColumnSetting& column : place.columns)
        fields += column.field;
    // For a sub-table the two names differ, so its widths, order and visibility belong to this one
    // layout, while merging and colours hold for the table wherever this user sees it.
    const auto widths = ColumnNumbers::FromText(ofLayout.Read(widthKey), fields);
    const auto shown = ColumnNumbers::FromText(ofLayout.Read(visibleKey), fields);
    const auto merged = ColumnNumbers::FromText(ofTable.Read(mergeKey), fields);

    ColumnSettingList columns = place.columns;
    for (ColumnSetting& column : columns) {
        const QString& field = column.field;
        const QString caption = CaptionOf(CaptionTable(place, field), field);
        column.caption = caption.isEmpty() ? field : caption;
        column.width = widths.Of(field).value_or(column.width);
        // Once any visibility is stored, a column missing from the list is shown, even if the
        // query's default hides it. The default counts only when the list is empty.
        column.visible = shown.Of(field).value_or(column.visible || !shown.IsEmpty()) != 0;
        column.merge = merged.Of(field).value_or(0) != 0;
        column.backColour = ColourFromText(ofTable.Read(field + backColourEnd));
        column.foreColour = ColourFromText(ofTable.Read(field + foreColourEnd));
    }
    Arrange(columns, ColumnOrder::FromText(ofLayout.Read(orderKey), fields).fields);
    return columns;
}

// Storing.

QString ColourToText(std::optional<qint64> colour) {
    return colour ? QString::number(*colour) : QString();
}

bool MergesAny(const QString& text) {
    return std::ranges::any_of(ColumnNumbers::FromText(text),
                               [](const auto& item) { return item.value != 0; });
}

/// A user who merges nothing needs a row only to keep the administrator's merging away.
void StoreMerging(const UserRows& ofTable, const QString& text) {
    // The user's own row must be emptied before the second test, so that `Read` returns what he
    // would inherit. If he merges nothing and inherits "ID=1", his "ID=0" is written to override
    // it; if he inherits no merging, his row stays empty.
    ofTable.Write(mergeKey, {});
    if (MergesAny(text) || MergesAny(ofTable.Read(mergeKey)))
        ofTable.Write(mergeKey, text);
}

void StoreColumns(const ColumnsPlace& place, int userId, const ColumnSettingList& columns) {
    const UserRows ofTable(userId, place.table);
    const UserRows ofLayout(userId, place.layoutName);
    const GridLayout layout = LayoutOf(columns);
    ofLayout.Write(orderKey, layout.order);
    ofLayout.Write(widthKey, layout.widths);
    ofLayout.Write(visibleKey, layout.visible);
    StoreMerging(ofTable, layout.merge);
    for (const ColumnSetting& column : columns) {
        // A column without a colour writes an empty text here, which clears one stored earlier.
        ofTable.Write(column.field + backColourEnd, ColourToText(column.backColour));
        ofTable.Write(column.field + foreColourEnd, ColourToText(column.foreColour));
    }
}

// Keeps only the columns whose caption is filled in and differs from the one in `before`. A column
// that `before` lacks counts as changed.
ColumnSettingList WithNewCaptions(ColumnSettingList columns, const ColumnSettingList& before) {
    std::erase_if(columns, [&](const ColumnSetting& column) {
        const auto old = std::ranges::find(before, column.field, &ColumnSetting::field);
        return column.caption.trimmed().isEmpty() ||
               (old != before.end() && old->caption == column.caption);
    });
    return columns;
}

void StoreCaptions(const ColumnsPlace& place, const ColumnSettingList& columns) {
    for (const ColumnSetting& column : columns) {
        const QString caption = column.caption.trimmed();
        const QString table = CaptionTable(place, column.field);
        // The old caption has to be read before the new one is stored, because the renaming below
        // needs both. Captions that differ only in outer blanks end here, as the new one is
        // trimmed.
        const QString stored = CaptionOf(table, column.field);
        if (caption == stored)
            continue;
        CDb::Instance().StoreFieldCaption(table, column.field, caption, true);
        // The field is passed as both old and new name, since only its caption changes.
        RenameCaptionInSettings(RenamingOf(table, column.field, column.field), stored, caption);
    }
}

void StoreOptions(const UserRows& ofTable, const ColumnOptions& options,
                  const ColumnOptions& before) {
    // The switches are written each time, and an off switch as "0", not as an empty text.
    for (const auto& [key, member] : switches)
        ofTable.Write(key, options.*member ? u"1"_s : u"0"_s);
    // Writing an unchanged list would turn one that the user merely inherits into his own.
    if (options.rightPanelFields != before.rightPanelFields)
        ofTable.Write(panelFieldsKey, options.rightPanelFields.join(u';'));
}

void DeleteLayoutAndBackColours(const UserRows& ofTable) {
    CDb& db = CDb::Instance();
    QStringList names = {ofTable.Name(orderKey), ofTable.Name(widthKey), ofTable.Name(visibleKey)};
    // This loop only collects names, and the deleting starts after it, so the settings are not
    // changed while they are being walked. Text colours and merging are left alone.
    for (const auto& [name, value] : db.Settings()) {
        if (name.startsWith(ofTable.Name({})) && name.endsWith(backColourEnd))
            names += name;
    }
    for (const QString& name : std::as_const(names))
        db.StoreOwnSetting(name, {});
}

}  // namespace

// Shown ID of width 430 and hidden Phone of width 2080 give the order "ID=1 Phone=2", the
// visibility "ID=1 Phone=0" and the widths "ID=430 Phone=2080".
GridLayout LayoutOf(const ColumnSettingList& columns) {
    ColumnOrder order;
    ColumnNumbers shown, widths, merged;
    for (const ColumnSetting& column : columns) {
        order.fields += column.field;
        shown.Add(column.field, column.visible);
        widths.Add(column.field, column.width);
        merged.Add(column.field, column.merge);
    }
    return {.order = order.ToText(),
            .visible = shown.ToText(),
            .widths = widths.ToText(),
            .merge = merged.ToText()};
}

ColumnSettings LoadColumnSettings(const ColumnsPlace& place, int userId) {
    CDb& db = CDb::Instance();
    // While others hold the file locked, all settings would seem to be missing.
    const ReadLock lock(db.Con());
    ColumnSettings settings{
        .columns = LoadColumns(place, userId),
        .rules = VisibilityRulesFromText(db.GetDbSetting(RulesName(place.table)))};
    const UserRows ofTable(userId, place.table);
    ColumnOptions& options = settings.options;
    for (const auto& [key, member] : switches)
        options.*member = TextToBoolean(ofTable.Read(key));
    // Without skipping empty parts, a missing setting would give a list with one empty field name.
    options.rightPanelFields = ofTable.Read(panelFieldsKey).split(u';', Qt::SkipEmptyParts);
    return settings;
}

void StoreColumnSettings(const ColumnsPlace& place, int userId, const ColumnSettings& settings,
                         const ColumnSettings& before) {
    if (!IsAdministrator())
        throw DbError::ChangeDenied();
    // Decided before anything is written, because it also determines whether the write has to go
    // through `ChangeStructure`.
    const ColumnSettingList renamed = WithNewCaptions(settings.columns, before.columns);
    const auto store = [&] {
        CDb& db = CDb::Instance();
        Transaction transaction(db.Con());
        // A write that equals what this program has read earlier would be skipped.
        RereadSettings();
        StoreColumns(place, userId, settings.columns);
        StoreOptions({userId, place.table}, settings.options, before.options);
        // The name has no user's key, so a change made while editing one user's columns reaches
        // everyone.
        if (settings.rules != before.rules)
            db.StoreSetting(RulesName(place.table), VisibilityRulesToText(settings.rules));
        StoreCaptions(place, renamed);
        transaction.Commit();
    };
    // Open grids hold filters, totals and colour rules that name fields by their old captions.
    if (renamed.empty())
        store();
    else
        ChangeStructure(store);
}

void CopyColumnSettings(const ColumnsPlace& place, int sourceUserId,
                        const std::vector<int>& targetUserIds) {
    if (!IsAdministrator())
        throw DbError::ChangeDenied();
    Transaction transaction(CDb::Instance().Con());
    RereadSettings();
    // For an ordinary grid both names are the same, and the work must be done once. A sub-table
    // needs both, one for its colours and merging and one for its layout.
    QStringList names = {place.table, place.layoutName};
    names.removeDuplicates();
    for (const QString& name : std::as_const(names)) {
        for (const int target : targetUserIds) {
            // The source may be among the targets. Clearing it would destroy the layout that is
            // about to be copied.
            if (target != sourceUserId)
                DeleteLayoutAndBackColours({target, name});
        }
        // Copying comes after the clearing, so a width or order that the source lacks does not
        // survive at the target.
        CopyUserSettings(sourceUserId, targetUserIds, name + u'.');
    }
    transaction.Commit();
}
