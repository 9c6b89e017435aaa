#include "data/odbc/serverrowwriter.h"

#include "data/odbc/serverbackend.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

/// Returns the SQL for the value and adds the value to the bound ones. Null is written out, since a
/// bound Null has a type that some fields refuse.
QString Place(const QVariant& value, QVariantList& bound) {
    if (!Values::HasValue(value))
        return u"NULL"_s;
    bound.append(value);
    return u"?"_s;
}

}  // namespace

qint64 ServerRowWriter::Insert(const QString& table, const Values& values) {
    QStringList fields, names, places;
    QVariantList bound;
    for (const auto& [field, value] : values) {
        fields += field;
        names += StandardName(field);
        places += Place(value, bound);
    }
    const QString row = values.empty()
                            ? u"DEFAULT VALUES"_s
                            : u"(%1) VALUES (%2)"_s.arg(names.join(u", "), places.join(u", "));
    m_backend.Insert(u"INSERT INTO %1 %2"_s.arg(StandardName(table), row), bound, table, fields);
    // A trigger of the server may have stored the row in another table.
    if (m_connection.Identity() == 0)
        throw DbError(DbError::Kind::Other, u"Сервер не сообщил код новой записи."_s);
    return m_connection.Identity();
}

void ServerRowWriter::Update(const QString& table, const QString& keyField, qint64 key,
                             const Values& values) {
    QStringList fields, assignments;
    QVariantList bound;
    for (const auto& [field, value] : values) {
        fields += field;
        assignments += StandardName(field) + u" = "_s + Place(value, bound);
    }
    m_connection.BeforeWrite(table, fields);
    const QString sql = u"UPDATE %1 SET %2 WHERE %3 = %4"_s.arg(
        StandardName(table), assignments.join(u", "), StandardName(keyField), QString::number(key));
    if (m_backend.Link().Write(sql, bound) == 0)
        throw DbError::RowGone();
}

void ServerRowWriter::Delete(const QString& table, const QString& keyField, qint64 key) {
    m_connection.BeforeWrite(table);
    m_backend.Link().Run(u"DELETE FROM %1 WHERE %2 = %3"_s.arg(
        StandardName(table), StandardName(keyField), QString::number(key)));
}
