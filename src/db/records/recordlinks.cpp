/*
 * Stores, counts and deletes the rows of a link table that tie one record to records of a
 * sub-table. Both writes open a transaction, check that the main record may be changed and that
 * each bound record is visible, and commit only at the end, so a throw on the way leaves the links
 * as they were. Counting checks no rights and uses the same condition as removal.
 */
#include "db/records/recordlinks.h"

#include "data/backend.h"
#include "db/cdb.h"
#include "db/records/rowset.h"
#include "db/schema/linkfields.h"
#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "sql/text/builders.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

void RequireChangeable(const RecordLinks& links) {
    if (!MayChange(links.table))
        throw ChangeRefusal();
    // The rights are asked for each row, because nothing here limits the main value to one record:
    // if two rows share it, both must be changeable.
    Recordset rows;
    rows.Open(u"SELECT *"_s +
                  RowSet::WithValues(links.table, links.mainField, {links.mainValue}).FromWhere(),
              CDb::Instance().Con());
    // Without this test a record that is gone would pass, since the loop below would find nothing
    // to refuse.
    if (rows.Eof())
        throw DbError::RowGone();
    for (; !rows.Eof(); rows.MoveNext())
        if (!MayChange(links.table, rows))
            throw ChangeRefusal();
}

// The second count ignores visibility, which tells a record that is gone from one that is only
// hidden.
void RequireVisible(const RowSet& record) {
    if (record.Visible().Count() == 0)
        throw record.Count() == 0 ? DbError::RowGone() : ChangeRefusal();
}

// The main record may stand on either side of the link table: when its value is in `BoundID`, the
// other side is `MainTableID`.
QString OtherLinkField(const MiddleTable& linkTable) {
    return linkTable.mainField == u"MainTableID" ? u"BoundID"_s : u"MainTableID"_s;
}

/// A link table holds whole numbers only.
QString LinkLiteral(const QString& field, const QVariant& value) {
    const std::optional<QVariant> number = Values::Convert(value, Ado::Integer);
    if (!number)
        throw DbError::Mismatch(field, Values::ToText(value));
    return QString::number(number->toLongLong());
}

RowSet LinksTo(const RecordLinks& links, const MiddleTable& linkTable, const QVariantList& values) {
    return RowSet::WithValues(linkTable.table, linkTable.mainField, {links.mainValue})
        .Where(RowSet::WithValues(linkTable.table, OtherLinkField(linkTable), values).condition);
}

}  // namespace

void RecordLinks::Add(const QVariantList& boundValues) const {
    Connection& connection = CDb::Instance().Con();
    connection.GetBackend().RefuseRepetition();
    Transaction transaction(connection);
    RequireChangeable(*this);
    CreateMiddleTable(table, subTable);
    const MiddleTable links = GetMiddleTableName(table, subTable);
    if (!MayAdd(links.table))
        throw ChangeRefusal();
    // With two fields a link is nothing but its pair of values, so a second one would add no
    // information.
    const bool holdsPairsOnly = GetTableFieldNames(links.table).size() == 2;
    for (const QVariant& value : boundValues) {
        RequireVisible(RowSet::WithValues(subTable, boundField, {value}));
        if (holdsPairsOnly && LinksTo(*this, links, {value}).Count() > 0)
            continue;
        connection.Execute(BuildInsertSql({{links.mainField, LinkLiteral(mainField, mainValue)},
                                           {OtherLinkField(links), LinkLiteral(boundField, value)}},
                                          links.table));
    }
    transaction.Commit();
}

int RecordLinks::Count(const QVariantList& boundValues) const {
    return LinksTo(*this, GetMiddleTableName(table, subTable), boundValues).Count();
}

void RecordLinks::Remove(const QVariantList& boundValues) const {
    Transaction transaction(CDb::Instance().Con());
    RequireChangeable(*this);
    for (const QVariant& value : boundValues)
        RequireVisible(RowSet::WithValues(subTable, boundField, {value}));
    const MiddleTable links = GetMiddleTableName(table, subTable);
    const RowSet rows = LinksTo(*this, links, boundValues);
    const int count = rows.Count();
    // If three links match and only two may be deleted, this throws before the commit and all
    // three stay.
    if (rows.Deletable().Delete() < count)
        throw DeletionRefusal();
    transaction.Commit();
}
