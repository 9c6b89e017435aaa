#include "data/writelog.h"

#include <algorithm>

void WriteLog::Note(const QString& table, const QStringList& fields) {
    ++m_writes;
    if (table.isEmpty())
        m_everything = m_writes;
    else if (fields.isEmpty())
        m_tables[table].rows = m_writes;
    for (const QString& field : fields)
        m_tables[table].fields[field] = m_writes;
}

bool WriteLog::Touches(const QByteArray& sql, Mark since) const {
    // The translator writes each table as "[tblMain] AS t0" and each field as "t0.[City]".
    const auto isFieldTouched = [&](const std::pair<const QString, Mark>& field) {
        return field.second > since && sql.contains(".[" + field.first.toUtf8() + ']');
    };
    const auto isTableTouched = [&](const std::pair<const QString, Table>& entry) {
        const auto& [name, table] = entry;
        return sql.contains('[' + name.toUtf8() + "] AS ") &&
               (table.rows > since || std::ranges::any_of(table.fields, isFieldTouched));
    };
    return m_everything > since || std::ranges::any_of(m_tables, isTableTouched);
}
