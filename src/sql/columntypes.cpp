#include "sql/columntypes.h"

#include "sql/text/sqlname.h"
#include "util/text/quote.h"

#include <QStringBuilder>

#include <algorithm>
#include <array>

using namespace Qt::StringLiterals;

namespace {

struct ColumnType {
    QStringView fieldType;
    QStringView file;
    QStringView server;
    std::array<int, 4> adoTypes = {};

    bool Holds(int adoType) const {
        return adoType != Ado::Unknown && std::ranges::find(adoTypes, adoType) != adoTypes.end();
    }
};

/// Text columns have the default "" and are never Null.
constexpr ColumnType columnTypes[] = {
    {u"Текстовый",
     u"TEXT(255) WITH COMP NOT NULL DEFAULT \"\"",
     u"NVARCHAR(255) NOT NULL DEFAULT ''",
     {Ado::VarChar, Ado::VarWChar}},
    {u"Большой текст",
     u"LONGTEXT WITH COMP NOT NULL DEFAULT \"\"",
     u"NVARCHAR(MAX) NOT NULL DEFAULT ''",
     {Ado::LongVarChar, Ado::LongVarWChar}},
    {u"Числовой", u"INTEGER", u"INTEGER", {Ado::SmallInt, Ado::Integer, Ado::TinyInt, Ado::BigInt}},
    {u"Числовой целый", u"INTEGER", u"INTEGER"},
    {u"Числовой дробный", u"DOUBLE", u"FLOAT", {Ado::Single, Ado::Double, Ado::Numeric}},
    {u"Да/Нет", u"YESNO NOT NULL DEFAULT 0", u"BIT NOT NULL DEFAULT 0", {Ado::Boolean}},
    {u"Дата и время", u"DATETIME", u"DATETIME", {Ado::Date, Ado::TimeStamp}},
    {u"Картинка", u"LONGBINARY", u"IMAGE", {Ado::LongVarBinary}},
    // Types that users can't choose for a new field but existing tables may have.
    {u"Числовой дробный", u"CURRENCY", u"MONEY", {Ado::Currency}},
    {u"Числовой дробный", u"DECIMAL", u"DECIMAL", {Ado::Decimal}},
    {u"", u"INTEGER", u"INTEGER", {17, 18, 19, 21}},  // unsigned
};
constexpr const ColumnType& shortText = columnTypes[0];
constexpr const ColumnType& longText = columnTypes[1];

const ColumnType* TypeFor(int adoType, int size) {
    if (shortText.Holds(adoType))
        return size > 255 ? &longText : &shortText;
    const auto* found = std::ranges::find_if(
        columnTypes, [&](const ColumnType& type) { return type.Holds(adoType); });
    return found == std::end(columnTypes) ? nullptr : found;
}

QString KeyDefinition(const QString& table, Engine engine) {
    if (engine == Engine::File)
        return u"AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY"_s;
    const QString constraint = u"PK_"_s + RemoveEnclosing(table, u"[", u"]");
    return u"INTEGER IDENTITY CONSTRAINT "_s + ToSqlName(constraint) + u" PRIMARY KEY"_s;
}

/// Returns the definition of a text column. The server counts no more than 4000 characters.
QString ServerTextDefinition(int adoType, int size) {
    if (longText.Holds(adoType) || size > 4000)
        return longText.server.toString();
    return u"NVARCHAR(%1) NOT NULL DEFAULT ''"_s.arg(size > 0 ? size : 255);
}

QString Definition(const FieldShape& column, Engine engine) {
    if (engine == Engine::SqlServer && IsTextFieldType(column.type))
        return ServerTextDefinition(column.type, column.size);
    const ColumnType* type = TypeFor(column.type, column.size);
    if (!type)
        return {};
    return (engine == Engine::File ? type->file : type->server).toString();
}

QString CreateTable(const QString& table, QStringList columns) {
    columns.removeAll(QString());
    return u"CREATE TABLE "_s + QuoteName(table) + u" ("_s + columns.join(u", "_s) + u')';
}

}  // namespace

QString GetUserFieldType(int adoType, int size) {
    const ColumnType* type = TypeFor(adoType, size);
    return type ? type->fieldType.toString() : QString();
}

QString GetUserFieldTypeDdl(const QString& table, const QString& field, const QString& fieldType,
                            Engine engine) {
    const QString name = QuoteName(field) + u' ';
    if (field == u"ID")
        return name + KeyDefinition(table, engine);
    const QStringView wanted = fieldType.isEmpty() ? shortText.fieldType : fieldType;
    const auto* type = std::ranges::find(columnTypes, wanted, &ColumnType::fieldType);
    if (type == std::end(columnTypes))
        return {};
    return name % (engine == Engine::File ? type->file : type->server);
}

QString GetColumnDdl(const FieldShape& column, Engine engine, const ColumnDdlOptions& options) {
    const bool isKey = column.name == u"ID" && !options.keyOfTable.isEmpty();
    const QString definition =
        isKey ? KeyDefinition(options.keyOfTable, engine) : Definition(column, engine);
    if (!options.withName)
        return definition.section(u' ', 0, 0);
    return definition.isEmpty() ? QString() : QuoteName(column.name) + u' ' + definition;
}

QString BuildCreateTableSql(const QString& table, const std::vector<FieldDefinition>& fields,
                            Engine engine) {
    QStringList columns;
    for (const FieldDefinition& field : fields)
        columns += GetUserFieldTypeDdl(table, field.field, field.fieldType, engine);
    return CreateTable(table, columns);
}

QString BuildCreateTableSqlFromColumns(const QString& table, const std::vector<FieldShape>& columns,
                                       bool addKey, Engine engine) {
    const ColumnDdlOptions options{.keyOfTable = table};
    const bool hasKey = std::ranges::any_of(
        columns, [](const FieldShape& column) { return column.counter || column.name == u"ID"; });
    QStringList definitions;
    if (addKey && !hasKey)
        definitions += GetColumnDdl({.name = u"ID"_s}, engine, options);
    for (const FieldShape& column : columns) {
        if (!IsReplicationField(column.name))
            definitions += GetColumnDdl(column, engine, options);
    }
    return CreateTable(table, definitions);
}
