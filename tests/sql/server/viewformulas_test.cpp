/*
 * Checks that the formulas behind a translated view can be put back into its text, so that it can
 * be edited and translated again. Kept makes the server's form of a SELECT, and Editable restores
 * the formulas by column name. The tests change that text, send it through Kept once more and look
 * at the resulting expressions. The last test edits a text in the server's own form directly,
 * without any formulas.
 */
#include "sql/server/viewformulas.h"

#include "sql/server/sqlservertexts.h"
#include "sql/text/renaming.h"
#include "sql/text/viewcolumns.h"
#include "sql/text/viewtext.h"
#include "util/values/adotype.h"

#include <QMap>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

QStringList FieldsOf(const QString& table) {
    return table == u"t" ? QStringList{u"ID"_s, u"Name"_s, u"Qty"_s, u"N"_s} : QStringList();
}

// The field list is asked first, so an unknown table or field gives 0. Name has to be text: in
// Name & Qty just the number needs converting.
int TypeOf(const QString& table, const QString& field) {
    if (!FieldsOf(table).contains(field))
        return 0;
    return field == u"Name" ? Ado::VarWChar : Ado::Integer;
}

QString Kept(const QString& select) {
    return SqlServerTexts().translate(select, TypeOf);
}

// Each test gets a fresh object, so it may change formulas and kept freely. Editable reads both
// when it is called, so changes have to come before it.
struct ServerView : testing::Test {
    QString Editable() const {
        return RestoreFormulas(
            kept, [this](const QString& column) { return formulas.value(column); }, TypeOf);
    }

    QMap<QString, QString> formulas = {{u"TwiceCalc"_s, u"[Qty] * 2"_s},
                                       {u"MoreCalc"_s, u"TwiceCalc + 1"_s},
                                       {u"LineCalc"_s, u"Name & ' шт. ' & Qty"_s}};
    QString kept = Kept(
        u"SELECT ID, ([Qty] * 2) AS TwiceCalc, (TwiceCalc + 1) AS MoreCalc, "
        u"(Name & ' шт. ' & Qty) AS LineCalc FROM t"_s);
};

}  // namespace

TEST_F(ServerView, AFormulaFollowsTheOneThatItUses) {
    // In the translated text MoreCalc holds the expression of TwiceCalc and no longer its name.
    // Restored to TwiceCalc + 1, it picks up the new formula, and ID takes the place of Qty.
    const QString changed = Kept(WithColumn(Editable(), FormulaColumn(u"TwiceCalc"_s, u"ID"_s)));
    const QString more = GetViewFieldExpression(u"MoreCalc"_s, changed);
    EXPECT_TRUE(more.contains(u"ID") && !more.contains(u"Qty")) << more.toStdString();
}

TEST_F(ServerView, ADeletedFieldLeavesTheRestOfAJoinedText) {
    // TwiceCalc and MoreCalc rest on Qty alone and vanish with it, while LineCalc keeps its name
    // and literal.
    EXPECT_EQ(Kept(RemoveFieldFromSelect(Editable(), u"t"_s, u"Qty"_s, FieldsOf)).toStdString(),
              Kept(u"SELECT ID, (Name & ' шт. ') AS LineCalc FROM t"_s).toStdString());
}

TEST_F(ServerView, EveryKindOfFormulaComesBack) {
    formulas[u"AgeCalc"_s] = u"Year(Now()) - IIf(IsNull([Qty]), 0, Qty/2)"_s;
    formulas[u"SumCalc"_s] = u"(select SUM(Qty) from t AS a where a.ID > t.ID)"_s;
    formulas[u"CutCalc"_s] = u"Trim(Mid([Name], 2) & \" \" & MoreCalc)"_s;
    QString select = kept;
    for (const QString& column : {u"AgeCalc"_s, u"SumCalc"_s, u"CutCalc"_s})
        select = WithColumn(select, FormulaColumn(column, formulas[column]));
    const QString create = u"CREATE VIEW v AS "_s;
    // The normalizing takes a whole CREATE VIEW statement, so the prefix is added for it and then
    // cut off by its length. This works as long as the prefix comes back with the same length.
    kept = NormalizeViewSql(Kept(create + select).sliced(create.size()));

    for (const auto& [column, formula] : formulas.asKeyValueRange()) {
        // The expected side passes through FormulaColumn and the splitting too, so both sides are
        // compared in the same written form.
        const SelectItem stored = SplitSelectItems(FormulaColumn(column, formula).ToText())[0];
        EXPECT_EQ(GetViewFieldExpression(column, Editable()).toStdString(),
                  stored.expression.toStdString());
    }
}

TEST_F(ServerView, AStaleFormulaNeverReplacesWhatTheViewCalculates) {
    // The stored formula differs from the view by the blanks in its literal alone. That is enough
    // to distrust it, and the view's own expression stays.
    formulas[u"LineCalc"_s] = u"Name & 'шт.' & Qty"_s;
    EXPECT_EQ(GetViewFieldExpression(u"LineCalc"_s, Editable()).toStdString(),
              GetViewFieldExpression(u"LineCalc"_s, kept).toStdString());
}

TEST(ServerViewText, IsEditedInTheFormThatTheServersToolsWrite) {
    // TOP (100) PERCENT, the owner before the names and the N of the literal must come through the
    // edits unchanged.
    const QString view =
        u"SELECT TOP (100) PERCENT dbo.t.Qty, dbo.t.N, N'да' AS Word FROM dbo.t ORDER BY ID"_s;
    EXPECT_EQ(RemoveFieldFromSelect(view, {}, u"Qty"_s, FieldsOf).toStdString(),
              "SELECT TOP (100) PERCENT dbo.t.N, N'да' AS Word FROM dbo.t ORDER BY ID");
    EXPECT_EQ(
        RenameFieldInSql(view, {{u"t"_s}, u"N"_s, u"Num"_s, FieldsOf}, {}).toStdString(),
        "SELECT TOP (100) PERCENT dbo.t.Qty, dbo.t.Num, N'да' AS Word FROM dbo.t ORDER BY ID");
}
