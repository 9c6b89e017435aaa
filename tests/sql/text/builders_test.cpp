/*
 * Checks the building of INSERT and UPDATE statements from pairs of field and literal, and the
 * adding of a condition to a finished statement. Most cases are rows of a label, the text that was
 * made and the text expected.
 */
#include "sql/text/builders.h"

#include "util/text/textcases.h"

using namespace Qt::StringLiterals;

TEST(Builders, InsertAndUpdate) {
    // '100%1' would show a builder that fills placeholders one after the other. One name comes
    // with brackets and one without, and both must end up with a single pair.
    const FieldLiterals values = {{u"Name"_s, u"'100%1'"_s}, {u"[Born]"_s, u"NULL"_s}};
    CheckTexts({
        {"insert", BuildInsertOrUpdateSql(values, u"tblA"_s, true, u"ID = 1"_s),
         u"INSERT INTO [tblA] ([Name], [Born]) VALUES ('100%1', NULL)"_s},
        {"update", BuildInsertOrUpdateSql(values, u"[tblA]"_s, false, u"ID = 1"_s),
         u"UPDATE [tblA] SET [Name]='100%1', [Born]=NULL WHERE ID = 1"_s},
        {"nothing to insert", BuildInsertSql({}, u"tblA"_s), u"INSERT INTO [tblA] () VALUES ()"_s},
    });
    // NAME finds Name in spite of the letter case, and the spelling of the values is kept.
    // "[Born]" is compared with its brackets, matches nothing and is dropped.
    const FieldLiterals kept = KeepTableFields(values, {u"ID"_s, u"NAME"_s, u"Born"_s});
    EXPECT_EQ(kept, FieldLiterals({{u"Name"_s, u"'100%1'"_s}}));
}

TEST(Builders, AppendedConditions) {
    const auto append = [](const char16_t* sql, const char16_t* condition) {
        return AppendWhereCondition(QString::fromUtf16(sql), QString::fromUtf16(condition));
    };
    // AND binds more tightly than OR, so both sides get brackets: b OR c AND d would let rows with
    // b through whatever d says. An OR within brackets or a literal needs none. The WHERE that
    // counts is the statement's own, and a new one goes before GROUP BY, not behind it.
    CheckTexts({
        {"the first one", append(u"UPDATE t SET a = 1", u" b = 2 "),
         u"UPDATE t SET a = 1 WHERE b = 2"_s},
        {"a second one", append(u"SELECT a FROM t WHERE b", u"WHERE c"),
         u"SELECT a FROM t WHERE b AND c"_s},
        {"its own conjunction", append(u"DELETE FROM t WHERE b", u"or c"),
         u"DELETE FROM t WHERE b or c"_s},
        {"a conjunction with nothing before it", append(u"DELETE FROM t", u"or c"),
         u"DELETE FROM t WHERE c"_s},
        {"blank", append(u"DELETE FROM t", u" "), u"DELETE FROM t"_s},
        {"WHERE in a value is none: all rows would be changed",
         append(u"UPDATE t SET Note='ask WHERE to go'", u"ID=5"),
         u"UPDATE t SET Note='ask WHERE to go' WHERE ID=5"_s},
        {"WHERE of a sub-select is none",
         append(u"UPDATE t SET a = (SELECT b FROM u WHERE c)", u"ID=5"),
         u"UPDATE t SET a = (SELECT b FROM u WHERE c) WHERE ID=5"_s},
        {"an OR on either side holds together", append(u"SELECT a FROM t WHERE b OR c", u"d or e"),
         u"SELECT a FROM t WHERE (b OR c) AND (d or e)"_s},
        {"an OR inside brackets does so already",
         append(u"SELECT a FROM t WHERE (b OR c)", u"d = ' OR '"),
         u"SELECT a FROM t WHERE (b OR c) AND d = ' OR '"_s},
        {"in front of what follows", append(u"SELECT a FROM t GROUP BY a;", u"b"),
         u"SELECT a FROM t WHERE b GROUP BY a;"_s},
        {"behind a WHERE that waits for it", append(u"SELECT a FROM t WHERE ", u"b"),
         u"SELECT a FROM t WHERE b "_s},
    });
}
