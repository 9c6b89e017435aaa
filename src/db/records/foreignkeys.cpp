/*
 * Works out which stored fields hold keys of a table by gathering hints, as no declared relations
 * are there to read. ForeignKeySearch goes through sub-table settings, view joins and field names,
 * and passes each candidate to Add, which resolves it to stored columns and filters it. The
 * functions below the class build on that result: they drop doubtful keys, test a single field,
 * compose an SQL condition or look for keys that outlived their records. A search reads settings
 * and schema anew, and several functions hold a ReadLock across all their searches.
 */
#include "db/records/foreignkeys.h"

#include "db/currenterror.h"
#include "db/dictionary.h"
#include "db/records/rowset.h"
#include "db/schema/indexes.h"
#include "db/schema/linkfields.h"
#include "db/settings/subtabledefinition.h"
#include "db/tables/columnorigins.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"
#include "sql/filters/filtercondition.h"
#include "sql/text/sqlname.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// The highest rank that RankAsKey gives. SearchJoins compares with it to recognise a join of two
// counters.
constexpr int counterRank = 2;

/// Returns how surely a stored field is a key that other tables hold.
int RankAsKey(const StoredField& field) {
    return GetFieldType(field.table, field.field).counter ? counterRank
           : TellsRowsApart(field.table, field.field)     ? 1
                                                          : 0;
}

/// Collects the foreign keys to one table, each once.
class ForeignKeySearch {
public:
    // The order of the searches is the order of the result. FindForeignKey returns the first
    // match, so a key known from a sub-table or a join wins over one guessed from a name.
    explicit ForeignKeySearch(const QString& baseTable) : m_target(baseTable) {
        SearchSubTables();
        SearchJoins();
        SearchNames();
    }
    const std::vector<ForeignKey>& Found() const { return m_found; }

private:
    void SearchSubTables();
    void SearchSubTable(const QString& above, const SubTableDefinition& tab);
    void SearchJoins();
    void SearchNames();
    bool IsOfTarget(const StoredField& field) const {
        return Values::SameText(field.table, m_target);
    }
    /// Takes two columns of tables or views, and ignores them unless `to` is a field of the target.
    void Add(const StoredField& from, const StoredField& to);

    const QString m_target;
    std::vector<ForeignKey> m_found;
};

void ForeignKeySearch::SearchSubTables() {
    SettingsList settings;
    Require(TableToDictionary(settings,
                              u"SELECT SettingName, SettingValue FROM tblSettings "
                              u"WHERE SettingName LIKE '%.SubTables'"_s));
    for (const auto& [name, text] : settings) {
        // The table name is the part before the last dot, counted from the end, so whatever
        // precedes it does not matter: "x.Patients.SubTables" gives "Patients".
        for (const SubTableDefinition& tab : SubTableDefinition::FromText(text))
            SearchSubTable(name.section(u'.', -2, -2), tab);
    }
}

void ForeignKeySearch::SearchSubTable(const QString& above, const SubTableDefinition& tab) {
    CDb& db = CDb::Instance();
    const QString table = db.GetTableByCaption(tab.table);
    // The target may stand on either side of the tab, above or below. Tabs that touch it on
    // neither side are left before their captions are resolved to fields.
    if (GetBaseTable(above) != m_target && GetBaseTable(table) != m_target)
        return;
    const StoredField main{above, db.GetFieldByCaptionOrField(above, tab.mainTableField)};
    const StoredField bound{table, db.GetFieldByCaptionOrField(table, tab.boundField)};
    const auto isCounter = [](const StoredField& column) {
        return GetFieldType(column.table, column.field).counter;
    };
    // Here neither record holds the other's key; the middle table holds both. Its columns are
    // MainTableID and BoundID, so once one is known to belong to the record above, the other must
    // belong to the bound one. With mainField "BoundID" the bound side gets "MainTableID". Without
    // a mainField that conclusion is impossible, and the second key is skipped.
    if (tab.isManyToMany) {
        const MiddleTable links = GetMiddleTableName(above, table);
        Add({links.table, links.mainField}, main);
        if (!links.mainField.isEmpty())
            Add({links.table, links.mainField == u"BoundID" ? u"MainTableID"_s : u"BoundID"_s},
                bound);
    } else if (isCounter(bound) && !isCounter(main)) {
        // The tab shows the record that the one above names, such as the patient of a visit.
        Add(main, bound);
    } else {
        // The usual direction: rows of the tab hold the key of the record above. A tab whose two
        // fields are both counters ends up here too.
        Add(bound, main);
    }
}

void ForeignKeySearch::SearchJoins() {
    for (const QString& view : GetTablesList({.tables = false, .service = true})) {
        for (const auto& [first, second] : GetJoinedFields(view)) {
            if (!IsOfTarget(first) && !IsOfTarget(second))
                continue;
            // A value names a record only where it tells records apart.
            const int firstRank = RankAsKey(first);
            const int secondRank = RankAsKey(second);
            // The side with the lower rank holds the key of the other. With ranks 1 and 2 the
            // first names the second, and with 2 and 0 the second names the first. Two counters
            // are added in both directions, two fields of rank 1 only as first to second, and two
            // of rank 0 not at all.
            if (secondRank > 0 && secondRank >= firstRank)
                Add(first, second);
            if (firstRank > secondRank || (firstRank == secondRank && firstRank == counterRank))
                Add(second, first);
        }
    }
}

void ForeignKeySearch::SearchNames() {
    const StoredField key{m_target, KeyFieldOf(m_target)};
    for (const QString& table : GetTablesList({.views = false, .service = true})) {
        Add({table, FindLinkFieldToTable(table, m_target)}, key);
        // Link tables are recognised by their names. "Patients_Doctors" names Patients by
        // MainTableID and Doctors by BoundID, so it is found when either of them is the target.
        if (table.startsWith(m_target + u'_'))
            Add({table, u"MainTableID"_s}, key);
        if (table.endsWith(u'_' + m_target))
            Add({table, u"BoundID"_s}, key);
    }
}

// Both columns are resolved to stored ones before the comparison, so the same key seen through
// several views or tabs is added once. A column joined to itself is dropped, as it says nothing
// about another record.
void ForeignKeySearch::Add(const StoredField& from, const StoredField& to) {
    const StoredField holder = GetStoredField(from.table, from.field);
    const StoredField target = GetStoredField(to.table, to.field);
    const ForeignKey key{holder.table, holder.field, target.field};
    const bool isItself = holder.table == target.table && holder.field == target.field;
    if (!holder.field.isEmpty() && Values::SameText(target.table, m_target) && !isItself &&
        std::ranges::find(m_found, key) == m_found.end())
        m_found.push_back(key);
}

// The query selects a constant, so an invalid value means that there was no row, not that a field
// was empty.
bool HasRows(const RowSet& rows) {
    return CDb::Instance().Con().QueryValue(u"SELECT TOP 1 1"_s + rows.FromWhere()).isValid();
}

}  // namespace

std::vector<ForeignKey> ForeignKeysTo(const QString& baseTable) {
    const ReadLock lock(CDb::Instance().Con());
    return ForeignKeySearch(baseTable).Found();
}

std::vector<ForeignKey> ProvenForeignKeysTo(const QString& baseTable) {
    const ReadLock lock(CDb::Instance().Con());
    const QString keyField = KeyFieldOf(baseTable);
    const std::vector<ForeignKey> found = ForeignKeysTo(baseTable);
    std::vector<ForeignKey> proven = found;
    // Say PatientID was found to point both to the key field and to a card number. The entry for
    // the key field goes and the one for the card number stays. The test looks into `found`
    // because erase_if moves the elements of `proven` while it runs.
    std::erase_if(proven, [&](const ForeignKey& key) {
        return key.targetField == keyField && std::ranges::any_of(found, [&](const auto& other) {
                   return other.table == key.table && other.field == key.field &&
                          other.targetField != keyField;
               });
    });
    return proven;
}

bool IsForeignKey(const QString& table, const QString& field) {
    const ReadLock lock(CDb::Instance().Con());
    const StoredField stored = GetStoredField(table, field);
    // This repeats the whole search for one stored table after another until a key matches, so a
    // field that is no key costs the most. Avoid calling it in a loop over many fields.
    return std::ranges::any_of(
        GetTablesList({.views = false, .service = true}), [&](const QString& target) {
            return std::ranges::any_of(ForeignKeysTo(target), [&](const ForeignKey& key) {
                return key.table == stored.table && key.field == stored.field;
            });
        });
}

QString IsNamedElsewhere(const QString& baseTable) {
    QStringList conditions;
    for (const ForeignKey& key : ProvenForeignKeysTo(baseTable)) {
        // Some links hold the number as text.
        const bool isText = GetFieldType(baseTable, key.targetField).counter &&
                            Ado::IsText(GetFieldType(key.table, key.field).type);
        // For a text column the part reads like ID IN (SELECT VAL(PatientID & '') FROM Visits).
        // Appending '' turns Null into an empty text, which VAL reads as 0, whereas VAL fails on
        // Null itself.
        conditions += u"%1 IN (SELECT %2 FROM %3)"_s.arg(
            QuoteName(key.targetField),
            isText ? u"VAL(%1 & '')"_s.arg(QuoteName(key.field)) : QuoteName(key.field),
            QuoteName(key.table));
    }
    // With no known keys a condition that matches nothing is returned, since an empty text would
    // not restrict a query.
    return conditions.isEmpty() ? matchesNothing.toString() : conditions.join(u" OR ");
}

QString FindForeignKey(const QString& table, const QString& otherTable) {
    const QString base = GetBaseTable(table);
    const QString target = GetBaseTable(otherTable);
    // Keys that point to another field than the key field of the target are passed over. The field
    // is looked up in `table` as given, because a view may leave out a column that its base table
    // has.
    for (const ForeignKey& key : ForeignKeysTo(target))
        if (key.table == base && key.targetField == KeyFieldOf(target) &&
            FieldExistsInTable(table, key.field))
            return key.field;
    return {};
}

QStringList EmptyTablesWithHeldKeys(const QStringList& countAsEmpty) {
    const ReadLock lock(CDb::Instance().Con());
    // The same test serves both sides: a table in countAsEmpty counts as empty when it is the
    // candidate, and as holding no keys when it is the one that refers.
    const auto hasRows = [&](const RowSet& rows) {
        return !countAsEmpty.contains(rows.table) && HasRows(rows);
    };
    QStringList tables;
    for (const QString& table : GetTablesList({.views = false, .service = true})) {
        const auto holdsCounter = [&](const ForeignKey& key) {
            // Null, empty text and 0 all come out as 0 here and hold no key, whether the column
            // stores numbers or text.
            return GetFieldType(table, key.targetField).counter &&
                   hasRows({key.table, u"VAL(%1 & '') > 0"_s.arg(QuoteName(key.field))});
        };
        // The row test stands first, so the costly search for foreign keys runs for empty tables
        // only.
        if (!hasRows({table}) && std::ranges::any_of(ForeignKeysTo(table), holdsCounter))
            tables += table;
    }
    return tables;
}
