#include "db/settings/cleanup.h"

#include "db/statements.h"
#include "sql/text/clauses.h"

using namespace Qt::StringLiterals;

namespace {

/// What users arranged for the main table survives the cleaning of all others.
QString SpareMainTable(const QString& sql) {
    if (sql == u"DELETE FROM tblSettings WHERE SettingName LIKE '%.GridColOrder'")
        return sql + u" AND SettingName NOT LIKE '%[tq][bd][lf]Main.GridColOrder'"_s;
    const bool deletesToolbars =
        sql.contains(u".ToolbarFullString'") && !sql.contains(u"GridColOrder");
    return deletesToolbars ? QString() : sql;
}

}  // namespace

int ExecuteSettingsCleanup(const QString& sql) {
    // Asked first: a DELETE that finds nothing would still wait for other users.
    const SqlResult found = ExecuteSql(u"SELECT TOP 1 SettingName FROM %1 WHERE %2"_s.arg(
        GetSqlSourceTable(sql), GetSqlWhereCondition(sql)));
    return found.value.toString().isEmpty() ? 0 : ExecuteSql(SpareMainTable(sql)).rows;
}
