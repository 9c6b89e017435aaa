/*
 * Replaces the server's own forms by ones the Jet parser can read, in a single pass over the
 * tokens. The edits are collected and applied at the end, so indexes refer to the unchanged text
 * throughout.
 */
#include "sql/server/outline.h"

#include "sql/server/draft.h"

using namespace Qt::StringLiterals;
using namespace ServerRules;
using Kind = Jet::Token::Kind;

QString OutlineAsJet(const QString& serverText) {
    Draft draft(serverText);
    Edits edits;
    int openCases = 0;
    for (size_t i = 0; i < draft.Size(); ++i) {
        // Moves `i` to the last token replaced, so that no token is edited twice.
        const auto replace = [&](size_t count, const QString& text) {
            edits.push_back({{i, i + count}, text});
            i += count - 1;
        };
        if (draft.IsKeyword(i, u"CASE")) {
            ++openCases;
            // Swallowing the first WHEN avoids a leading comma: CASE WHEN a THEN b ELSE c END
            // becomes Switch(a, b, True, c). In CASE x WHEN, x becomes the first argument.
            replace(draft.IsWord(i + 1, u"WHEN") ? 2 : 1, u"Switch("_s);
        } else if (openCases > 0 && draft.IsAnyWord(i, {u"WHEN", u"THEN"})) {
            replace(1, u","_s);
        } else if (openCases > 0 && draft.IsWord(i, u"ELSE")) {
            replace(1, u", True,"_s);
        } else if (openCases > 0 && draft.IsKeyword(i, u"END")) {
            // Counting lets an inner CASE close before the outer one.
            --openCases;
            replace(1, u")"_s);
        } else if (draft.IsWord(i, u"N") && draft.Is(i + 1, Kind::Text) &&
                   draft.IsAttached(i + 1)) {
            replace(2, draft.Written({i + 1, i + 2}));
        } else if (draft.IsWord(i, u"GETDATE") && draft.IsSymbol(i + 1, u"(")) {
            replace(1, u"Now"_s);
        } else if (draft.IsName(i, u"dbo") && draft.IsSymbol(i + 1, u".") &&
                   (!draft.IsSymbol(i + 3, u"(") || draft.IsName(i + 2, u"Format")) &&
                   !draft.IsSymbol(i - 1, u".") && draft[i + 2].IsName()) {
            // Other functions of the database keep their schema and so stay unreadable, since
            // nothing tells what they read.
            replace(3, draft.Written({i + 2, i + 3}));
        } else if (draft.Is(i, Kind::Invalid) && draft.Value(i) == u"%") {
            replace(1, u" Mod "_s);
        } else if (draft.IsCall(i, u"CAST") || draft.IsCall(i, u"TRY_CAST")) {
            // Only AS is replaced and `i` stays, so the expression inside is still visited.
            if (const size_t as = draft.Find(draft.Inside(i + 1), u"AS"); draft.IsWord(as, u"AS"))
                edits.push_back({{as, as + 1}, u","_s});
        } else if (draft.IsKeyword(i, u"TOP") && draft.IsSymbol(i + 1, u"(") &&
                   draft.Is(i + 2, Kind::Whole) && draft.Next(i + 1) == i + 4) {
            // The server's view designer writes TOP (100) PERCENT.
            const bool isShare = draft.IsWord(i + 4, u"PERCENT");
            // TOP (10) becomes TOP 10, while a share is dropped whole, with PERCENT as a fifth
            // token.
            replace(4 + isShare, isShare ? u" "_s : u"TOP %1 "_s.arg(draft.Value(i + 2)));
        } else if (draft.IsWord(i, u"WITH") && draft.IsSymbol(i + 1, u"(") &&
                   draft.IsWord(i + 2, u"NOLOCK") && draft.Next(i + 1) == i + 4) {
            // Only a lone NOLOCK is removed; a longer list of hints stays.
            replace(4, u" "_s);
        }
    }
    draft.Apply(edits);
    return draft.Sql();
}
