/*
 * Translates parsed expressions into SQLite SQL, together with the type and other properties of
 * each result. Builder::Write is the centre: it picks a method by the kind of expression, and that
 * method calls Write again for the arguments before it combines their SQL. Names are looked up
 * through a chain of scopes, from the innermost query outwards. A scope also carries state that
 * changes during the work, such as the select items being resolved and the list of loose columns,
 * so methods that alter it must put it back. Literals and clock values become numbered parameters
 * whose numbers must agree with the values bound later.
 */
#include "data/dberror.h"
#include "data/jet/builder.h"
#include "data/jet/functiontable.h"
#include "data/jet/translator.h"
#include "util/values/compare.h"
#include "util/values/date.h"

#include <QDateTime>

#include <algorithm>
#include <utility>

using namespace Qt::StringLiterals;

namespace Jet {

namespace {

using Kind = Expression::Kind;

QByteArray WrittenNumber(double number) {
    // 17 significant digits are enough to read back exactly the same double. The added ".0" keeps
    // the number a fraction for SQLite: 7 is written as 7.0, since 7 / 2 would be a whole-number
    // division and give 3.
    const QByteArray text = QByteArray::number(number, 'g', 17);
    return text.contains('.') || text.contains('e') ? text : text + ".0";
}

[[noreturn]] void WrongArguments(const QString& function) {
    throw DbError::Syntax(u"неверное число аргументов у функции %1"_s.arg(function));
}

[[noreturn]] void UnknownFunction(const QString& function) {
    throw DbError::Syntax(u"функция '%1' неизвестна"_s.arg(function));
}

void RequireArguments(const Expression& call, size_t least, size_t most) {
    // Both bounds are inclusive. Callers check this before they index into the arguments.
    if (call.arguments.size() < least || call.arguments.size() > most)
        WrongArguments(call.name);
}

/// Converts an argument as a letter of the function table requires.
QByteArray Argument(const Typed& value, char kind) {
    switch (kind) {
        case 't':
            return Converted(value, Ado::VarWChar);
        case 'w':
            return Converted(value, Ado::Integer);
        case 'd':
            return Converted(value, Ado::Date);
        case 'v':
            // Gives two SQL arguments for one: the value and the number of its type, for functions
            // that must know the type, which SQLite's own values don't tell.
            return Converted(value, value.type) + ", " + QByteArray::number(value.type);
        default:
            // Used for numbers: a text is converted to a fraction, while other types stay as they
            // are, so money and whole numbers keep their type.
            return Ado::IsText(value.type) ? Converted(value, Ado::Double)
                                           : Converted(value, value.type);
    }
}

/// Returns the result type of Int, Round and similar functions for the type of their argument.
int NumberType(int argument) {
    // Must agree with the default case of Argument, which turns a text into Double. A Boolean
    // becomes a whole number, because rounding it gives -1 or 0 and not a truth value.
    if (argument == Ado::Boolean)
        return Ado::Integer;
    return Ado::IsText(argument) ? int(Ado::Double) : argument;
}

}  // namespace

bool HasSubselect(const Expression& expression) {
    // Looks at the expression itself and then, recursively, at its arguments, so a sub-select is
    // found at any depth.
    return expression.query ||
           std::any_of(expression.arguments.begin(), expression.arguments.end(), HasSubselect);
}

QByteArray Builder::FixedParameter(int fixed) const {
    // The fixed parameters are numbered after the literals: with m_literals at 3, the fixed
    // parameter 1 is written as ?4. The number of literals must therefore be known before anything
    // is written.
    return '?' + QByteArray::number(m_literals + fixed);
}

Typed Builder::Write(const Expression& expression, Scope& scope) {
    switch (expression.kind) {
        case Kind::Literal:
            return WriteLiteral(expression);
        case Kind::Operation:
            return WriteOperation(expression, scope);
        case Kind::Function:
            return WriteFunction(expression, scope);
        case Kind::InQuery:
        case Kind::Exists:
        case Kind::Subselect:
            return WriteQuery(expression, scope);
        case Kind::Identity:
            return Typed::Calculated(FixedParameter(Parameters::Identity), Ado::Integer);
        case Kind::Star:
            throw DbError::Syntax(u"знак * стоит не на месте"_s);
        case Kind::Column:
            // A column is the only kind that leaves the switch, for the lookup below.
            break;
        case Kind::IsNull: {
            const Typed value = Write(expression.arguments[0], scope);
            return Typed::Condition('(' + Converted(value, value.type) +
                                    (expression.negated ? " IS NOT NULL)" : " IS NULL)"));
        }
        case Kind::InList: {
            std::vector<Typed> list = WriteAll(expression.arguments, scope);
            // The first argument is the value that is tested, and the others form the list.
            const Typed value = list.front();
            list.erase(list.begin());
            return In(value, list, expression.negated);
        }
        case Kind::Between: {
            const std::vector<Typed> parts = WriteAll(expression.arguments, scope);
            // BETWEEN becomes two comparisons, so each follows the same type rules as a written >=
            // or <=. The SQL of the tested value appears twice. NOT BETWEEN negates the whole,
            // which keeps the handling of Null in one place.
            const Typed between =
                Logical(Operator::And, {Compare(parts[0], Operator::GreaterOrEqual, parts[1]),
                                        Compare(parts[0], Operator::LessOrEqual, parts[2])});
            return expression.negated ? Logical(Operator::Not, {between}) : between;
        }
    }

    if (std::optional<Typed> column = FindColumn(expression.qualifier, expression.name, scope))
        return *column;
    throw DbError::NoField(expression.qualifier.isEmpty()
                               ? expression.name
                               : expression.qualifier + u'.' + expression.name);
}

std::vector<Typed> Builder::WriteAll(const std::vector<Expression>& expressions, Scope& scope) {
    std::vector<Typed> written;
    written.reserve(expressions.size());
    for (const Expression& expression : expressions)
        written.push_back(Write(expression, scope));
    return written;
}

std::optional<Typed> Builder::FindColumn(const QString& qualifier, const QString& name,
                                         Scope& scope) {
    // The innermost query wins, so a sub-select sees a field of the enclosing query only if it has
    // none of that name itself.
    for (Scope* place = &scope; place; place = place->outer) {
        if (std::optional<Typed> found = Resolve(qualifier, name, *place))
            return found;
    }
    return {};
}

std::optional<Typed> Builder::Resolve(const QString& qualifier, const QString& name, Scope& scope) {
    // Looks for the name in one place and returns a copy that carries the names under which it was
    // found. If the scope collects loose columns, a match is noted there too; WriteTotal switches
    // that off for its argument.
    const auto find = [&](const Place& place, QStringView wanted) -> std::optional<Typed> {
        for (const Column& column : place.columns) {
            if (Values::SameText(column.name, wanted)) {
                if (scope.loose)
                    scope.loose->push_back(column);
                Typed found = column.value;
                found.place = place.name;
                found.name = column.name;
                return found;
            }
        }
        return {};
    };

    // The search has a fixed order: fields of the tables, then names of the form "table.field",
    // then aliases of the select list. So in SELECT Price * 2 AS Price the inner Price is the
    // field and not the alias itself.
    std::optional<Typed> first;
    for (const Place& place : *scope.places) {
        if (!qualifier.isEmpty() && !Values::SameText(place.name, qualifier))
            continue;
        const std::optional<Typed> found = find(place, name);
        if (!found)
            continue;
        // The first match is held back until a second one shows that the name is ambiguous. If
        // there is none, it is returned after the loop.
        if (!first) {
            first = found;
            continue;
        }
        // If several tables have the column, the one that comes first in the select list is used.
        for (const Column& output : scope.outputs) {
            // Counts only a plain field that is selected under its own name; a calculation or a
            // renamed field doesn't settle which table is meant.
            if (output.value.direct && Values::SameText(output.value.field, name) &&
                Values::SameText(output.name, name))
                return output.value;
        }
        return first;
    }
    if (first)
        return first;
    if (!qualifier.isEmpty()) {
        // If a name occurs twice in a view or sub-select, the second column is called
        // "table.field".
        for (const Place& place : *scope.places) {
            // The whole name is searched in every place, whatever that place is called: for
            // Orders.ID a sub-select may have a column named "Orders.ID".
            if (const auto found = find(place, QString(qualifier + u'.' + name)))
                return found;
        }
        return {};
    }

    // From here on the name has no qualifier, so it may be an alias. A scope without a select
    // list, such as that of a join condition, has no aliases.
    if (!scope.select)
        return {};
    for (const SelectItem& item : scope.select->items) {
        if (!Values::SameText(item.alias, name))
            continue;
        // Writing the item may lead back here through other aliases. With SELECT b AS a, a AS b
        // and no such fields, a needs b and b needs a again, which would recurse without end. The
        // item is therefore kept in the list while it is being written.
        if (std::find(scope.resolving.begin(), scope.resolving.end(), &item) !=
            scope.resolving.end())
            throw DbError::Syntax(u"поле '%1' вычисляется через само себя"_s.arg(name));
        scope.resolving.push_back(&item);
        const Typed value = Write(item.expression, scope);
        scope.resolving.pop_back();
        return value;
    }
    return {};
}

Typed Builder::WriteLiteral(const Expression& expression) {
    // A literal becomes SQL text or, if it is bound, the number of a parameter. The type is
    // determined either way, since conversions and comparisons depend on it.
    const QVariant& value = expression.value;
    // The literals of a view don't belong to this statement, so they are written out and not bound.
    const bool bound = expression.literal >= 0 && m_views.isEmpty();
    QByteArray sql;
    int type = Ado::Unknown;
    switch (value.typeId()) {
        case QMetaType::Bool:
            type = Ado::Boolean;
            // Jet's True is -1, not 1.
            sql = value.toBool() ? "-1" : "0";
            break;
        case QMetaType::Int:
            type = Ado::Integer;
            sql = QByteArray::number(value.toInt());
            break;
        case QMetaType::Double:
            type = Ado::Double;
            sql = WrittenNumber(value.toDouble());
            break;
        case QMetaType::QDateTime:
            type = Ado::Date;
            // Dates are stored as day numbers, so a date literal is written as a fraction.
            sql = WrittenNumber(Values::ToDayNumber(value.toDateTime()));
            break;
        case QMetaType::QString:
            type = Ado::VarWChar;
            sql = bound ? QByteArray() : QuotedText(value.toString());
            break;
        default:
            sql = "NULL";
    }
    // Parameters count from 1 and literals from 0: with m_firstLiteral at 2, the literal 0 becomes
    // ?3. This replaces the text written above, which is why a bound text isn't quoted.
    if (bound)
        sql = '?' + QByteArray::number(m_firstLiteral + expression.literal + 1);
    Typed literal = Typed::Calculated(sql, type);
    literal.constant = Ado::IsNumber(type) || type == Ado::Boolean;
    // Any literal but Null has a known type and a value, which lets WriteTotal count rows instead
    // of values.
    if (type != Ado::Unknown)
        literal.nullWith = Typed::neverNull;
    literal.literal = bound ? m_firstLiteral + expression.literal : -1;
    return literal;
}

Typed Builder::WriteOperation(const Expression& expression, Scope& scope) {
    // All sides are written before the operator is looked at, so the cases below only combine
    // finished SQL.
    const std::vector<Typed> sides = WriteAll(expression.arguments, scope);
    switch (expression.op) {
        case Operator::Imp:
        case Operator::Eqv:
        case Operator::Xor:
        case Operator::Or:
        case Operator::And:
        case Operator::Not:
            return Logical(expression.op, sides);
        case Operator::Equal:
        case Operator::NotEqual:
        case Operator::Less:
        case Operator::Greater:
        case Operator::LessOrEqual:
        case Operator::GreaterOrEqual:
            return Compare(sides[0], expression.op, sides[1]);
        case Operator::Like:
            return Like(sides[0], sides[1], expression.negated);
        case Operator::Concat:
            return Concat(sides);
        case Operator::Minus:
            return Negative(sides[0]);
        default:
            break;
    }
    // The remaining operators are calculated from left to right: the sides 10, 4 and 3 of a
    // subtraction give (10 - 4) - 3 = 3. Each step takes the type of the result so far into
    // account.
    Typed result = sides[0];
    for (size_t i = 1; i < sides.size(); ++i)
        result = Calculate(result, expression.op, sides[i]);
    return result;
}

Typed Builder::WriteQuery(const Expression& expression, Scope& scope) {
    // While the depth is above 0, Read doesn't add tables to m_tables. The left side of IN is
    // written after the depth is lowered, as it belongs to the enclosing query.
    ++m_subselectDepth;
    const Derived derived =
        BuildDerived(*expression.query, &scope,
                     expression.kind == Kind::Subselect ? Ordered::Inside : Ordered::Never);
    --m_subselectDepth;
    // Returns before the number of columns is checked, because EXISTS (SELECT * ...) may have any
    // number.
    if (expression.kind == Kind::Exists)
        return Typed::Condition("(EXISTS (" + derived.text + "))");
    if (derived.columns.size() != 1)
        throw DbError::Syntax(u"вложенный запрос должен давать одно поле"_s);
    Typed column = derived.columns.front().value;
    if (expression.kind == Kind::InQuery)
        return InQuery(Write(expression.arguments[0], scope), column, derived.text,
                       expression.negated);
    // The result keeps the type of the column but is no longer a plain field. Without this reset,
    // joins and indexes could be chosen as if it could be read directly from a table.
    column.sql = '(' + derived.text + ')';
    column.name.clear();
    column.direct = false;
    column.indexed = false;
    column.source = -1;
    return column;
}

Typed Builder::WriteFunction(const Expression& expression, Scope& scope) {
    const QString& name = expression.name;
    // A bare name is tried as a field first, so a field called Date or Name hides the function of
    // that name.
    if (expression.bare) {
        if (std::optional<Typed> column = FindColumn({}, name, scope))
            return *column;
        if (name == u"YES" || name == u"NO")
            return WriteLiteral({.value = name == u"YES"});
    }
    if (IsTotal(name))
        return WriteTotal(expression, scope);
    // The clock values are parameters and not SQLite functions, so every use of Now() within one
    // run of a statement gives the same moment.
    if (expression.arguments.empty()) {
        static constexpr std::pair<const char16_t*, Parameters::Fixed> clock[] = {
            {u"NOW", Parameters::Now},
            {u"DATE", Parameters::Today},
            {u"TIME", Parameters::TimeOfDay}};
        for (const auto& [word, parameter] : clock) {
            if (name == QStringView(word))
                return Typed::Calculated(FixedParameter(parameter), Ado::Date);
        }
    }
    // Must come before the arguments are written below, since WriteChoice writes them itself.
    if (name == u"IIF" || name == u"SWITCH" || name == u"CHOOSE" || name == u"NZ")
        return WriteChoice(expression, scope);

    const std::vector<Typed> arguments = WriteAll(expression.arguments, scope);
    if (name == u"ISNULL") {
        RequireArguments(expression, 1, 1);
        return Typed::Condition('(' + Converted(arguments[0], arguments[0].type) + " IS NULL)");
    }
    if (name == u"CBOOL") {
        RequireArguments(expression, 1, 1);
        return Typed::Condition(Truth(arguments[0]));
    }
    if (name == u"INSTR") {
        RequireArguments(expression, 2, 4);
        // The first argument is optional, and it may also come second: InStr([Field], 1, ' ').
        QByteArray start;
        std::vector<QByteArray> texts;
        for (size_t i = 0; i < arguments.size(); ++i) {
            // With three or more arguments, the first of the leading two that isn't a text is the
            // start. InStr(1, [F], ' ') and InStr([F], 1, ' ') both give start 1 and the texts [F]
            // and ' '. At most one argument is taken out, so at least two texts remain.
            if (arguments.size() > 2 && i < 2 && start.isEmpty() && !Ado::IsText(arguments[i].type))
                start = Argument(arguments[i], 'w');
            else
                texts.push_back(Argument(arguments[i], 't'));
        }
        return Typed::Calculated("jet_instr(" + (start.isEmpty() ? "1" : start) + ", " + texts[0] +
                                     ", " + texts[1] + ')',
                                 Ado::Integer);
    }

    const Function* function = FindFunction(name);
    if (!function)
        UnknownFunction(name);
    // The letters before the bar stand for required arguments, those after it for optional ones.
    // For "t|ww" least is 1 and at most 3 arguments are allowed, the length 4 without the bar.
    const QByteArrayView kinds(function->arguments);
    const qsizetype bar = kinds.indexOf('|');
    const size_t least = bar < 0 ? kinds.size() : bar;
    RequireArguments(expression, least, bar < 0 ? least : kinds.size() - 1);
    QByteArray list;
    for (size_t i = 0; i < arguments.size(); ++i) {
        list += list.isEmpty() ? "" : ", ";
        // Skips the bar: with "t|ww" the argument 0 uses letter 0, but the argument 1 uses letter
        // 2.
        list += Argument(arguments[i], kinds[i < least ? i : i + 1]);
    }
    Typed result =
        Typed::Calculated(QByteArray(function->sqlite) + '(' + list + ')',
                          function->result ? function->result : NumberType(arguments[0].type));
    // Such a function gives Null only if its text is Null, so the text's own mark still holds for
    // the result and COUNT can use it.
    if (function->alwaysAnswers && Ado::IsText(arguments[0].type))
        result.nullWith = arguments[0].nullWith;
    return result;
}

Typed Builder::WriteTotal(const Expression& expression, Scope& scope) {
    const QString& name = expression.name;
    RequireArguments(expression, 1, 1);
    // Only COUNT accepts a star, and it has to be handled before Write, which refuses one.
    if (expression.arguments[0].kind == Kind::Star) {
        if (name != u"COUNT")
            WrongArguments(name);
        return Typed::Calculated("COUNT(*)", Ado::Integer);
    }
    if (HasTotal(expression.arguments[0]))
        throw DbError::Syntax(u"итоговая функция %1 стоит вокруг другой итоговой"_s.arg(name));
    // Fields inside a total are not loose, so the list is taken away while the argument is written
    // and put back afterwards.
    std::vector<Column>* loose = std::exchange(scope.loose, nullptr);
    const Typed value = Write(expression.arguments[0], scope);
    scope.loose = loose;

    const QByteArray plain = Converted(value, value.type);
    // COUNT needs to know only whether the value is Null. If it never is, the rows are counted; if
    // a simpler SQL text is Null in the same rows, that is counted; otherwise the value itself
    // must be calculated.
    if (name == u"COUNT") {
        // SQLite calculates COUNT(*) from an index, without reading the rows.
        const QByteArray counted = value.nullWith == Typed::neverNull ? QByteArray("*")
                                   : value.nullWith.isEmpty()         ? plain
                                                                      : value.nullWith;
        return Typed::Calculated("COUNT(" + counted + ')', Ado::Integer);
    }
    if (name == u"MIN" || name == u"MAX") {
        // The collation decides which text is the smallest or largest, so it has to be inside the
        // brackets.
        Typed result = Typed::Calculated(name.toLatin1() + '(' + Collated(value) + ')', value.type,
                                         value.size);
        return result;
    }
    if (name == u"FIRST" || name == u"LAST")
        return Typed::Calculated("jet_" + name.toLatin1().toLower() + '(' + plain + ')', value.type,
                                 value.size);
    // Anything but SUM and AVG ends here, so the code below can build the name of the function
    // from the name of the total.
    if (name != u"SUM" && name != u"AVG")
        UnknownFunction(name);
    // SQLite adds whole numbers exactly. Money and fractions need functions of this program.
    if (Ado::IsWhole(value.type) || value.type == Ado::Boolean)
        return Typed::Calculated(name.toLatin1() + '(' + plain + ')', Ado::Double);
    // Money has functions of its own, for example jet_sum_money, and stays money. Other values are
    // added as fractions, with a text converted first.
    const bool money = value.type == Ado::Currency;
    return Typed::Calculated(
        "jet_" + name.toLatin1().toLower() + (money ? "_money(" : "(") + Argument(value, 'n') + ')',
        money ? int(Ado::Currency) : int(Ado::Double));
}

Typed Builder::WriteChoice(const Expression& expression, Scope& scope) {
    const QString& name = expression.name;
    const std::vector<Typed> arguments = WriteAll(expression.arguments, scope);
    std::vector<Typed> answers;
    std::vector<QByteArray> conditions;
    QByteArray subject;
    bool otherwise = false;
    if (name == u"IIF") {
        RequireArguments(expression, 2, 3);
        conditions.push_back(Truth(arguments[0]));
        answers.assign(arguments.begin() + 1, arguments.end());
        // With two answers, the second is the ELSE part. IIf(a, b) has one and gives Null if the
        // condition is false, as a CASE without ELSE does.
        otherwise = answers.size() == 2;
    } else if (name == u"SWITCH") {
        // Switch takes pairs of condition and answer, so an odd number can't be divided up.
        if (arguments.empty() || arguments.size() % 2)
            WrongArguments(name);
        for (size_t i = 0; i < arguments.size(); i += 2) {
            conditions.push_back(Truth(arguments[i]));
            answers.push_back(arguments[i + 1]);
        }
    } else if (name == u"CHOOSE") {
        if (arguments.size() < 2)
            WrongArguments(name);
        // The subject turns the CASE into a comparison with 1, 2 and so on: Choose(2, a, b)
        // becomes CASE 2 WHEN 1 THEN a WHEN 2 THEN b END. An index outside the list gives Null.
        // The leading space separates it from the word CASE.
        subject = ' ' + Argument(arguments[0], 'w');
        for (size_t i = 1; i < arguments.size(); ++i) {
            conditions.push_back(QByteArray::number(qint64(i)));
            answers.push_back(arguments[i]);
        }
    } else {
        RequireArguments(expression, 1, 2);
        answers = arguments;
        // Without a second argument, Nz replaces Null by an empty text or by 0, depending on the
        // type of the first.
        if (answers.size() == 1)
            answers.push_back(
                Typed::Calculated(Ado::IsText(answers[0].type) ? "''" : "0", answers[0].type));
    }

    // Every answer is converted to one type, because the result has a single type whichever branch
    // is taken.
    const int type = CommonType(answers);
    if (name == u"NZ")
        return Typed::Calculated(
            "IFNULL(" + Converted(answers[0], type) + ", " + Converted(answers[1], type) + ')',
            type);
    QByteArray sql = "(CASE" + subject;
    for (size_t i = 0; i < conditions.size(); ++i)
        sql += " WHEN " + conditions[i] + " THEN " + Converted(answers[i], type);
    if (otherwise)
        sql += " ELSE " + Converted(answers.back(), type);
    return Typed::Calculated(sql + " END)", type);
}

void Builder::Read(const QString& table) {
    // m_tables gets the tables read outside sub-selects, m_reads gets all of them. Both keep the
    // order of first use and hold each name once.
    if (m_subselectDepth == 0 && !m_tables.contains(table))
        m_tables.append(table);
    if (!m_reads.contains(table))
        m_reads.append(table);
}

}  // namespace Jet
