/*
 * Rewrites a statement for SQL Server by sending one shared draft through a fixed list of rules,
 * each of which works on what the rules before it have left. It also forms the names of new
 * default constraints.
 */
#include "sql/server/translation.h"

#include "sql/server/rules.h"
#include "util/text/quote.h"

using namespace Qt::StringLiterals;
using namespace ServerRules;

QString TranslateSqlToSqlServer(const QString& sql, const TypeOfField& typeOf) {
    // The order matters: later rules look for the GETDATE(), "+" and WHEN that earlier ones write.
    static constexpr void (*rules[])(Draft&) = {
        WriteDots,
        TranslateTableDefinition,
        UnnestViewJoins,
        TranslateConversions,
        TranslateNow,
        TranslateDateLiterals,
        TranslateNullDefaults,
        ConvertMidToSubstring,
        TranslateInStr,
        TranslateChoices,
        TranslateConcatenation,
        ExpandAliasReferences,
        TranslateDateArithmetic,
        ConvertConcatenatedCounts,
        TranslateLikeClasses,
        TranslateTruthValues,
        BracketReservedNames,
        TranslateQuotationMarks,
        DropViewOrder,
        DropDoubledStar,
        TidyBlanksBeforeAs,
    };
    // The rules return nothing. They change the draft in place and can ask it for field types, so
    // the result exists only in the draft.
    Draft draft(sql, typeOf);
    for (const auto rule : rules)
        rule(draft);
    return draft.Sql();
}

// Both "[tblA]" and "tblA" with the field "Name" give DF_tblA_Name. Renaming a column compares
// existing defaults with this form.
QString NewDefaultConstraintName(const QString& table, const QString& field) {
    return u"DF_%1_%2"_s.arg(RemoveEnclosing(table, u"[", u"]"),
                             RemoveEnclosing(field, u"[", u"]"));
}
