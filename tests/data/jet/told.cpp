/*
 * Writes parsed statements as compact text, with operators in front of their operands, for tests
 * to compare. Told on a statement picks the matching overload of Teller, which calls the functions
 * for queries, sources, columns and expressions. Expressions and queries contain each other, so
 * these functions are recursive and go as deep as the tree they are given. Nothing is stored
 * between calls.
 */
#include "data/jet/told.h"

#include <QDateTime>

using namespace Qt::StringLiterals;
using namespace Jet;

// Needed ahead of its body because an expression can hold a query, and a query is made of
// expressions.
static QString Told(const Query& query);

// A blank goes before each item, so the result can be put straight behind an operator or a name,
// and an empty list adds nothing.
static QString ToldList(const std::vector<Expression>& expressions) {
    QString text;
    for (const Expression& each : expressions)
        text += u' ' + Told(each);
    return text;
}

static QString ToldValue(const QVariant& value) {
    switch (value.typeId()) {
        case QMetaType::QString:
            return u'\'' + value.toString() + u'\'';
        case QMetaType::QDateTime:
            return value.toDateTime().toString(u"#yyyy-MM-dd HH:mm:ss#"_s);
        case QMetaType::Nullptr:
            return u"null"_s;
        case QMetaType::Double:
            // The "d" tells a double from an integer: without it 2.0 and 2 would both read as 2.
            return u"%1d"_s.arg(value.toDouble());
        // Integers and booleans end up here, so True is told as "true".
        default:
            return value.toString();
    }
}

QString Told(const Expression& expression) {
    // Indexed by the number of the operator, so the words must keep the order of the enumeration.
    // A word missing in the middle would misname all the operators behind it.
    static const QStringList operators =
        u"imp eqv xor or and not = <> < > <= >= like & + - mod \\ * / neg ^"_s.split(u' ');
    const QString arguments = ToldList(expression.arguments);
    const QString no = expression.negated ? u"not-"_s : QString();
    // Starts with a blank, like the arguments, so it can follow a word directly. It is empty for
    // an expression without a query.
    const QString query = expression.query ? u' ' + Told(*expression.query) : QString();
    switch (expression.kind) {
        case Expression::Kind::Literal:
            return ToldValue(expression.value);
        case Expression::Kind::Column:
        // The "!" sets a qualified name apart from a bracketed name with a dot in it: T.F is told
        // as T!F, but [T.F] as T.F.
        case Expression::Kind::Star: {
            const QString name =
                expression.kind == Expression::Kind::Star ? u"*"_s : expression.name;
            return expression.qualifier.isEmpty() ? name : expression.qualifier + u'!' + name;
        }
        case Expression::Kind::Operation:
            return u'(' + operators[int(expression.op)] + arguments + u')';
        case Expression::Kind::Between:
            return u'(' + no + u"between"_s + arguments + u')';
        // Both forms keep the tested value as the first argument. A list has its items behind it
        // and no query, so one line serves both.
        case Expression::Kind::InList:
        case Expression::Kind::InQuery:
            return u'(' + no + u"in"_s + arguments + query + u')';
        case Expression::Kind::IsNull:
            return u'(' + no + u"null"_s + arguments + u')';
        case Expression::Kind::Exists:
            return u"(exists"_s + query + u')';
        case Expression::Kind::Subselect:
            // Takes off the leading blank. A subselect must have its query, for sliced(1) is out
            // of range on an empty string.
            return query.sliced(1);
        case Expression::Kind::Function:
            // mid(1) drops the blank before the first argument and gives nothing for an empty
            // list, so Now() becomes NOW(). A bare function was written without parentheses and is
            // told that way, as DATE.
            return expression.name + (expression.bare ? QString() : u'(' + arguments.mid(1) + u')');
        case Expression::Kind::Identity:
            return u"identity"_s;
    }
    return {};
}

static QString Named(const QString& text, const QString& alias) {
    return alias.isEmpty() ? text : text + u':' + alias;
}

static QString Told(const Source& source) {
    // Indexed by the number of the join, in the order of its enumeration; the comma stands for
    // tables that are merely listed.
    static const QStringList joins = u"inner left right full ,"_s.split(u' ');
    if (source.kind == Source::Kind::Table)
        return Named(source.name, source.alias);
    if (source.kind == Source::Kind::Subselect)
        return Named(Told(*source.query), source.alias);
    // A join needs both of its sides, but the condition may be absent, as it is for a comma: "t x,
    // u AS y" becomes (, t:x u:y).
    return u'(' + joins[int(source.join)] + u' ' + Told(source.sides[0]) + u' ' +
           Told(source.sides[1]) + (source.on ? u' ' + Told(*source.on) : QString()) + u')';
}

static QString Told(const Select& select) {
    // "distinct" takes the place of "select" and is not added to it.
    QString text = select.distinct ? u"distinct"_s : u"select"_s;
    // Asks whether a TOP was given, not how large it is, so TOP 0 would show as well.
    if (select.top)
        text += u" top %1"_s.arg(*select.top);
    for (const SelectItem& item : select.items)
        text += u' ' + Named(Told(item.expression), item.alias);
    if (select.from)
        text += u" from "_s + Told(*select.from);
    if (select.where)
        text += u" where "_s + Told(*select.where);
    if (!select.groupBy.empty())
        text += u" group"_s + ToldList(select.groupBy);
    if (select.having)
        text += u" having "_s + Told(*select.having);
    return text;
}

static QString Told(const Query& query) {
    // Relies on a query having at least one select.
    QString text = Told(query.selects[0]);
    // unionAll has one entry for each gap between selects: entry i - 1 tells how select i is
    // joined to the one before it. Three selects therefore need two entries.
    for (size_t i = 1; i < query.selects.size(); ++i)
        text += (query.unionAll[i - 1] ? u" union-all "_s : u" union "_s) + Told(query.selects[i]);
    if (!query.orderBy.empty())
        text += u" order"_s;
    for (const SortItem& item : query.orderBy)
        text += u' ' + Told(item.expression) + (item.descending ? u"-"_s : QString());
    return u'{' + text + u'}';
}

static QString Told(const ColumnDefinition& column) {
    QString text = column.name + u' ' + column.type;
    // A size of 0 stands for a type written without one.
    if (column.size != 0)
        text += u"(%1)"_s.arg(column.size);
    // The marks come in this fixed order whatever the order in the statement, so "DEFAULT -1.5
    // UNIQUE" is told as "unique default (neg 1.5d)".
    text += (column.notNull ? u" required"_s : QString()) +
            (column.primaryKey ? u" key"_s : QString()) +
            (column.unique ? u" unique"_s : QString());
    return column.defaultValue ? text + u" default "_s + Told(*column.defaultValue) : text;
}

namespace {

// std::visit needs an overload for each alternative of Statement, so a new kind of statement does
// not compile until it can be told here.
struct Teller {
    QString Where(const std::optional<Expression>& where) const {
        return where ? u" where "_s + Told(*where) : QString();
    }
    QString operator()(const Query& query) const { return Told(query); }
    QString operator()(const Insert& insert) const {
        QStringList fields(insert.fields.begin(), insert.fields.end());
        // The parentheses stay even without fields, so a missing list is visible. Values and query
        // are both appended, and whichever is absent adds nothing.
        return u"insert %1(%2)"_s.arg(insert.table, fields.join(u' ')) + ToldList(insert.values) +
               (insert.query ? u' ' + Told(*insert.query) : QString());
    }
    QString operator()(const Update& update) const {
        QString text = u"update "_s + Named(update.table, update.alias);
        // ":=" keeps the assignment apart from a comparison inside the value: "a = b = 1" becomes
        // a:=(= b 1).
        for (const auto& [field, value] : update.assignments)
            text += u' ' + field + u":="_s + Told(value);
        return text + Where(update.where);
    }
    QString operator()(const Delete& erase) const {
        return u"delete "_s + Named(erase.table, erase.alias) + Where(erase.where);
    }
    QString operator()(const CreateTable& create) const {
        QStringList columns;
        for (const ColumnDefinition& column : create.columns)
            columns += Told(column);
        const QStringList key(create.primaryKey.begin(), create.primaryKey.end());
        // A key listed here belongs to the table as a whole; one declared on a column appears as
        // "key" within that column.
        return u"table %1(%2)"_s.arg(create.table, columns.join(u", "_s)) +
               (key.isEmpty() ? QString() : u" key "_s + key.join(u' '));
    }
    QString operator()(const AddColumn& add) const {
        return u"add %1 %2"_s.arg(add.table, Told(add.column));
    }
    QString operator()(const DropColumn& drop) const {
        return u"drop-column %1 %2"_s.arg(drop.table, drop.column);
    }
    QString operator()(const CreateIndex& create) const {
        QString text = (create.unique ? u"unique "_s : QString()) +
                       u"index %1 %2"_s.arg(create.name, create.table);
        for (const auto& [column, descending] : create.columns)
            text += u' ' + column + (descending ? u"-"_s : QString());
        return text;
    }
    QString operator()(const DropIndex& drop) const {
        return u"drop-index %1 %2"_s.arg(drop.name, drop.table);
    }
    QString operator()(const CreateView& create) const {
        // The bars show exactly where the kept text begins and ends, so a stray blank would be
        // noticed. Passing both values to one arg call matters: a "%2" inside the name is then not
        // replaced in its turn.
        return u"view %1 |%2|"_s.arg(create.name, create.text);
    }
    QString operator()(const Drop& drop) const {
        return (drop.view ? u"drop-view "_s : u"drop-table "_s) + drop.name;
    }
};

}  // namespace

QString Told(const Statement& statement) {
    return std::visit(Teller(), statement);
}
