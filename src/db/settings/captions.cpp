/*
 * Translates table and field names into the captions that users see, and back. Captions are
 * settings named "table.Caption" or "table.field.Caption", so the way back is a search for a
 * setting by its value. The Store methods and `ReplaceTableCaption` write, and the Update and
 * Change methods wrap them in `Succeeds` to return a bool. A table and its counterpart can be
 * written together, and field lookups fall back on related tables.
 */
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "sql/fieldtypes.h"
#include "sql/text/likewildcards.h"
#include "util/text/patterns.h"
#include "util/text/quote.h"
#include "util/text/trim.h"
#include "util/text/words.h"
#include "util/values/compare.h"

using namespace Qt::StringLiterals;

namespace {

// One letter from each pair, so "tblExams" and "qdfMain" both match. Text of this form is taken
// for a table name, not for a caption.
constexpr QStringView internalName = u"[tq][bd][lf]*";

QString CaptionName(const QString& table) {
    return table + u".Caption"_s;
}
QString CaptionName(const QString& table, const QString& field) {
    return table + u'.' + field + u".Caption"_s;
}

/// Whether a setting is nobody's in particular, or that table's or its view's.
bool MayBelongTo(const QString& setting, const QString& table) {
    // The first part that looks like a table name decides: "5.qdfMain.tblExams.GridColWidth" is
    // judged by qdfMain, and tblExams is not looked at.
    for (const QString& part : setting.split(u'.'))
        if (IsLike(part, internalName, true))
            return Values::SameText(part, table) || Values::SameText(part, PairName(table));
    return true;
}

}  // namespace

QString CDb::GetTableCaption(const QString& table, bool returnTableIfNotFound,
                             const SettingsList* settings) {
    if (table.isEmpty())
        return {};
    return TrimAll(GetDbSetting(
        CaptionName(table),
        {.defaultValue = returnTableIfNotFound ? table : QString(), .settings = settings}));
}

void CDb::StoreTableCaption(const QString& table, const QString& caption, bool updatePairTable) {
    const QString pair = updatePairTable ? GetCounterpartTable(table, m_con) : QString();
    StoreSetting(CaptionName(table), TrimAll(caption));
    if (!pair.isEmpty())
        StoreSetting(CaptionName(pair), TrimAll(caption));
}

bool CDb::UpdateTableCaption(const QString& table, const QString& caption, bool updatePairTable) {
    return Succeeds([&] { StoreTableCaption(table, caption, updatePairTable); });
}

QString CDb::GetTableByCaption(const QString& caption, bool baseTable) {
    if (caption.isEmpty())
        return {};
    QString table = caption;
    if (!TableExists(table, m_con)) {
        // The second pattern keeps field captions out: "tblExams.Caption" is accepted and cut down
        // to "tblExams", but "tblExams.Phone.Caption" is not.
        table = GetSettingNameByValue(
                    caption,
                    {.like = u"%.Caption"_s, .notLike = u"%.%.Caption"_s, .tableExpected = true})
                    .section(u'.', 0, 0)
                    .trimmed();
        // The setting found may name a table that does not exist. A "qdf" name then gets a second
        // try through its counterpart; any other is dropped.
        if (!TableExists(table, m_con))
            table = table.startsWith(u"qdf") ? GetCounterpartTable(table, m_con) : QString();
    }
    return baseTable ? GetBaseTable(table, m_con) : table;
}

void CDb::ReplaceTableCaption(const QString& table, const QString& oldCaption,
                              const QString& newCaption) {
    if (oldCaption == newCaption)
        return;
    Transaction transaction(m_con);
    StoreTableCaption(table, newCaption, true);
    // A table without a caption is quoted nowhere.
    const bool isQuoted = !oldCaption.isEmpty() && !IsLike(oldCaption, internalName, true);
    RefreshDictionary();
    const SettingsList settings = isQuoted ? Settings() : SettingsList();
    for (const auto& [name, value] : settings) {
        // A value that equals the caption may be another table's by coincidence, so the setting's
        // name must allow it. A caption in double quotes counts in any setting.
        const bool isCaption = value == oldCaption && MayBelongTo(name, table);
        if (isCaption || value.contains(u'"' + oldCaption + u'"'))
            StoreOwnSetting(name, ReplaceWholeWord(value, oldCaption, newCaption, true));
    }
    // An exception before this point leaves the transaction uncommitted, so the caption and the
    // settings that quote it change together.
    transaction.Commit();
}

bool CDb::ChangeTableCaption(const QString& table, const QString& oldCaption,
                             const QString& newCaption) {
    if (oldCaption == newCaption)
        return true;
    const bool changed = Succeeds([&] { ReplaceTableCaption(table, oldCaption, newCaption); });
    // Windows may ask the user, which must not happen while a caller's transaction locks the file.
    if (!m_con.InTransaction()) {
        Host::Installed().RefreshTablesMenu();
        Host::Installed().RefreshTabs();
    }
    return changed;
}

QString CDb::GetFieldCaption(const QString& table, const QString& field,
                             const CaptionOptions& options) {
    // An unknown field gives an empty text even with `returnFieldIfNotFound`, which covers only a
    // missing caption.
    if (!FieldExistsInTable(table, field, m_con))
        return {};
    QString caption = GetDbSetting(CaptionName(table, field), {.settings = options.settings});
    if (caption.isEmpty() && options.tryPairTable) {
        if (table.startsWith(u"qdf"))
            caption = GetDbSetting(CaptionName(GetBaseTable(table, m_con), field));
        // A calculated field borrows the caption of a shorter name: its trailing digits are cut,
        // then four more characters. At least four must be left once the digits are gone.
        if (caption.isEmpty() && IsCalcField(field))
            caption = GetDbSetting(CaptionName(table, TrimTrailingDigits(field).chopped(4)));
    }
    return caption.isEmpty() && options.returnFieldIfNotFound ? field : caption;
}

// Stores the caption as passed, whereas a table's caption is trimmed first.
void CDb::StoreFieldCaption(const QString& table, const QString& field, const QString& caption,
                            bool updatePairTable) {
    const QString pair = updatePairTable ? GetCounterpartTable(table, m_con) : QString();
    StoreSetting(CaptionName(table, field), caption);
    if (!pair.isEmpty())
        StoreSetting(CaptionName(pair, field), caption);
}

bool CDb::UpdateFieldCaption(const QString& table, const QString& field, const QString& caption,
                             bool updatePairTable) {
    return Succeeds([&] { StoreFieldCaption(table, field, caption, updatePairTable); });
}

QString CDb::GetFieldByCaption(const QString& table, const QString& caption,
                               bool returnCaptionIfNotFound) {
    const QString name = RemoveEnclosing(table, u"[", u"]");
    const QString base = GetBaseTable(name, m_con);
    // The order is the priority, since the first table with a match wins.
    QStringList tables = {name, PairName(name), base, PairName(base)};
    tables.removeAll({});
    tables.removeDuplicates();
    for (const QString& each : std::as_const(tables)) {
        // Escaping keeps an underscore in the table's name from acting as a wildcard.
        const QString found =
            GetSettingNameByValue(caption, {.like = EscapeLike(each) + u".%.Caption"_s});
        if (!found.isEmpty())
            return found.contains(u'.') ? found.section(u'.', 1, 1) : found;
    }
    return returnCaptionIfNotFound ? caption : QString();
}

// An existing field name wins over an equal caption of another field.
QString CDb::GetFieldByCaptionOrField(const QString& table, const QString& fieldOrCaption) {
    return FieldExistsInTable(table, fieldOrCaption, m_con)
               ? fieldOrCaption
               : GetFieldByCaption(table, fieldOrCaption);
}

TableAndCaption CDb::RecognizeDbTableAndCaption(const QString& something) {
    // A capital and two small Russian letters in a row mark a caption, which is handed back
    // unchanged beside the table found for it.
    if (IsLike(something, u"*[А-Я][а-я][а-я]*", true))
        return {GetTableByCaption(something), something};
    const QString table = something.isEmpty() ? u"qdfMain"_s : something;
    if (IsLike(table, internalName, true))
        return {table, GetTableCaption(table, true)};
    return {{}, something};
}
