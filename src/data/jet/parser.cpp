/*
 * Turns the tokens of a statement or a single formula into a syntax tree. ReadStatement chooses a
 * reader by the first word, and that reader takes tokens from the one QueryParser they all share,
 * so the order of its calls is the grammar. Errors leave as exceptions, never as partial results.
 */
#include "data/jet/parser.h"

#include "data/dberror.h"
#include "data/jet/definitionparser.h"
#include "data/jet/queryparser.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace Jet {
namespace {

/// Reads the table of an UPDATE or DELETE. Throws when there are several.
template <typename Change>
void ReadTarget(QueryParser& in, Change& change, const QString& verb) {
    change.table = in.ReadTableName();
    change.alias = in.ReadAlias();
    // The alias has to be read first, or the comma in "UPDATE a AS x, b" would not be next.
    // ReadAlias leaves the words of a join alone, so they are still there to be refused.
    if (in.AtSymbol(u",") || in.AtJoin())
        in.Refuse(verb + u" для нескольких таблиц"_s);
}

/// Reads the name of a field to be written, which may follow the name of its table.
QString ReadField(QueryParser& in, const QString& table, const QString& alias = {}) {
    const QString name = in.ExpectName(u"имя поля"_s);
    if (!in.TakeSymbol(u"."))
        return name;
    const QString field = in.ExpectName(u"имя поля"_s);
    // An alias replaces the table's name: after "UPDATE Orders AS o", "o.Total" is accepted and
    // "Orders.Total" throws.
    if (name.compare(alias.isEmpty() ? table : alias, Qt::CaseInsensitive) != 0)
        throw DbError::NoField(name + u'.' + field);
    return field;
}

Statement ReadUpdate(QueryParser& in) {
    Update update;
    ReadTarget(in, update, u"UPDATE"_s);
    in.ExpectWord(u"SET");
    do {
        const QString field = ReadField(in, update.table, update.alias);
        in.ExpectSymbol(u"=");
        // Only the first "=" assigns. In "SET a = b = c", the expression is the comparison "b =
        // c", and a receives its result.
        update.assignments.emplace_back(field, in.ReadExpression());
    } while (in.TakeSymbol(u","));
    if (in.TakeWord(u"WHERE"))
        update.where = in.ReadExpression();
    return update;
}

Statement ReadDelete(QueryParser& in) {
    if (in.AtSymbol(u".", 1) && in.AtSymbol(u"*", 2))
        in.Refuse(u"DELETE t.*"_s);
    in.TakeSymbol(u"*");
    in.ExpectWord(u"FROM");
    Delete erase;
    ReadTarget(in, erase, u"DELETE"_s);
    if (in.TakeWord(u"WHERE"))
        erase.where = in.ReadExpression();
    return erase;
}

Statement ReadInsert(QueryParser& in) {
    Insert insert;
    in.ExpectWord(u"INTO");
    insert.table = in.ReadTableName();
    // A bracket opens a list of fields unless SELECT or another bracket follows, because then it
    // belongs to a query.
    if (in.AtSymbol(u"(") && !in.AtWord(u"SELECT", 1) && !in.AtSymbol(u"(", 1)) {
        in.Skip();
        do
            insert.fields.push_back(ReadField(in, insert.table));
        while (in.TakeSymbol(u","));
        in.ExpectSymbol(u")");
    }
    if (!in.TakeWord(u"VALUES")) {
        if (!in.AtWord(u"SELECT") && !in.AtSymbol(u"("))
            in.Fail(u"VALUES или SELECT"_s);
        insert.query = std::make_shared<Query>(in.ReadQuery());
        return insert;
    }
    in.ExpectSymbol(u"(");
    do
        insert.values.push_back(in.ReadExpression());
    while (in.TakeSymbol(u","));
    in.ExpectSymbol(u")");
    // Without a list of fields there is nothing to compare here. "(a, b) VALUES (1)" has 2 fields
    // and 1 value and throws.
    if (!insert.fields.empty() && insert.fields.size() != insert.values.size())
        throw DbError::Syntax(u"полей в INSERT %1, а значений %2."_s.arg(insert.fields.size())
                                  .arg(insert.values.size()));
    return insert;
}

struct VerbRow {
    QStringView word;
    Statement (*read)(QueryParser& in);
};

constexpr VerbRow verbs[] = {
    {u"INSERT", ReadInsert}, {u"UPDATE", ReadUpdate}, {u"DELETE", ReadDelete},
    {u"CREATE", ReadCreate}, {u"ALTER", ReadAlter},   {u"DROP", ReadDrop},
};

Statement ReadStatement(QueryParser& in) {
    if (in.AtWord(u"SELECT") || in.AtSymbol(u"("))
        return in.ReadQuery();
    // TakeWord consumes the verb, so the readers start behind it. SELECT is only looked at above,
    // because ReadQuery expects to take it itself.
    for (const VerbRow& verb : verbs)
        if (in.TakeWord(verb.word))
            return verb.read(in);
    for (const QString& word : {u"TRANSFORM"_s, u"PARAMETERS"_s})
        if (in.AtWord(word))
            in.Refuse(word);
    in.Fail(u"SELECT, INSERT, UPDATE, DELETE, CREATE, ALTER или DROP"_s);
}

}  // namespace

Statement Parse(const Tokens& tokens) {
    QueryParser in(tokens);
    Statement statement = ReadStatement(in);
    // The readers stop at the first token they can't use, so without this check, text left over
    // after a complete statement would be ignored.
    in.ExpectEnd();
    return statement;
}

Expression ParseExpression(const Tokens& tokens) {
    QueryParser in(tokens);
    Expression expression = in.ReadExpression();
    in.ExpectEnd();
    return expression;
}

}  // namespace Jet
