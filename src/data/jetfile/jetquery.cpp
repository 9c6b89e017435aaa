/*
 * Turns the pieces in which Jet stores a query back into the text of a SELECT or UNION, with
 * patterns in the signs of this program. Sql settles the kind of the query, translates the
 * patterns and hands the pieces to SelectText, which picks them by attribute for each clause.
 * Joins come as pairs of tables: From merges them one by one into trees of JetSource and then
 * writes each tree out with nested brackets. If the columns or the sources come out empty, so does
 * the whole text, which tells the caller that the query can't be expressed.
 */
#include "data/jetfile/jetquery.h"

#include "data/dberror.h"
#include "data/jet/parser.h"

#include <QRegularExpression>
#include <QStringList>

#include <algorithm>
#include <memory>

using namespace Qt::StringLiterals;

namespace {

using Piece = JetQuery::Piece;

/// Returns the name with brackets if it needs them.
QString Name(const QString& name) {
    // A letter or underscore must come first, then letters, digits or underscores. Through the
    // Unicode option, Cyrillic letters count too. Names such as "2020" or "Main table" fail here
    // and get brackets without a trial.
    static const QRegularExpression word(u"^[^\\W\\d]\\w*$"_s,
                                         QRegularExpression::UseUnicodePropertiesOption);
    if (word.match(name).hasMatch()) {
        try {
            // Tries the name as qualifier, column, alias and table at once, since a word may be
            // reserved in just some of these places.
            Jet::Parse(Jet::Tokens(u"SELECT %1.%1 AS %1 FROM %1"_s.arg(name)));
            return name;
        } catch (const DbError&) {
            // A reserved word.
        }
    }
    return u'[' + name + u']';
}

// Takes the text as it is written, with its quotes, which pass unchanged. "A*#" becomes "A%[0-9]",
// and "5%" becomes "5[%]", because a bare % would now match anything.
QString ToOurPattern(QStringView pattern) {
    static const QHash<QChar, QString> signs = {
        {u'*', u"%"_s}, {u'?', u"_"_s}, {u'#', u"[0-9]"_s}, {u'%', u"[%]"_s}, {u'_', u"[_]"_s}};
    QString result;
    bool isInClass = false;
    for (const QChar sign : pattern) {
        // Inside a class the signs stand for themselves, so "[*]" stays as it is. The closing
        // bracket already counts as outside.
        isInClass = sign == u'[' || (isInClass && sign != u']');
        result += isInClass ? QString(sign) : signs.value(sign, sign);
    }
    return result;
}

/// Returns the index behind the pattern that begins here. It may be joined from several pieces.
size_t EndOfPattern(const Jet::Tokens& tokens, size_t index) {
    constexpr QStringView ends[] = {u",",  u"=",   u"<",      u">",     u"<=",    u">=",
                                    u"<>", u"AND", u"OR",     u"XOR",   u"EQV",   u"IMP",
                                    u"AS", u"IS",  u"GROUP",  u"ORDER", u"UNION", u"HAVING",
                                    u";",  u"IN",  u"BETWEEN"};
    // An end counts only outside brackets that were opened in the pattern: in Like IIf(x, "a*",
    // "b*") the commas don't end it, and both texts belong to it. A bracket that closes without
    // having been opened here does end it, as in (x Like "a*"). The last token is never passed.
    for (int depth = 0; index + 1 < tokens.Size(); ++index) {
        const Jet::Token& token = tokens[index];
        depth += tokens.IsSymbol(token, u"(") - tokens.IsSymbol(token, u")");
        const bool isEnd = std::ranges::any_of(ends, [&](QStringView end) {
            return tokens.IsSymbol(token, end) || tokens.IsWord(token, end);
        });
        if (depth < 0 || (depth == 0 && isEnd))
            break;
    }
    return index;
}

bool IsSame(const QString& name, const QString& other) {
    return name.compare(other, Qt::CaseInsensitive) == 0;
}

/// A table in FROM, or two sides that are joined.
struct JetSource {
    QString name;  ///< by which joins refer to a table
    QString text;
    // 2 is LEFT, 3 is RIGHT, and any other number is written as INNER. It has no meaning for a
    // single table.
    int join = 0;
    // Both sides are set for a join and neither for a table, so testing `left` is enough to tell
    // them apart.
    std::unique_ptr<JetSource> left = {};
    std::unique_ptr<JetSource> right = {};
    QStringList on = {};

    bool Contains(const QString& table) const {
        return left ? left->Contains(table) || right->Contains(table) : IsSame(name, table);
    }

    // A join that is a side of another one gets brackets, which keep the shape of the tree: (A
    // INNER JOIN B ON x) LEFT JOIN C ON y. Two conditions become (x) AND (y), so that an OR within
    // one can't reach into the other.
    QString Text(bool isSide = false) const {
        if (!left)
            return text;
        const QString word = join == 2 ? u"LEFT"_s : join == 3 ? u"RIGHT"_s : u"INNER"_s;
        const QString condition = on.size() == 1 ? on[0] : u'(' + on.join(u") AND (") + u')';
        const QString whole = u"%1 %2 JOIN %3 ON "_s.arg(left->Text(true), word, right->Text(true));
        return isSide ? u'(' + whole + condition + u')' : whole + condition;
    }
};

/// Adds a condition to the join that first brings the two tables together.
void AddCondition(JetSource& joined, const Piece& join) {
    // Goes down while one side is itself a join that holds both tables. In (A JOIN B) JOIN C, a
    // condition for A and B ends at the inner join, one for A and C at the outer.
    JetSource* place = &joined;
    for (bool isInside = true; isInside;) {
        isInside = false;
        for (JetSource* side : {place->left.get(), place->right.get()}) {
            if (side->left && side->Contains(join.name1) && side->Contains(join.name2)) {
                place = side;
                isInside = true;
                break;
            }
        }
    }
    place->on += join.expression;
}

/// Returns false when a table of the join is missing.
bool AddJoin(std::vector<std::unique_ptr<JetSource>>& sources, const Piece& join) {
    const auto find = [&](const QString& table) {
        return std::ranges::find_if(sources,
                                    [&](const auto& each) { return each->Contains(table); });
    };
    const auto left = find(join.name1);
    const auto right = find(join.name2);
    // A piece that names the same table twice must stop here. AddCondition relies on `joined`
    // having two sides, and that follows from two different names being found in one source.
    if (left == sources.end() || right == sources.end() || IsSame(join.name1, join.name2))
        return false;
    // Earlier pieces have already brought both tables together. Only the condition is added, and
    // the join keeps the kind it has.
    if (left == right) {
        AddCondition(**left, join);
        return true;
    }
    // name1 becomes the left side wherever it stands in the list, since LEFT and RIGHT depend on
    // the sides.
    auto joined = std::make_unique<JetSource>(JetSource{.join = join.flag,
                                                        .left = std::move(*left),
                                                        .right = std::move(*right),
                                                        .on = {join.expression}});
    *left = std::move(joined);
    // Comes after the assignment to *left, because erasing moves the sources behind `right` and
    // would invalidate `left` among them. Joining C with A in the list A, B, C leaves B and the
    // join.
    sources.erase(right);
    return true;
}

// Builds the text from pieces whose patterns are already translated. Within a clause they appear
// in the order in which they are given.
class SelectText {
public:
    explicit SelectText(std::vector<Piece> pieces) : m_pieces(std::move(pieces)) {}

    QString Select() const {
        const QString columns = Columns();
        const QString from = From();
        if (columns.isEmpty() || from.isEmpty())
            return {};
        return u"SELECT "_s + Options() + columns + u" FROM "_s + from + Clause(Piece::Where) +
               Clause(Piece::GroupBy) + Clause(Piece::Having) + Clause(Piece::OrderBy);
    }

    /// The parts are stored as texts.
    QString Union() const {
        QStringList parts;
        for (const Piece* source : Pieces(Piece::Source))
            parts += WithoutEnd(source->expression);
        if (parts.size() < 2)
            return {};
        // UNION drops equal rows and UNION ALL keeps them, so the Distinct bit takes the ALL away.
        // The order stands behind the last part and applies to the whole union.
        const QString all = OptionBits() & JetQuery::Distinct ? QString() : u"ALL "_s;
        return parts.join(u" UNION "_s + all) + Clause(Piece::OrderBy);
    }

private:
    std::vector<const Piece*> Pieces(int attribute) const {
        std::vector<const Piece*> found;
        for (const Piece& piece : m_pieces)
            if (piece.attribute == attribute)
                found.push_back(&piece);
        return found;
    }

    // Combines the flags of all pieces with options, so it doesn't matter how the bits are spread
    // over them.
    int OptionBits() const {
        int bits = 0;
        for (const Piece* options : Pieces(Piece::Options))
            bits |= options->flag;
        return bits;
    }

    // The number for TOP is in name1. A flag of 18 is Distinct and Top, which with "5" gives
    // "DISTINCT TOP 5 ". If both Distinct and DistinctRow are set, Distinct wins.
    QString Options() const {
        const int bits = OptionBits();
        QString text = bits & JetQuery::Distinct      ? u"DISTINCT "_s
                       : bits & JetQuery::DistinctRow ? u"DISTINCTROW "_s
                                                      : QString();
        if (bits & JetQuery::Top)
            for (const Piece* options : Pieces(Piece::Options))
                text += u"TOP "_s + options->name1 +
                        (bits & JetQuery::Percent ? u" PERCENT "_s : u" "_s);
        return text;
    }

    QString Columns() const {
        QStringList columns;
        for (const Piece* column : Pieces(Piece::Column))
            columns += column->name1.isEmpty()
                           ? column->expression
                           : column->expression + u" AS "_s + Name(column->name1);
        if (OptionBits() & JetQuery::AllColumns)
            columns += u"*"_s;
        return columns.join(u", ");
    }

    /// Returns an empty text when a join refers to nothing.
    QString From() const {
        std::vector<std::unique_ptr<JetSource>> sources;
        for (const Piece* table : Pieces(Piece::Source)) {
            // A table of another file.
            if (!table->expression.isEmpty() || table->name1.isEmpty())
                return {};
            const QString alias =
                table->name2.isEmpty() ? QString() : u" AS "_s + Name(table->name2);
            // Joins refer to a table by its alias if it has one, so `name` holds the alias then.
            // It has no brackets, unlike `text`, because it is compared with the names in the
            // pieces.
            sources.push_back(std::make_unique<JetSource>(
                JetSource{.name = alias.isEmpty() ? table->name1 : table->name2,
                          .text = Name(table->name1) + alias}));
        }
        for (const Piece* join : Pieces(Piece::Join))
            if (!AddJoin(sources, *join))
                return {};
        // Sources that no join has touched stay separate and are listed with commas.
        QStringList texts;
        for (const auto& source : sources)
            texts += source->Text();
        return texts.join(u", ");
    }

    // Gives an empty text when there are no such pieces, so callers can append each clause without
    // asking first. A name1 of "D" marks descending order.
    QString Clause(int attribute) const {
        QStringList items;
        for (const Piece* piece : Pieces(attribute))
            items += piece->name1 == u"D" ? piece->expression + u" DESC"_s : piece->expression;
        if (items.isEmpty())
            return {};
        const QString word = attribute == Piece::Where     ? u" WHERE "_s
                             : attribute == Piece::GroupBy ? u" GROUP BY "_s
                             : attribute == Piece::Having  ? u" HAVING "_s
                                                           : u" ORDER BY "_s;
        return word + items.join(u", ");
    }

    // A semicolon within a union would end the statement before the next part. Repeated ones go
    // too: "SELECT 1; ;" becomes "SELECT 1".
    static QString WithoutEnd(const QString& sql) {
        QString text = sql.trimmed();
        while (text.endsWith(u';'))
            text = text.chopped(1).trimmed();
        return text;
    }

    std::vector<Piece> m_pieces;
};

}  // namespace

QString JetQuery::Sql() const {
    constexpr int select = 1;
    constexpr int unionOfSelects = 9;
    constexpr int kindMask = 0xf0;
    constexpr int unionFlag = 0x80;
    // The flags give a first answer: 0x00 is a select, 0x80 a union, and others such as 0x10 give
    // 0, which ends in an empty text. A piece with the attribute Kind overrules this below.
    int kind = (objectFlags & kindMask) == 0           ? select
               : (objectFlags & kindMask) == unionFlag ? unionOfSelects
                                                       : 0;
    // A copy, so that the stored pieces keep the patterns of Jet.
    std::vector<Piece> readable = pieces;
    for (Piece& piece : readable) {
        if (piece.attribute == Piece::Kind)
            kind = piece.flag;
        if (piece.attribute == Piece::Parameter)
            return {};
        piece.expression = WithOurPatterns(piece.expression);
    }
    if (kind == select)
        return SelectText(std::move(readable)).Select();
    return kind == unionOfSelects ? SelectText(std::move(readable)).Union() : QString();
}

QString WithOurPatterns(QString sql) {
    const Jet::Tokens tokens(sql);
    std::vector<std::pair<Jet::Token, QString>> changes;
    for (size_t i = 0; i < tokens.Size(); ++i) {
        if (tokens.IsWord(tokens[i], u"ALIKE"))
            changes.emplace_back(tokens[i], u"Like"_s);
        if (!tokens.IsWord(tokens[i], u"LIKE"))
            continue;
        // Goes on from the Like itself to the end of its pattern and changes each text on the way,
        // also those joined with & or within brackets.
        for (const size_t end = EndOfPattern(tokens, i + 1); i < end; ++i)
            if (tokens[i].kind == Jet::Token::Kind::Text)
                changes.emplace_back(tokens[i], ToOurPattern(tokens.Written(tokens[i])));
        // The ++i of the outer loop then arrives at the token that ended the pattern, which would
        // otherwise be skipped.
        --i;
    }
    // Works from back to front, since a change moves everything behind it. "A#" becomes "A[0-9]"
    // and is 4 characters longer, so the stored starts of later tokens would no longer fit.
    for (auto change = changes.rbegin(); change != changes.rend(); ++change)
        sql.replace(change->first.start, change->first.length, change->second);
    return sql;
}

// Looks at pieces with options only, because `flag` means other things elsewhere: 2 is Distinct
// here but LEFT in a join.
bool JetQuery::Has(Option option) const {
    return std::ranges::any_of(pieces, [&](const Piece& piece) {
        return piece.attribute == Piece::Options && (piece.flag & option);
    });
}

bool JetQuery::Has(Piece::Attribute attribute) const {
    return std::ranges::count(pieces, int(attribute), &Piece::attribute) > 0;
}
