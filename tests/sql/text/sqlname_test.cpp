#include "sql/text/sqlname.h"

#include "util/text/textcases.h"

using namespace Qt::StringLiterals;

TEST(SqlName, InAStatement) {
    CheckTexts({
        {"in brackets", QuoteName(u"Дата рожд"_s), u"[Дата рожд]"_s},
        {"once", QuoteName(u"[Name]"_s), u"[Name]"_s},
        {"none ends before its last bracket", QuoteName(u"a], [b"_s), u"[a]], [b]"_s},
        {"bare", ToSqlName(u"[Name]"_s), u"Name"_s},
        {"a word of SQL", ToSqlName(u"Order"_s), u"[Order]"_s},
        {"two words", ToSqlName(u"Дата рожд"_s), u"[Дата рожд]"_s},
        {"a digit first", ToSqlName(u"2nd"_s), u"[2nd]"_s},
    });
}
