#include "data/replica/exchange/storedrows.h"

#include "data/sqlite/database.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace Replica {

StoredRows::StoredRows(Database& file, const MemberTable& table) : m_file(file), m_table(table) {
    const QString name = Bracketed(table.name);
    const QString fields = table.FieldList();
    const QString places = QStringList(qsizetype(table.fields.size()), u"?"_s).join(u", "_s);
    m_select = Statement(file, u"SELECT %1 FROM %2 WHERE _rowid_ = ?"_s.arg(fields, name).toUtf8());
    m_insert =
        Statement(file, u"INSERT INTO %1 (%2) VALUES (%3)"_s.arg(name, fields, places).toUtf8());
    m_delete = Statement(file, u"DELETE FROM %1 WHERE _rowid_ = ?"_s.arg(name).toUtf8());
}

void StoredRows::Seek(qint64 key) {
    m_select.Bind(1, key);
    // The row was deleted without a mark. If that counted as a deletion, the row could be lost in
    // all files.
    if (!m_select.Step())
        throw DbError(DbError::Kind::Other,
                      u"В файле \"%1\" пропала запись %2 таблицы '%3'. Восстановите файл из "
                      u"резервной копии."_s.arg(m_file.Path(), QString::number(key), m_table.name));
}

QVariantList StoredRows::Read(qint64 key) {
    const StatementReset reset(m_select);
    Seek(key);
    QVariantList values;
    for (const MemberField& field : m_table.fields)
        values += m_select.Value(int(values.size()), field.column.AdoType());
    return values;
}

void StoredRows::Delete(qint64 key) {
    m_delete.Bind(1, key);
    m_delete.Step();
}

qint64 StoredRows::CopyFrom(StoredRows& source, qint64 sourceKey, std::optional<qint64> key) {
    source.Seek(sourceKey);
    for (int place = 0; place < int(m_table.fields.size()); ++place) {
        const int code = sqlite3_bind_value(m_insert.Handle(), place + 1,
                                            sqlite3_column_value(source.m_select.Handle(), place));
        if (code != SQLITE_OK)
            throw m_file.Error(code);
    }
    source.m_select.Reset();
    m_insert.Bind(m_table.KeyPlace() + 1, key ? QVariant(*key) : QVariant());
    try {
        m_insert.Step();
    } catch (const DbError& error) {
        if (error.kind() == DbError::Kind::Duplicate)
            throw ClashWith(source.Read(sourceKey));
        throw;
    }
    return sqlite3_last_insert_rowid(m_file.Handle());
}

/// Finds the unique index in which a stored row has these values too. If none does, it is the key.
DbError StoredRows::ClashWith(const QVariantList& values) {
    QStringList names;
    for (const MemberField& field : m_table.fields)
        names += field.column.name;
    for (const auto& [index, fields] : UniqueIndexes(m_file, m_table.name)) {
        QStringList tests;
        QVariantList indexed;
        for (const QString& field : fields) {
            tests += Bracketed(field) + u" = ?"_s;
            indexed += values.value(names.indexOf(field));
        }
        Statement same(m_file, u"SELECT 1 FROM %1 WHERE %2"_s
                                   .arg(Bracketed(m_table.name), tests.join(u" AND "_s))
                                   .toUtf8());
        for (int place = 0; place < indexed.size(); ++place)
            same.Bind(place + 1, indexed[place]);
        if (same.Step())
            return ClashError(m_table.name, fields, indexed);
    }
    const int key = m_table.KeyPlace();
    return ClashError(m_table.name, {names[key]}, {values[key]});
}

std::map<QString, QStringList> UniqueIndexes(Database& file, const QString& table) {
    Statement rows(file,
                   "SELECT i.name, c.name FROM pragma_index_list(?) AS i, "
                   "pragma_index_info(i.name) AS c WHERE i.\"unique\" AND c.name IS NOT NULL "
                   "ORDER BY c.seqno");
    rows.BindText(1, table);
    std::map<QString, QStringList> indexes;
    while (rows.Step())
        indexes[rows.Text(0)] += rows.Text(1);
    return indexes;
}

DbError ClashError(const QString& table, const QStringList& fields, const QVariantList& values) {
    QStringList texts;
    for (const QVariant& value : values)
        texts += Values::ToText(value);
    return {DbError::Kind::Other,
            u"В таблице '%1' у двух разных записей одно и то же значение '%2' в поле '%3', где "
            u"повторы запрещены. Измените одну из этих записей и повторите синхронизацию."_s.arg(
                table, texts.join(u", "_s), fields.join(u", "_s))};
}

}  // namespace Replica
