/*
 * Keeps the marks in `MSysChanged`, one for each changed key of a table. Marking builds the one
 * statement that the triggers and both forms of MarkRows share, so all marks get their time and
 * random number in the same way. UnmarkedWrites turns the triggers off for a while, but MarkRows
 * writes to the table directly and still works then.
 */
#include "data/replica/member/marks.h"

#include "data/connection.h"
#include "data/declaration.h"
#include "data/replica/replica.h"
#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"

using namespace Qt::StringLiterals;

// In a plain database `m_member` stays null, and the destructor then has nothing to restore.
UnmarkedWrites::UnmarkedWrites(Connection& connection) {
    if (Replica::StateOf(connection).type != ReplicaType::None)
        Suspend(connection.File());
}

UnmarkedWrites::UnmarkedWrites(Database& member) {
    Suspend(member);
}

void UnmarkedWrites::Suspend(Database& member) {
    m_member = &member;
    // The value -1 only asks for the current setting. Restoring that instead of simply turning
    // triggers on lets scopes nest: an inner one finds 0 and leaves 0 behind. The setting belongs
    // to the connection, so other ordinary triggers rest as well.
    sqlite3_db_config(member.Handle(), SQLITE_DBCONFIG_ENABLE_TRIGGER, -1, &m_wereEnabled);
    sqlite3_db_config(member.Handle(), SQLITE_DBCONFIG_ENABLE_TRIGGER, 0, nullptr);
}

UnmarkedWrites::~UnmarkedWrites() {
    if (m_member)
        sqlite3_db_config(m_member->Handle(), SQLITE_DBCONFIG_ENABLE_TRIGGER, m_wereEnabled,
                          nullptr);
}

namespace Replica {

namespace {

/// Returns the statement that marks the rows with that key. `rest` follows the select list. It uses
/// SQLite's own functions only, so that the writes of other programs are marked too.
QString Marking(qint64 tableId, const QString& key, const QString& rest = u"WHERE 1"_s) {
    // 2440587.5 is the Julian day on which 1970 began, so a day later, at 2440588.5, the time is
    // 86400000 milliseconds. A second mark on the same key updates only the time and so keeps the
    // first random number. The WHERE that `rest` has to contain keeps SQLite from taking ON
    // CONFLICT for the condition of a join.
    return u"INSERT INTO MSysChanged (TableId, RowKey, Time, Random) "
           u"SELECT %1, %2, CAST((julianday('now') - 2440587.5) * 86400000 AS INTEGER), random() "
           u"%3 ON CONFLICT (TableId, RowKey) DO UPDATE SET Time = excluded.Time;"_s.arg(
               QString::number(tableId), key, rest);
}

}  // namespace

void CreateMarksTable(Database& file) {
    file.Run(
        "CREATE TABLE MSysChanged (TableId INTEGER, RowKey INTEGER, Time INTEGER, Random INTEGER, "
        "PRIMARY KEY (TableId, RowKey)) WITHOUT ROWID");
}

// The table id is written into the trigger as a number, since a trigger can't have parameters.
void CreateMarkTriggers(Database& file, const QString& table, qint64 tableId) {
    const QString newRow = Marking(tableId, u"new._rowid_"_s);
    const QString oldRow = Marking(tableId, u"old._rowid_"_s);
    // An update that moves a row from key 5 to key 9 marks both, 5 as gone and 9 as new. When the
    // key stays the same, the condition is false and this second statement adds nothing.
    const QString oldKey =
        Marking(tableId, u"old._rowid_"_s, u"WHERE old._rowid_ <> new._rowid_"_s);
    const std::pair<QString, QString> triggers[] = {
        {u"INSERT"_s, newRow}, {u"UPDATE"_s, newRow + oldKey}, {u"DELETE"_s, oldRow}};
    for (const auto& [event, body] : triggers)
        file.Run(u"CREATE TRIGGER %1 AFTER %2 ON %3 BEGIN %4 END"_s
                     .arg(Bracketed(u"MSysMark.%1.%2"_s.arg(table, event)), event, Bracketed(table),
                          body)
                     .toUtf8());
}

void DropMarkTriggers(Database& file) {
    Statement triggers(
        file, "SELECT name FROM sqlite_schema WHERE type = 'trigger' AND name LIKE 'MSysMark.%'");
    // The names are collected first, so that the schema doesn't change while the select is still
    // reading it.
    QString script;
    while (triggers.Step())
        script += u"DROP TRIGGER %1;"_s.arg(Bracketed(triggers.Text(0)));
    file.Run(script.toUtf8());
}

// The condition "1" marks all rows of the table.
void MarkRows(Database& file, const QString& table, qint64 tableId, const QString& condition) {
    file.Run(Marking(tableId, u"_rowid_"_s, u"FROM %1 WHERE %2"_s.arg(Bracketed(table), condition))
                 .toUtf8());
}

// Doesn't look at the table, so a key whose row is gone can be marked too.
void MarkRows(Database& file, qint64 tableId, const std::vector<qint64>& keys) {
    if (keys.empty())
        return;
    Statement mark(file, Marking(tableId, u"?"_s).toUtf8());
    for (const qint64 key : keys) {
        mark.Bind(1, key);
        mark.Step();
    }
}

// One step is enough, as a single mark of whatever table answers the question.
bool HasMarks(Database& file) {
    return Statement(file, "SELECT 1 FROM MSysChanged").Step();
}

std::vector<Mark> ReadMarks(Database& file, qint64 tableId) {
    Statement rows(
        file, "SELECT RowKey, Time, Random FROM MSysChanged WHERE TableId = ? ORDER BY RowKey");
    rows.Bind(1, tableId);
    std::vector<Mark> marks;
    while (rows.Step())
        marks.push_back({rows.Int64(0), rows.Int64(1), rows.Int64(2)});
    return marks;
}

void DeleteMark(Database& file, qint64 tableId, qint64 key) {
    file.Run("DELETE FROM MSysChanged WHERE TableId = " + QByteArray::number(tableId) +
             " AND RowKey = " + QByteArray::number(key));
}

void DeleteAllMarks(Database& file) {
    file.Run("DELETE FROM MSysChanged");
}

}  // namespace Replica
