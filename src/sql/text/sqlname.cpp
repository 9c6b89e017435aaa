/*
 * Writes names for SQL, with brackets where needed. Brackets around the given name come off first,
 * so none are added twice.
 */
#include "sql/text/sqlname.h"

#include "sql/text/fieldnames.h"
#include "util/text/words.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QString WithoutBrackets(const QString& name) {
    const bool hasBrackets = name.startsWith(u'[') && name.endsWith(u']');
    return hasBrackets ? name.sliced(1).chopped(1) : name;
}

bool CanStandBare(const QString& name) {
    return !name.isEmpty() && !name.front().isDigit() && std::ranges::all_of(name, IsWordChar) &&
           !IsReservedWord(name);
}

}  // namespace

QString QuoteName(const QString& name) {
    // Only the bare name gets its "]" doubled, never the closing bracket: "a]b" becomes "[a]]b]".
    return u'[' + WithoutBrackets(name).replace(u']', u"]]"_s) + u']';
}

QString ToSqlName(const QString& name) {
    const QString bare = WithoutBrackets(name);
    return CanStandBare(bare) ? bare : QuoteName(bare);
}
