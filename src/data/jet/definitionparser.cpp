/*
 * Turns the CREATE, ALTER and DROP statements of Jet SQL into the structures that describe them.
 * The three public functions pick the kind of object by the next word, and the helpers then read
 * the rest in the order of the grammar. All state is the position in the shared QueryParser: Take
 * calls consume a word if it matches, At calls just look, and Expect calls demand it. So the order
 * of the tests decides how a statement is understood, and Fail and Refuse end the reading with an
 * error.
 */
#include "data/jet/definitionparser.h"

#include "data/dberror.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace Jet {
namespace {

struct TypeRow {
    QStringView word;
    int numbers = 0;  ///< how many numbers may follow in brackets
};

// A type word that has no row here is an error in ReadType. A row without a number makes ReadType
// leave a following bracket unread, so MEMO(5) fails later, in the caller.
constexpr TypeRow types[] = {
    {u"TEXT", 1},  {u"CHAR", 1},    {u"VARCHAR", 1}, {u"LONGTEXT"},      {u"MEMO"},
    {u"INTEGER"},  {u"INT"},        {u"LONG"},       {u"SHORT"},         {u"SMALLINT"},
    {u"BYTE"},     {u"DOUBLE"},     {u"FLOAT"},      {u"REAL"},          {u"SINGLE"},
    {u"CURRENCY"}, {u"MONEY"},      {u"DECIMAL", 2}, {u"NUMERIC", 2},    {u"YESNO"},
    {u"BIT"},      {u"LOGICAL"},    {u"BOOLEAN"},    {u"DATETIME"},      {u"DATE"},
    {u"TIME"},     {u"LONGBINARY"}, {u"IMAGE"},      {u"AUTOINCREMENT"}, {u"COUNTER"},
};

int ReadSize(QueryParser& in) {
    // The kind is checked first, so a name or a missing size, as in TEXT(n) or TEXT(), ends in an
    // error and is not converted to 0.
    if (in.Ahead().kind != Token::Kind::Whole)
        in.Fail(u"размер"_s);
    return in.TakeValue().toInt();
}

void ReadType(QueryParser& in, ColumnDefinition& column) {
    const auto* type =
        std::ranges::find_if(types, [&](const TypeRow& row) { return in.AtWord(row.word); });
    if (type == std::end(types))
        in.Fail(u"тип поля «%1»"_s.arg(column.name));
    in.Skip();
    // Stores the spelling of the table above, not that of the statement, so later code can compare
    // the type without regard to case.
    column.type = type->word.toString();
    if (type->numbers == 0 || !in.TakeSymbol(u"("))
        return;
    column.size = ReadSize(in);
    // The second number is checked and dropped: DECIMAL(10, 2) gives size 10, and the 2 is not
    // kept.
    if (type->numbers == 2 && in.TakeSymbol(u","))
        ReadSize(in);
    in.ExpectSymbol(u")");
}

Expression ReadDefault(QueryParser& in) {
    Expression value = in.ReadValue();
    // Looks through any number of minus signs to the value behind them, since -5 is parsed as the
    // operation Minus on the literal 5. The full expression, with its signs, is what gets
    // returned.
    const Expression* inner = &value;
    while (inner->kind == Expression::Kind::Operation && inner->op == Operator::Minus)
        inner = &inner->arguments[0];
    // A function without arguments, such as Now(), passes as well as a literal; 1 + 2 or a field
    // name does not.
    const bool constant = inner->kind == Expression::Kind::Literal ||
                          (inner->kind == Expression::Kind::Function && inner->arguments.empty());
    if (!constant)
        in.Refuse(u"DEFAULT с вычислением или именем поля"_s);
    return value;
}

ColumnDefinition ReadColumnDefinition(QueryParser& in) {
    ColumnDefinition column;
    column.name = in.ExpectName(u"имя поля"_s);
    ReadType(in, column);
    // The options may come in any order and may repeat. The loop ends at the first word that
    // starts none of them, normally the comma or bracket that the caller expects.
    while (true) {
        if (in.TakeWord(u"WITH")) {
            // Texts are never compressed here, so the option is ignored.
            if (!in.TakeWord(u"COMP"))
                in.ExpectWord(u"COMPRESSION");
        } else if (in.TakeWords(u"NOT", u"NULL")) {
            column.notNull = true;
        } else if (in.TakeWord(u"DEFAULT")) {
            column.defaultValue = ReadDefault(in);
        } else if (in.TakeWords(u"PRIMARY", u"KEY")) {
            column.primaryKey = true;
        } else if (in.TakeWord(u"UNIQUE")) {
            column.unique = true;
        } else if (in.TakeWord(u"CONSTRAINT")) {
            // The name of the constraint is read and dropped. The words after it are only looked
            // at here, because the next turn of the loop takes them and sets the flag.
            in.ExpectName(u"имя ограничения"_s);
            if (!in.AtWords(u"PRIMARY", u"KEY") && !in.AtWord(u"UNIQUE"))
                in.Fail(u"PRIMARY KEY или UNIQUE"_s);
        } else if (!in.TakeWord(u"NULL")) {
            // Reached when the next word is not NULL either, so the definition is over. A plain
            // NULL is consumed and changes nothing, since fields allow Null unless NOT NULL is
            // given.
            return column;
        }
    }
}

std::vector<QString> ReadNames(QueryParser& in) {
    std::vector<QString> names;
    in.ExpectSymbol(u"(");
    do
        names.push_back(in.ExpectName(u"имя поля"_s));
    while (in.TakeSymbol(u","));
    in.ExpectSymbol(u")");
    return names;
}

void ReadColumnOrConstraint(QueryParser& in, CreateTable& create) {
    // An entry that starts with CONSTRAINT or PRIMARY KEY concerns the whole table; anything else
    // is a field. After a constraint name only PRIMARY KEY is accepted here, while a field's own
    // options also allow UNIQUE.
    const bool named = in.TakeWord(u"CONSTRAINT");
    if (named)
        in.ExpectName(u"имя ограничения"_s);
    if (in.TakeWords(u"PRIMARY", u"KEY"))
        create.primaryKey = ReadNames(in);
    else if (named)
        in.Fail(u"PRIMARY KEY"_s);
    else
        create.columns.push_back(ReadColumnDefinition(in));
}

CreateTable ReadCreateTable(QueryParser& in) {
    CreateTable create;
    create.table = in.ReadTableName();
    in.ExpectSymbol(u"(");
    do
        ReadColumnOrConstraint(in, create);
    while (in.TakeSymbol(u","));
    in.ExpectSymbol(u")");
    return create;
}

CreateIndex ReadCreateIndex(QueryParser& in, bool unique) {
    CreateIndex create;
    create.unique = unique;
    create.name = in.ExpectName(u"имя индекса"_s);
    in.ExpectWord(u"ON");
    create.table = in.ReadTableName();
    in.ExpectSymbol(u"(");
    do {
        const QString column = in.ExpectName(u"имя поля"_s);
        const bool descending = in.TakeWord(u"DESC");
        // ASC is the default, so it is consumed without being stored. It is tried only when DESC
        // was not found, as a field has one direction.
        if (!descending)
            in.TakeWord(u"ASC");
        create.columns.emplace_back(column, descending);
    } while (in.TakeSymbol(u","));
    in.ExpectSymbol(u")");
    // Every index works as with IGNORE NULL. The options PRIMARY and DISALLOW NULL are not
    // supported.
    if (in.TakeWord(u"WITH") && !in.TakeWords(u"IGNORE", u"NULL"))
        in.Fail(u"IGNORE NULL"_s);
    return create;
}

CreateView ReadCreateView(QueryParser& in) {
    CreateView create;
    create.name = in.ReadTableName();
    in.ExpectWord(u"AS");
    // The first token of the query must be remembered before ReadQuery moves on, because the text
    // of the view is cut out from there. The view keeps both the parsed query and its text.
    const Token first = in.Ahead();
    create.query = std::make_shared<Query>(in.ReadQuery());
    create.text = in.TextSince(first);
    return create;
}

/// Throws an error that names the unsupported object, as for CREATE PROCEDURE or ALTER VIEW.
[[noreturn]] void RefuseObject(QueryParser& in, const QString& verb, const QString& expected) {
    if (in.Ahead().kind == Token::Kind::Word)
        in.Refuse(verb + u' ' + in.TakeValue().toUpper());
    in.Fail(expected);
}

}  // namespace

Statement ReadCreate(QueryParser& in) {
    if (in.TakeWord(u"TABLE"))
        return ReadCreateTable(in);
    if (in.TakeWord(u"VIEW"))
        return ReadCreateView(in);
    // Both words are needed for a match, so CREATE UNIQUE without INDEX falls through to
    // RefuseObject.
    if (in.TakeWords(u"UNIQUE", u"INDEX"))
        return ReadCreateIndex(in, true);
    if (in.TakeWord(u"INDEX"))
        return ReadCreateIndex(in, false);
    RefuseObject(in, u"CREATE"_s, u"TABLE, VIEW или INDEX"_s);
}

Statement ReadAlter(QueryParser& in) {
    if (!in.TakeWord(u"TABLE"))
        RefuseObject(in, u"ALTER"_s, u"TABLE"_s);
    const QString table = in.ReadTableName();
    if (in.AtWord(u"ALTER"))
        in.Refuse(u"ALTER COLUMN"_s);
    const bool adds = in.TakeWord(u"ADD");
    if (!adds && !in.TakeWord(u"DROP"))
        in.Fail(u"слово ADD или DROP"_s);
    // Must come before the field name is read, or CONSTRAINT could be taken for the name of a
    // field.
    if (in.AtWord(u"CONSTRAINT"))
        in.Refuse(adds ? u"ADD CONSTRAINT"_s : u"DROP CONSTRAINT"_s);
    // COLUMN is optional and may itself be a field's name. In DROP COLUMN Age a name follows, so
    // COLUMN is skipped; in DROP Column nothing follows, so it is the field to drop.
    if (in.Ahead(1).IsName())
        in.TakeWord(u"COLUMN");
    if (adds)
        return AddColumn{table, ReadColumnDefinition(in)};
    return DropColumn{table, in.ExpectName(u"имя поля"_s)};
}

Statement ReadDrop(QueryParser& in) {
    if (in.TakeWord(u"INDEX")) {
        DropIndex drop;
        drop.name = in.ExpectName(u"имя индекса"_s);
        // An index is found through its table, so unlike a table or view it can't be dropped by
        // its name alone.
        in.ExpectWord(u"ON");
        drop.table = in.ReadTableName();
        return drop;
    }
    const bool view = in.TakeWord(u"VIEW");
    if (!view && !in.TakeWord(u"TABLE"))
        RefuseObject(in, u"DROP"_s, u"TABLE, VIEW или INDEX"_s);
    return Drop{view, in.ReadTableName()};
}

}  // namespace Jet
