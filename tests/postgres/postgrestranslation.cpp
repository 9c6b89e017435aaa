#include "postgres/postgrestranslation.h"

#include "data/jet/parser.h"
#include "util/values/adotype.h"
#include "util/values/value.h"

#include <QDateTime>
#include <QScopedValueRollback>

#include <map>

using namespace Qt::StringLiterals;
using namespace Jet;

namespace {

using Kind = Expression::Kind;

std::map<QString, QString> spellings;

QString Name(const QString& name) {
    const auto found = spellings.find(name.toCaseFolded());
    return StandardName(found == spellings.end() ? name : found->second);
}

QString NewName(const QString& name) {
    spellings.emplace(name.toCaseFolded(), name);
    return Name(name);
}

QString Quoted(QString text) {
    return u'\'' + text.replace(u'\'', u"''"_s) + u'\'';
}

template <class Items, class Write>
QString List(const Items& items, const Write& write, const QString& separator = u", "_s) {
    QStringList written;
    for (const auto& item : items)
        written += write(item);
    return written.join(separator);
}

/// Puts the arguments in the place of $1, $2 and so on.
QString Filled(QStringView form, const QStringList& arguments) {
    QString text;
    for (qsizetype i = 0; i < form.size(); ++i)
        text += form[i] == u'$' ? arguments.value(form[++i].digitValue() - 1) : QString(form[i]);
    return text;
}

QString Literal(const QVariant& value) {
    switch (value.typeId()) {
        case QMetaType::Nullptr:
            return u"NULL"_s;
        case QMetaType::Bool:
            return u"%1::int2"_s.arg(int(value.toBool()));
        case QMetaType::QString:
            return Quoted(value.toString());
        case QMetaType::QDateTime:
            return value.toDateTime().toString(u"yyyy-MM-dd HH:mm:ss").prepend(u"timestamp '") +
                   u'\'';
        default:
            return value.toString();
    }
}

/// By name and number of arguments. Others keep their names.
const std::map<QString, QStringView> functions = {
    {u"NOW/0"_s, u"localtimestamp(0)"},
    {u"DATE/0"_s, u"current_date::timestamp"},
    {u"LEFT/2"_s, u"left($1::text, $2::int)"},
    {u"RIGHT/2"_s, u"right($1::text, $2::int)"},
    {u"MID/2"_s, u"substr($1::text, $2::int)"},
    {u"MID/3"_s, u"substr($1::text, $2::int, $3::int)"},
    {u"LEN/1"_s, u"length($1::text)"},
    {u"LCASE/1"_s, u"lower($1)"},
    {u"UCASE/1"_s, u"upper($1)"},
    {u"REPLACE/3"_s, u"replace($1 COLLATE ucs_basic, $2, $3)"},
    {u"INSTR/2"_s, u"strpos(lower($1) COLLATE ucs_basic, lower($2))"},
    {u"INSTR/3"_s, u"instr($1, lower($2) COLLATE ucs_basic, lower($3))"},
    {u"CSTR/1"_s, u"$1::text"},
    {u"VAL/1"_s, u"coalesce(substring($1::text COLLATE ucs_basic, '^ *-?[0-9.]+')::float8, 0)"},
    {u"CINT/1"_s, u"$1::int"},
    {u"CLNG/1"_s, u"$1::int"},
    {u"CDBL/1"_s, u"$1::float8"},
    {u"CDATE/1"_s, u"$1::timestamp"},
    {u"INT/1"_s, u"floor($1)"},
    {u"ROUND/2"_s, u"round($1::numeric, $2)::float8"},
    {u"NZ/1"_s, u"coalesce($1, '0')"},
    {u"NZ/2"_s, u"coalesce($1, $2)"},
    {u"YEAR/1"_s, u"date_part('year', $1::timestamp)::int"},
    {u"MONTH/1"_s, u"date_part('month', $1::timestamp)::int"},
    {u"DAY/1"_s, u"date_part('day', $1::timestamp)::int"},
    {u"HOUR/1"_s, u"date_part('hour', $1::timestamp)::int"},
    {u"DATEVALUE/1"_s, u"date_trunc('day', $1::timestamp)"},
    {u"DATESERIAL/3"_s, u"(timestamp '1-01-01' + make_interval($1 - 1, $2 - 1, 0, $3 - 1))"},
    {u"DATEADD/3"_s, u"($3::timestamp + $2 * ('1 ' || unit($1))::interval)"},
    {u"DATEDIFF/3"_s, u"date_diff(unit($1), $2::timestamp, $3::timestamp)"},
    {u"FORMAT/2"_s, u"to_char($1, replace(replace(lower($2), 'hh:mm', 'hh:mi'), 'hh', 'hh24'))"},
};

const std::map<Operator, QStringView> operators = {
    {Operator::Equal, u"$1 = $2"},
    {Operator::NotEqual, u"$1 <> $2"},
    {Operator::Less, u"$1 < $2"},
    {Operator::Greater, u"$1 > $2"},
    {Operator::LessOrEqual, u"$1 <= $2"},
    {Operator::GreaterOrEqual, u"$1 >= $2"},
    {Operator::Like, u"$1::text COLLATE \"default\" ~* like_pattern($2)"},
    {Operator::Subtract, u"$1 - $2"},
    {Operator::Mod, u"$1::int % $2::int"},
    {Operator::IntegerDivide, u"$1::int / $2::int"},
    {Operator::Multiply, u"$1 * $2"},
    {Operator::Divide, u"$1::float8 / nullif($2, 0)"},
    {Operator::Minus, u"- $1"},
    {Operator::Power, u"$1 ^ $2"},
};

bool IsCondition(const Expression& e) {
    if (e.kind == Kind::Operation)
        return e.op <= Operator::Like;
    if (e.kind == Kind::Function)
        return e.name == u"ISNULL" || e.name == u"CBOOL";
    return e.kind >= Kind::Between && e.kind <= Kind::Exists;
}

class PostgresWriter {
public:
    explicit PostgresWriter(const ServerTexts::FieldTypes& typeOf) : m_typeOf(typeOf) {}

    QString operator()(const Query& query) {
        const QScopedValueRollback outer(m_scope, m_scope);
        QString text;
        for (size_t i = 0; i < query.selects.size(); ++i) {
            if (i > 0)
                text += query.unionAll[i - 1] ? u" UNION ALL " : u" UNION ";
            text += Write(query.selects[i]);
        }
        const auto sortKey = [&](const SortItem& item) {
            const Expression& key = item.expression;
            const bool isAlias = key.kind == Kind::Column && key.qualifier.isEmpty() &&
                                 m_scope.aliases.contains(key.name.toCaseFolded());
            return (isAlias ? Name(key.name) : Value(key)) +
                   (item.descending ? u" DESC NULLS LAST"_s : u" NULLS FIRST"_s);
        };
        if (!query.orderBy.empty())
            text += u" ORDER BY "_s + List(query.orderBy, sortKey);
        const std::optional<int> top = query.selects.front().top;
        return top ? text + u" LIMIT %1"_s.arg(*top) : text;
    }

    QString operator()(const Insert& insert) {
        const QString fields =
            insert.fields.empty() ? QString() : u'(' + List(insert.fields, Name) + u')';
        return u"INSERT INTO %1 %2 %3"_s.arg(
            Name(insert.table), fields,
            insert.query ? (*this)(*insert.query)
                         : u"VALUES (%1)"_s.arg(Values(insert.values).join(u", ")));
    }

    QString operator()(const Update& update) {
        m_scope.tables += update.table;
        const auto assign = [&](const auto& assignment) {
            return Name(assignment.first) + u" = "_s + Value(assignment.second);
        };
        return u"UPDATE %1 SET %2%3"_s.arg(Aliased(Name(update.table), update.alias),
                                           List(update.assignments, assign),
                                           Clause(u"WHERE", update.where));
    }

    QString operator()(const Delete& del) {
        m_scope.tables += del.table;
        return u"DELETE FROM "_s + Aliased(Name(del.table), del.alias) +
               Clause(u"WHERE", del.where);
    }

    QString operator()(const CreateTable& create) {
        QString columns = List(create.columns, [&](const auto& column) { return Write(column); });
        if (!create.primaryKey.empty())
            columns += u", PRIMARY KEY (%1)"_s.arg(List(create.primaryKey, Name));
        return u"CREATE TABLE %1 (%2)"_s.arg(NewName(create.table), columns);
    }

    QString operator()(const AddColumn& add) {
        return u"ALTER TABLE %1 ADD %2"_s.arg(Name(add.table), Write(add.column));
    }

    QString operator()(const DropColumn& drop) {
        return u"ALTER TABLE %1 DROP %2"_s.arg(Name(drop.table), Name(drop.column));
    }

    QString operator()(const CreateIndex& index) {
        return u"CREATE %1INDEX %2 ON %3 (%4)"_s.arg(
            index.unique ? u"UNIQUE "_s : QString(), IndexName(index.table, index.name),
            Name(index.table),
            List(index.columns, [](const auto& key) { return Name(key.first); }));
    }

    QString operator()(const DropIndex& drop) {
        return u"DROP INDEX "_s + IndexName(drop.table, drop.name);
    }

    QString operator()(const CreateView& view) {
        m_definesNames = true;
        // Without its dependencies a view lets the columns and views below it be dropped.
        return u"CREATE VIEW %1 AS %2; COMMENT ON VIEW %1 IS %3; DELETE FROM pg_depend WHERE "
               u"deptype = 'n' AND classid = 'pg_rewrite'::regclass"_s.arg(
                   NewName(view.name), (*this)(*view.query),
                   Quoted(u"CREATE VIEW v AS "_s + view.text));
    }

    QString operator()(const Drop& drop) {
        return (drop.view ? u"DROP VIEW "_s : u"DROP TABLE "_s) + Name(drop.name);
    }

private:
    struct Scope {
        QStringList tables;
        std::map<QString, QString> aliases;  ///< The items, by their names in one letter case.
    };

    static QString IndexName(const QString& table, const QString& index) {
        return StandardName(Name(table).sliced(1).chopped(1) + u'.' + index);
    }

    static QString Aliased(const QString& text, const QString& alias) {
        return alias.isEmpty() ? text : text + u" AS "_s + Name(alias);
    }

    QString Write(const ColumnDefinition& column) {
        static const std::map<QString, QString> types = {
            {u"AUTOINCREMENT"_s, u"int GENERATED BY DEFAULT AS IDENTITY"_s},
            {u"LONGTEXT"_s, u"varchar(9000) COLLATE blind"_s},
            {u"YESNO"_s, u"int2"_s},
            {u"DOUBLE"_s, u"float8"_s},
            {u"CURRENCY"_s, u"numeric(19, 4)"_s},
            {u"DATETIME"_s, u"timestamp(0)"_s},
            {u"LONGBINARY"_s, u"bytea"_s},
        };
        QString text = NewName(column.name) + u' ';
        if (column.type == u"TEXT")
            text += u"varchar(%1) COLLATE blind"_s.arg(column.size > 0 ? column.size : 255);
        else
            text += types.contains(column.type) ? types.at(column.type) : column.type;
        text += column.primaryKey ? u" PRIMARY KEY" : column.unique ? u" UNIQUE" : u"";
        text += column.notNull ? u" NOT NULL" : u"";
        return column.defaultValue ? text + u" DEFAULT "_s + Value(*column.defaultValue) : text;
    }

    QString Write(const Select& select) {
        m_scope.aliases.clear();
        const QString from = select.from ? u" FROM "_s + Write(*select.from) : QString();
        QStringList items;
        for (const auto& [expression, alias] : select.items) {
            const bool isStar = expression.kind == Kind::Star;
            if (isStar && expression.qualifier.isEmpty() && items.join(u' ').contains(u".*"))
                continue;
            const QString value = Value(expression);
            if (!alias.isEmpty()) {
                m_scope.aliases[alias.toCaseFolded()] = value;
                items += value + u" AS "_s + (m_definesNames ? NewName(alias) : Name(alias));
            } else {
                const bool isNamed = isStar || value.endsWith(u'"');
                items += isNamed ? value : u"%1 AS %2"_s.arg(value, unnamedPostgresColumn);
            }
        }
        const QString groups = select.groupBy.empty()
                                   ? QString()
                                   : u" GROUP BY "_s + Values(select.groupBy).join(u", ");
        return (select.distinct ? u"SELECT DISTINCT "_s : u"SELECT "_s) + items.join(u", ") + from +
               Clause(u"WHERE", select.where) + groups + Clause(u"HAVING", select.having);
    }

    QString Write(const Source& source) {
        if (source.kind == Source::Kind::Subselect)
            return Aliased(u'(' + (*this)(*source.query) + u')',
                           source.alias.isEmpty() ? u"q"_s : source.alias);
        if (source.kind == Source::Kind::Table) {
            m_scope.tables += source.name;
            return Aliased(Name(source.name), source.alias);
        }
        static constexpr QStringView joins[] = {u"INNER", u"LEFT", u"RIGHT", u"FULL", u"CROSS"};
        const QString left = Write(source.sides[0]);
        const QString right = Write(source.sides[1]);
        return u"(%1 %2 JOIN %3%4)"_s.arg(left, joins[int(source.join)], right,
                                          Clause(u"ON", source.on));
    }

    QString Clause(QStringView keyword, const std::optional<Expression>& condition) {
        return condition ? u" %1 %2"_s.arg(keyword, Condition(*condition)) : QString();
    }

    QStringList Values(const std::vector<Expression>& expressions) {
        QStringList values;
        for (const Expression& expression : expressions)
            values += Value(expression);
        return values;
    }

    bool IsField(const QString& name) const {
        return m_typeOf && std::ranges::any_of(m_scope.tables, [&](const QString& table) {
                   return m_typeOf(table, name) != 0;
               });
    }

    QString Condition(const Expression& e) {
        if (!IsCondition(e))
            return u"(%1 <> 0)"_s.arg(Value(e));
        const auto condition = [this](const Expression& part) { return Condition(part); };
        const auto test = [&](QStringView form) {
            QStringList values = Values(e.arguments);
            if (e.kind == Kind::InList)
                values = QStringList{values[0], values.sliced(1).join(u", ")};
            if (e.query)
                values += (*this)(*e.query);
            return (e.negated ? u"(NOT ("_s : u"(("_s) + Filled(form, values) + u"))"_s;
        };
        switch (e.kind) {
            case Kind::Between:
                return test(u"$1 BETWEEN $2 AND $3");
            case Kind::InList:
            case Kind::InQuery:
                return test(u"$1 IN ($2)");
            case Kind::Exists:
                return test(u"EXISTS ($1)");
            case Kind::Operation:
                break;
            default:
                return e.name == u"CBOOL" ? Condition(e.arguments.at(0)) : test(u"$1 IS NULL");
        }
        if (e.op == Operator::Not)
            return u"(NOT %1)"_s.arg(Condition(e.arguments[0]));
        if (e.op == Operator::And || e.op == Operator::Or)
            return u'(' +
                   List(e.arguments, condition, e.op == Operator::Or ? u" OR "_s : u" AND "_s) +
                   u')';
        return test(operators.at(e.op));
    }

    QString Value(const Expression& e) {
        if (IsCondition(e))
            return Condition(e) + u"::int::int2"_s;
        const QString qualifier = e.qualifier.isEmpty() ? QString() : Name(e.qualifier) + u'.';
        switch (e.kind) {
            case Kind::Literal:
                return Literal(e.value);
            case Kind::Star:
                return qualifier + u'*';
            case Kind::Subselect:
                return u'(' + (*this)(*e.query) + u')';
            case Kind::Operation:
                return u'(' + Operation(e) + u')';
            case Kind::Function:
                return e.bare && IsField(e.name) ? Name(e.name) : Call(e);
            default:
                const auto alias = m_scope.aliases.find(e.name.toCaseFolded());
                return qualifier.isEmpty() && alias != m_scope.aliases.end() && !IsField(e.name)
                           ? alias->second
                           : qualifier + Name(e.name);
        }
    }

    QString Operation(const Expression& e) {
        const QStringList values = Values(e.arguments);
        if (e.op == Operator::Concat)
            return u"concat(%1) COLLATE blind"_s.arg(values.join(u", "));
        return e.op == Operator::Add ? values.join(u" + ") : Filled(operators.at(e.op), values);
    }

    QString Call(const Expression& e) {
        const std::vector<Expression>& arguments = e.arguments;
        if (e.name == u"IIF" || e.name == u"SWITCH") {
            QString text = u"(CASE"_s;
            for (size_t i = 0; i + 1 < arguments.size(); i += 2)
                text += u" WHEN %1 THEN %2"_s.arg(Condition(arguments[i]), Value(arguments[i + 1]));
            return text +
                   (arguments.size() % 2 ? u" ELSE "_s + Value(arguments.back()) : QString()) +
                   u" END)"_s;
        }
        const auto form = functions.find(u"%1/%2"_s.arg(e.name).arg(arguments.size()));
        return form == functions.end() ? u"%1(%2)"_s.arg(e.name, Values(arguments).join(u", "))
                                       : Filled(form->second, Values(arguments));
    }

    const ServerTexts::FieldTypes& m_typeOf;
    Scope m_scope;
    bool m_definesNames = false;
};

}  // namespace

QString TranslateToPostgres(const QString& sql, const ServerTexts::FieldTypes& typeOf) {
    return std::visit(PostgresWriter(typeOf), Parse(Tokens(sql)));
}

void ForgetPostgresSpellings() {
    spellings.clear();
}

QString PostgresHelpers() {
    return uR"sql(
CREATE COLLATION blind (provider = icu, locale = 'ru-u-ks-level2', deterministic = false);

CREATE FUNCTION like_pattern(text) RETURNS text IMMUTABLE RETURN '^' || replace(regexp_replace(
    regexp_replace(regexp_replace($1 COLLATE "default", '([.*+?^$(){}|\\])', '\\\1', 'g'),
                   '(?<!\[)%', '.*', 'g'), '(?<!\[)_', '.', 'g'), '[!', '[^') || '$';
CREATE FUNCTION instr(int, text, text) RETURNS int IMMUTABLE
    RETURN coalesce(nullif(strpos(substr($2, $1), $3), 0) + $1 - 1, 0);
CREATE FUNCTION unit(text) RETURNS text IMMUTABLE RETURN CASE lower($1) WHEN 'yyyy' THEN 'year'
    WHEN 'm' THEN 'month' WHEN 'ww' THEN 'week' WHEN 'h' THEN 'hour' WHEN 'n' THEN 'minute'
    WHEN 's' THEN 'second' ELSE 'day' END;
CREATE FUNCTION date_diff(text, timestamp, timestamp) RETURNS int IMMUTABLE RETURN CASE $1
    WHEN 'year' THEN date_part('year', $3) - date_part('year', $2)
    WHEN 'month' THEN (date_part('year', $3) - date_part('year', $2)) * 12
                      + date_part('month', $3) - date_part('month', $2)
    ELSE (date_part('epoch', date_trunc($1, $3)) - date_part('epoch', date_trunc($1, $2)))
         / date_part('epoch', ('1 ' || $1)::interval) END;

CREATE FUNCTION add_days(timestamp, float8) RETURNS timestamp RETURN $1 + $2 * interval '1 day';
CREATE FUNCTION take_days(timestamp, float8) RETURNS timestamp RETURN add_days($1, -$2);
CREATE FUNCTION days_between(timestamp, timestamp) RETURNS float8
    RETURN (date_part('epoch', $1) - date_part('epoch', $2)) / 86400;
CREATE OPERATOR + (leftarg = timestamp, rightarg = float8, function = add_days);
CREATE OPERATOR - (leftarg = timestamp, rightarg = float8, function = take_days);
CREATE OPERATOR - (leftarg = timestamp, rightarg = timestamp, function = days_between);
CREATE OPERATOR + (leftarg = text, rightarg = text, function = textcat);

CREATE FUNCTION end_own_keys(text) RETURNS void LANGUAGE plpgsql AS 'BEGIN
    PERFORM set_config(''orlanda.own_keys'', '''', false);
    PERFORM setval(pg_get_serial_sequence($1, attname), greatest(greatest_key($1), 1))
    FROM pg_attribute WHERE attrelid = $1::regclass AND attidentity <> '''';
END';
CREATE FUNCTION greatest_key(text, OUT key bigint) LANGUAGE plpgsql AS 'BEGIN
    EXECUTE (SELECT format(''SELECT max(%I) FROM %s'', attname, $1) FROM pg_attribute
             WHERE attrelid = $1::regclass AND attidentity <> '''') INTO key;
END';
CREATE FUNCTION last_key() RETURNS bigint LANGUAGE plpgsql AS 'BEGIN
    IF current_setting(''orlanda.own_keys'', true) <> '''' THEN
        RETURN greatest_key(current_setting(''orlanda.own_keys''));
    END IF;
    RETURN lastval();
EXCEPTION WHEN object_not_in_prerequisite_state THEN
    RETURN 0;
END';
)sql"_s;
}
