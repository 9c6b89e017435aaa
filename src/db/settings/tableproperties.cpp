/*
 * Loads and saves how a table is shown, its sub-tables and its triggers. Loading rereads the
 * settings under a read lock and gathers them in one structure. Saving compares two such
 * structures and writes the differences. Writes run through Change, which checks the rights and
 * the table and rereads the settings before anything is stored. Shared values then go through
 * WriteShared, which picks the row of the table or of its pair.
 */
#include "db/settings/tableproperties.h"

#include "db/settings/knownsettings.h"
#include "db/settings/rereading.h"
#include "db/settings/tablesettings.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "util/text/numbers.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// An empty `defaultValue` leaves the choice of the default to StoreSetting.
struct SharedSetting {
    QString key;
    QString value;
    QString defaultValue = {};
};

QString Digit(bool on) {
    return on ? u"1"_s : u"0"_s;
}

/// Returns the properties that are one shared setting each.
std::vector<SharedSetting> SharedSettings(const TableProperties& properties) {
    // The setting for all tables serves as the default of "EditInForm". If it is on, a table that
    // is on too needs no row, while one that is off stores "0".
    const bool editInFormEverywhere =
        TextToBoolean(CDb::Instance().ReadOwnSetting(u"EditInForm"_s));
    // SaveTableProperties compares two of these lists by position, so the order and number of
    // entries must not depend on the properties.
    return {
        {u"TableDescription"_s, properties.description},
        {u"GridTipVisible"_s, Digit(properties.tipVisible)},
        {u"GridTip"_s, properties.tip},
        {u"FontName"_s, properties.fontName},
        {u"FontSize"_s, properties.fontSize},
        {u"HeadLines"_s, QString::number(std::clamp(properties.headLines, 1, 9))},
        {u"EditInForm"_s, Digit(properties.editInForm), Digit(editInFormEverywhere)},
        {u"FloatingEditor"_s, Digit(properties.floatingEditor)},
        {u"ColorizeRools"_s, ColourRulesToText(properties.colourRules)},
        {u"Totals"_s, TotalsToText(properties.totals)},
        {u"TreeLevels"_s, TreeLevelsToText(properties.treeLevels)},
    };
}

/// A table and its view read each other's settings. When only the other one has the row, that row
/// is changed, so that the two go on sharing it.
void WriteShared(const QString& table, const SharedSetting& setting) {
    CDb& db = CDb::Instance();
    const QString own = table + u'.' + setting.key;
    const QString pair = PairName(own);
    // If both have a row, the table's own is written, as it is the one that reading finds first.
    const bool isPairs =
        !pair.isEmpty() && db.ReadOwnSetting(own).isEmpty() && !db.ReadOwnSetting(pair).isEmpty();
    db.StoreSetting(isPairs ? pair : own, setting.value, setting.defaultValue);
}

/// Runs `write` in a transaction, if the user is an administrator and the table still exists.
void Change(const QString& table, const std::function<void()>& write) {
    // The order matters: the table is looked up and the settings are reread inside the
    // transaction. StoreOwnSetting skips a user's value that equals the one in memory, so an
    // outdated list could make it leave out a needed write. An exception from `write` skips the
    // commit.
    if (!IsAdministrator())
        throw DbError::ChangeDenied();
    Transaction transaction(CDb::Instance().Con());
    if (!TableExists(table))
        throw DbError::NoTable(table);
    RereadSettings();
    write();
    transaction.Commit();
}

// Gives a name like "5.qdfMain.GridRowHeight", with the key of the signed-in user. It isn't among
// the layout settings, so no administrator's height stands in for a missing one.
QString RowHeightName(const QString& table) {
    return u"%1.%2.GridRowHeight"_s.arg(CDb::Instance().UserID()).arg(table);
}

}  // namespace

// `userId` selects the sub-tables only; the row height is that of the signed-in user. Rereading
// has to come first, because settings of users are taken from memory.
TableProperties LoadTableProperties(const QString& table, int userId) {
    CDb& db = CDb::Instance();
    const ReadLock lock(db.Con());
    RereadSettings();
    const TableSettings settings(table);
    // Zero, a negative number or a missing value gives way to the default height further down.
    const int rowHeight = TextToLong(db.GetDbSetting(RowHeightName(table)));
    return {
        .caption = db.GetTableCaption(table, true, &settings.All()),
        .description = settings.Value(u"TableDescription"_s),
        .tipVisible = settings.IsOn(u"GridTipVisible"_s),
        .tip = settings.Value(u"GridTip"_s),
        .fontName = settings.Value(u"FontName"_s),
        .fontSize = settings.Value(u"FontSize"_s),
        .rowHeight =
            rowHeight > 0 ? rowHeight : int(TextToLong(DefaultOfSetting(u"GridRowHeight"_s))),
        .headLines = settings.Number(u"HeadLines"_s),
        .editInForm = settings.EditsInForm(),
        .floatingEditor = settings.IsOn(u"FloatingEditor"_s),
        .colourRules = ColourRulesFromText(settings.Value(u"ColorizeRools"_s)),
        .totals = TotalsFromText(settings.Value(u"Totals"_s)),
        .treeLevels = TreeLevelsFromText(settings.Value(u"TreeLevels"_s)),
        .subTables = {.isPersonal = settings.IsOn(u"PersonateSubtables"_s),
                      .userId = userId,
                      .definitions = SubTableDefinition::FromText(
                          db.GetSubTables(userId, table, &settings.All()))},
    };
}

void SaveTableProperties(const QString& table, const TableProperties& before,
                         const TableProperties& after) {
    CDb& db = CDb::Instance();
    Change(table, [&] {
        // The caption to be replaced is read anew, since it may have changed after `before` was
        // loaded.
        if (after.caption != before.caption)
            db.ReplaceTableCaption(table, db.GetTableCaption(table, true), after.caption);
        // The comparison is made on the texts to be stored. Header lines raised from 9 to 12 are
        // "9" both times, so nothing is written.
        const std::vector<SharedSetting> old = SharedSettings(before);
        const std::vector<SharedSetting> settings = SharedSettings(after);
        for (size_t i = 0; i < settings.size(); ++i) {
            if (settings[i].value != old[i].value)
                WriteShared(table, settings[i]);
        }
        // A height equal to the default removes the user's row instead of storing it.
        if (after.rowHeight != before.rowHeight)
            db.StoreSetting(RowHeightName(table), QString::number(after.rowHeight));
        // The list is written as a whole when any definition, the user or the personal switch
        // differs.
        if (const UserSubTables& subTables = after.subTables; subTables != before.subTables)
            db.StoreSubTables(subTables.userId, table,
                              SubTableDefinition::ToText(subTables.definitions),
                              subTables.isPersonal);
    });
}

std::vector<SubTableDefinition> LoadSubTables(const QString& table, int userId, bool isPersonal) {
    const TableProperties now = LoadTableProperties(table, userId);
    // The list in force is already loaded. Otherwise the other one is read by its name,
    // "5.qdfMain.SubTables" for user 5 or "qdfMain.SubTables" for all.
    if (now.subTables.isPersonal == isPersonal)
        return now.subTables.definitions;
    const QString name = table + u".SubTables"_s;
    const QString text = CDb::Instance().GetDbSetting(
        isPersonal ? u"%1.%2"_s.arg(QString::number(userId), name) : name);
    // Whoever has no list of his own yet begins with the one that he sees now.
    return isPersonal && text.isEmpty() ? now.subTables.definitions
                                        : SubTableDefinition::FromText(text.trimmed());
}

void CopySubTables(const QString& table, int sourceUserId, const std::vector<int>& targetUserIds) {
    CDb& db = CDb::Instance();
    Change(table, [&] {
        // The source's list is read after Change has reread the settings, and each target gets the
        // same text.
        const QString definitions = db.GetSubTables(sourceUserId, table);
        for (const int target : targetUserIds)
            db.StoreSubTables(target, table, definitions, true);
    });
}

Triggers LoadTriggers(const QString& table) {
    CDb& db = CDb::Instance();
    const ReadLock lock(db.Con());
    return TriggersFromText(db.GetDbSetting(table + u".Triggers"_s));
}

// Replaces the whole list of triggers without comparing it with the stored one, so the last to
// save wins.
void SaveTriggers(const QString& table, const Triggers& triggers) {
    Change(table, [&] { WriteShared(table, {u"Triggers"_s, TriggersToText(triggers)}); });
}
