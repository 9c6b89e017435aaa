#include "data/declaration.h"

#include "data/dberror.h"
#include "data/schema.h"
#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"
#include "util/values/compare.h"
#include "util/values/value.h"

#include <algorithm>
#include <iterator>

using namespace Qt::StringLiterals;

namespace {

struct StoredType {
    QStringView word;
    int type;
    QStringView written;  ///< the words that statements may use for it
};

constexpr StoredType storedTypes[] = {
    {u"TEXT", Ado::VarWChar, u" TEXT CHAR VARCHAR "},
    {u"LONGTEXT", Ado::LongVarWChar, u" LONGTEXT MEMO "},
    {u"INTEGER", Ado::Integer, u" INTEGER INT LONG SHORT SMALLINT BYTE AUTOINCREMENT COUNTER "},
    {u"DOUBLE", Ado::Double, u" DOUBLE FLOAT REAL SINGLE "},
    {u"CURRENCY", Ado::Currency, u" CURRENCY MONEY "},
    {u"DECIMAL", Ado::Decimal, u" DECIMAL NUMERIC "},
    {u"YESNO", Ado::Boolean, u" YESNO BIT LOGICAL BOOLEAN "},
    {u"DATETIME", Ado::Date, u" DATETIME DATE TIME "},
    {u"LONGBINARY", Ado::LongVarBinary, u" LONGBINARY IMAGE "},
};

constexpr QStringView yesNo = u"YESNO";
constexpr int usualTextSize = 255;

/// Returns null unless the expression is a constant.
std::optional<QVariant> Constant(const Jet::Expression& expression) {
    if (expression.kind == Jet::Expression::Kind::Literal)
        return expression.value;
    if (expression.bare && (expression.name == u"YES" || expression.name == u"NO"))
        return expression.name == u"YES";
    if (expression.kind != Jet::Expression::Kind::Operation ||
        expression.op != Jet::Operator::Minus)
        return {};
    const auto number = Constant(expression.arguments[0]);
    if (!number || !number->canConvert<double>())
        return {};
    return -number->toDouble();
}

}  // namespace

QString Bracketed(const QString& name) {
    if (name.isEmpty() || name.contains(u']'))
        throw DbError::Syntax(u"имя '%1' не годится для таблицы, поля или индекса."_s.arg(name));
    return u'[' + name + u']';
}

QString DefaultText(const Jet::Expression& value, int type, const QString& column,
                    Database& database) {
    const auto constant = Constant(value);
    if (!constant)
        throw DbError::Syntax(
            u"значение по умолчанию поля '%1' должно быть числом, текстом или датой."_s.arg(
                column));
    if (!Values::HasValue(*constant))
        return {};
    const auto converted = Values::Convert(*constant, type);
    if (!converted)
        throw DbError::Mismatch(column, Values::ToText(*constant));
    Statement quote(database, "SELECT quote(?)");
    quote.Bind(1, *converted);
    quote.Step();
    return quote.Text(0);
}

ColumnDeclaration ColumnDeclaration::Of(const Jet::ColumnDefinition& definition,
                                        Database& database) {
    const auto* stored = std::ranges::find_if(storedTypes, [&](const StoredType& each) {
        return each.written.contains(u' ' + definition.type + u' ');
    });
    if (stored == std::end(storedTypes))
        throw DbError::Syntax(
            u"неизвестный тип поля '%1': %2."_s.arg(definition.name, definition.type));
    ColumnDeclaration column;
    column.name = definition.name;
    column.type = stored->word.toString();
    if (stored->type == Ado::VarWChar)
        column.type += u"(%1)"_s.arg(definition.size > 0 ? definition.size : usualTextSize);
    column.key = definition.type == u"AUTOINCREMENT" || definition.type == u"COUNTER";
    column.notNull = definition.notNull || definition.primaryKey;
    if (definition.defaultValue)
        column.defaultValue =
            DefaultText(*definition.defaultValue, stored->type, column.name, database);
    return column;
}

bool ColumnDeclaration::IsText() const {
    return type.contains(u"TEXT") || type.contains(u"CHAR");
}

int ColumnDeclaration::AdoType() const {
    const QString word = type.section(u'(', 0, 0);
    const auto* stored = std::ranges::find(storedTypes, QStringView(word), &StoredType::word);
    return stored == std::end(storedTypes) ? 0 : stored->type;
}

int ColumnDeclaration::TextSize() const {
    return type.section(u'(', 1).section(u')', 0, 0).toInt();
}

QString ColumnDeclaration::Default() const {
    return type == yesNo && defaultValue.isEmpty() ? u"0"_s : defaultValue;
}

QString ColumnDeclaration::Text() const {
    if (key)
        return Bracketed(name) + u" INTEGER PRIMARY KEY AUTOINCREMENT"_s;
    QString text = Bracketed(name) + u' ' + type;
    if (IsText())
        text += u" COLLATE RUSSIAN"_s;
    if (notNull || type == yesNo)
        text += u" NOT NULL"_s;
    if (const QString value = Default(); !value.isEmpty())
        text += u" DEFAULT "_s + value;
    return text;
}

TableDeclaration TableDeclaration::Read(const QString& table, Database& database) {
    TableDeclaration declaration{.name = table};
    Statement columns(database,
                      "SELECT name, upper(type), \"notnull\", dflt_value, "
                      "pk AND upper(type) = 'INTEGER' AND sum(pk) OVER () = 1 "
                      "FROM pragma_table_info(?) ORDER BY cid");
    columns.BindText(1, table);
    while (columns.Step())
        declaration.columns.push_back({.name = columns.Text(0),
                                       .type = columns.Text(1),
                                       .notNull = columns.Int64(2) != 0,
                                       .defaultValue = columns.Text(3),
                                       .key = columns.Int64(4) != 0});
    return declaration;
}

ColumnDeclaration& TableDeclaration::Column(const QString& column) {
    for (ColumnDeclaration& each : columns)
        if (Values::SameText(each.name, column) && each.name != Schema::hiddenKey)
            return each;
    throw DbError::NoField(column);
}

void TableDeclaration::Add(ColumnDeclaration column) {
    const bool taken = std::ranges::any_of(columns, [&](const ColumnDeclaration& each) {
        return Values::SameText(each.name, column.name);
    });
    if (taken || Values::SameText(column.name, Schema::hiddenKey))
        throw DbError::Syntax(u"имя поля '%1' уже занято."_s.arg(column.name));
    columns.push_back(std::move(column));
}

void TableDeclaration::RequireKey() {
    if (std::ranges::none_of(columns, &ColumnDeclaration::key))
        columns.insert(
            columns.begin(),
            ColumnDeclaration{.name = QStringView(Schema::hiddenKey).toString(), .key = true});
}

QString TableDeclaration::Text() const {
    QStringList texts;
    for (const ColumnDeclaration& column : columns)
        texts += column.Text();
    // SQLite quotes names in this way when it renames a table.
    return u"CREATE TABLE \"%1\" (%2)"_s.arg(QString(name).replace(u'"', u"\"\""_s),
                                             texts.join(u", "_s));
}
