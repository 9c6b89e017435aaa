/*
 * Stores a file's place in its set as the one row of `MSysReplica`, and creates and drops the
 * service tables together. Membership is a plain value: Read fills it, AddStructureChange alters
 * only the copy in memory, and Write puts it back, so a change needs all three in this order.
 * WritableScope is separate and lifts the query-only mode of a connection for a while.
 */
#include "data/replica/member/membership.h"

#include "data/replica/member/layout.h"
#include "data/replica/member/ledger.h"
#include "data/replica/member/marks.h"
#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"

#include <QJsonArray>
#include <QJsonDocument>

using namespace Qt::StringLiterals;

namespace Replica {

namespace {

// The history is a row of such stamps without separators, so its length alone gives their number.
constexpr qsizetype historyStampSize = sizeof(qint64);

QString FiltersToText(const std::vector<Filter>& filters) {
    QJsonArray pairs;
    for (const Filter& filter : filters)
        pairs.append(QJsonArray{filter.table, filter.condition});
    return QString::fromUtf8(QJsonDocument(pairs).toJson(QJsonDocument::Compact));
}

// Text that is no JSON array gives no filters instead of an error. Table and condition are told
// apart only by their order in the pair.
std::vector<Filter> FiltersFromText(const QString& text) {
    const QJsonArray pairs = QJsonDocument::fromJson(text.toUtf8()).array();
    std::vector<Filter> filters;
    for (const QJsonValue pair : pairs)
        filters.push_back({pair[0].toString(), pair[1].toString()});
    return filters;
}

}  // namespace

std::optional<Membership> Membership::Read(Database& file) {
    if (!Statement(file, "SELECT 1 FROM pragma_table_info('MSysReplica')").Step())
        return {};
    Statement row(file, "SELECT SetId, ReplicaType, ReadOnly, Filters, History FROM MSysReplica");
    // A member's table without its row counts as damage, not as a plain database.
    if (!row.Step())
        throw file.Error(SQLITE_CORRUPT);
    return Membership{.setId = row.Int64(0),
                      .type = ReplicaType(row.Int64(1)),
                      .readOnly = row.Int64(2) != 0,
                      .filters = FiltersFromText(row.Text(3)),
                      .history = row.Bytes(4).toByteArray()};
}

// Needs a transaction around it: between the two statements the table is empty, which Read reports
// as corrupt.
void Membership::Write(Database& file) const {
    file.Run("DELETE FROM MSysReplica");
    Statement row(file, "INSERT INTO MSysReplica VALUES (?, ?, ?, ?, ?)");
    row.Bind(1, setId);
    row.Bind(2, qint64(type));
    row.Bind(3, qint64(readOnly));
    row.BindText(4, FiltersToText(filters));
    row.Bind(5, QVariant(history));
    row.Step();
}

void Membership::AddStructureChange() {
    const qint64 stamp = RandomId();
    history.append(reinterpret_cast<const char*>(&stamp), historyStampSize);
}

// A history of 24 bytes is version 3, and an empty one is version 0.
int Membership::StructureVersion() const {
    return int(history.size() / historyStampSize);
}

void CreateServiceTables(Database& file) {
    file.Run(
        "CREATE TABLE MSysReplica (SetId INTEGER, ReplicaType INTEGER, ReadOnly INTEGER, "
        "Filters TEXT, History BLOB)");
    CreateLayoutTable(file);
    CreateMarksTable(file);
    CreateLedgerTable(file);
}

void DropServiceTables(Database& file) {
    // The triggers insert into `MSysChanged`. One that outlived it would make writes to its table
    // fail.
    DropMarkTriggers(file);
    file.Run(
        "DROP TABLE MSysReplica; DROP TABLE MSysFields; DROP TABLE MSysChanged; "
        "DROP TABLE MSysRows");
}

// The old mode is read before the body changes it, so nested scopes each restore what they found.
WritableScope::WritableScope(Database& file) : m_file(file), m_wasQueryOnly(file.IsQueryOnly()) {
    file.SetQueryOnly(false);
}

WritableScope::~WritableScope() {
    m_file.SetQueryOnly(m_wasQueryOnly);
}

}  // namespace Replica
