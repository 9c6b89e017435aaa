/*
 * Turns written column names into positions in a list of columns, and reads sort orders made of
 * such names. ReadSort collects the tokens of a name until a comma or the end and then gives it to
 * FindColumn, so both accept the same spellings. When several columns match, the first one wins.
 */
#include "data/rows/columns.h"

#include "data/dberror.h"
#include "data/jet/tokens.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

int FindColumn(const RowColumns& columns, QStringView name) {
    const auto place = [&](auto matches) {
        const auto found = std::find_if(columns.begin(), columns.end(), matches);
        return found == columns.end() ? -1 : int(found - columns.begin());
    };
    // The name is nearly always written as it is stored.
    const int exact = place([&](const Jet::ResultColumn& column) { return column.name == name; });
    if (exact >= 0)
        return exact;
    const int same =
        place([&](const Jet::ResultColumn& column) { return Values::SameText(column.name, name); });
    // Only the first point divides the name, so "T.a.b" means the field "a.b" of the table "T".
    const qsizetype point = name.indexOf(u'.');
    if (same >= 0 || point < 0)
        return same;
    return place([&](const Jet::ResultColumn& column) {
        return Values::SameText(column.table, name.first(point)) &&
               Values::SameText(column.field, name.sliced(point + 1));
    });
}

std::vector<SortKey> ReadSort(const QString& text, const RowColumns& columns) {
    const Jet::Tokens tokens(text);
    std::vector<SortKey> keys;
    QString name;
    SortKey key;
    for (const Jet::Token& token : tokens.All()) {
        const bool ends = token.kind == Jet::Token::Kind::End;
        if (ends || tokens.IsSymbol(token, u",")) {
            // Empty text gives an empty order, whereas "F," still looks up an empty name after the
            // comma.
            if (ends && name.isEmpty() && keys.empty())
                break;
            key.column = FindColumn(columns, name);
            if (key.column < 0)
                throw DbError::NoField(name);
            keys.push_back(key);
            name.clear();
            key = {};
        } else if (!name.isEmpty() && tokens.IsWord(token, u"DESC")) {
            key.descending = true;
        } else if (name.isEmpty() || !tokens.IsWord(token, u"ASC")) {
            // ASC and DESC are keywords only after a name has begun, so a column may itself be
            // called DESC.
            name += token.IsName() ? tokens.Value(token) : tokens.Written(token).toString();
        }
    }
    return keys;
}
