/*
 * Checks how references to fields and constants in a text are replaced by values, and how the
 * resulting formulas are computed and checked. The fixture provides two sources: a grid on
 * tblVisits, which the host reports as the current one, and a form on qdfMain that tests pass in
 * explicitly. Both have boxes for some fields and rows for the rest, so the expected texts show
 * which source was used. The later tests send such texts through the database and look at the
 * messages collected in told.
 */
#include "db/formulas/fieldreferences.h"

#include "db/fakeview.h"
#include "db/formulas/formulas.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/statements.h"
#include "util/values/adotype.h"

using namespace Qt::StringLiterals;

namespace {

/// A grid with visits that is the current one, and a record form on a patient.
struct References : Practice {
    struct Grids : FakeHost {
        RecordView* GetGridByDbTable(const QString& table) override {
            return table == visits.table ? &visits : nullptr;
        }
        RecordView* GetCurrentGrid() override { return &visits; }
        // A negative index means that the rows lack the field, so the host then reports no grid
        // for it.
        RecordView* GetGridByField(const QString& field) override {
            return visits.rows.FieldIndex(field) < 0 ? nullptr : &visits;
        }
        FakeView visits;
    };

    References() {
        // Notes holds a bracketed name and a line break: an inserted value must not be searched
        // for references again, and some callers take only its first line.
        db.Con().Execute(
            u"INSERT INTO tblVisits (MainID, Price, Notes) VALUES (7, 2.5, 'строка [Price]\r\n2')"_s);
        db.Con().Execute(u"INSERT INTO tblMain (Name, Paid) VALUES ('O''Neil', 1)"_s);
        // Clinic ends in a quote, so an expected SQL literal has to show it doubled.
        db.StoreSetting(u"Constants"_s, u"Clinic|Мир'~Rate|3"_s);
        grids.visits.table = u"tblVisits"_s;
        grids.visits.boxes = {{.dataField = u"Price"_s,
                               .caption = u"Цена"_s,
                               .value = 2.5,
                               .type = Ado::Currency,
                               .footer = u"10,5"_s}};
        OpenRecordset(grids.visits.rows, u"SELECT * FROM tblVisits"_s);
        // The form shows a query over a base table under another name, and references may use
        // either name.
        form.table = u"qdfMain"_s;
        form.baseTable = u"tblMain"_s;
        // City differs from the saved row and Born is empty, so a result tells whether it came
        // from the box or from the row.
        form.boxes = {
            {.dataField = u"City"_s, .value = u"новый"_s, .type = Ado::VarWChar},
            {.dataField = u"Born"_s, .value = {}, .type = Ado::Date},
        };
        OpenRecordset(form.rows, u"SELECT * FROM qdfMain"_s);
    }

    Grids grids;
    FakeView form;
    MessageLog told;
};

struct Substitution {
    QString text;
    QString result;
};

}  // namespace

TEST_F(References, OfARecordBecomeItsValues) {
    // Numbers get a decimal point whatever the footer shows: 10,5 becomes 10.5. Text in quotes
    // stays as it is. An unknown field ends the replacing, so in the fourth case [MainID] stays
    // although the grid has it.
    const Substitution ofGrid[] = {
        {u"[Price] * [MainID] + [Price]"_s, u"2.5 * 7 + 2.5"_s},
        {u"[Price_Footer] / 2"_s, u"10.5 / 2"_s},
        {u"[Notes] & '[Price]'"_s, u"'строка [Price]\r\n2' & '[Price]'"_s},
        {u"[Price] + [NoField] + [MainID]"_s, u"2.5 + [NoField] + [MainID]"_s},
        {u"1 + 2"_s, u"1 + 2"_s},
    };
    for (const auto& each : ofGrid)
        EXPECT_EQ(SubstituteRecordValues(each.text, &grids.visits), each.result);
    EXPECT_EQ(SubstituteRecordValues(u"[City] & [Name]"_s, &form), u"'новый' & 'O''Neil'");
    // The form stands on another record until the new one is saved.
    form.isAdding = true;
    // City still comes from its box, but Name has no box and the row belongs to another record, so
    // its reference stays.
    EXPECT_EQ(SubstituteRecordValues(u"[City] & [Name]"_s, &form), u"'новый' & [Name]");
    // Without a current row, or without a view, the whole result is empty rather than the text
    // with its references left in.
    grids.visits.rows.MoveNext();
    EXPECT_EQ(SubstituteRecordValues(u"[Price]"_s, &grids.visits), QString());
    EXPECT_EQ(SubstituteRecordValues(u"[Price]"_s, nullptr), QString());
}

TEST_F(References, InAngleBracketsAreConstantsAndFields) {
    // The comparison signs in the first case must not be taken for references. An unknown name
    // becomes nothing, or NULL with forStoring. A field qualified by its table gives only the
    // first line of Notes, while the bare <Notes> gives both. With plainText, values outside
    // quotes lose their own quotes, as in O'Neil.doc, while inside quotes the quote in Clinic is
    // still doubled.
    const struct {
        QString text;
        FieldReferenceOptions options;
        QString result;
    } cases[] = {
        {u"SELECT * FROM t WHERE MainID = <MainID> AND a <> 1 AND b < 2 AND c > 3"_s,
         {},
         u"SELECT * FROM t WHERE MainID = 7 AND a <> 1 AND b < 2 AND c > 3"_s},
        {u"<Clinic> & <Notes> & <Xyz> & <ДАТА>"_s,
         {},
         u"'Мир''' & 'строка [Price]\r\n2' &  & <ДАТА>"_s},
        {u"<City>, <Born>"_s, {.context = &form}, u"'новый', NULL"_s},
        {u"<tblMain>.<City>, <qdfMain>.<Name>"_s, {.context = &form}, u"'новый', 'O''Neil'"_s},
        {u"<qdfVisits>.<Notes>, <tblGone>.<ID>"_s, {}, u"'строка [Price]', NULL"_s},
        {u"a = <Xyz>"_s, {.forStoring = true}, u"a = NULL"_s},
        {u"C:\\'<Clinic>'\\<Name>.doc"_s,
         {.context = &form, .plainText = true},
         u"C:\\'Мир''\\O'Neil.doc"_s},
        {u" "_s, {}, {}},
    };
    for (const auto& each : cases)
        EXPECT_EQ(ResolveFieldReferences(each.text, each.options), each.result);
}

TEST_F(References, InFileNamesTakeTheFirstLine) {
    // Joined by &, even the number 7 becomes a quoted text, while in a sum it stays a number. In
    // the third case the qualified references are replaced and the bare [Notes] stays.
    const Substitution cases[] = {
        {u"[Notes] & '_' & [MainID]"_s, u"'строка [Price]' & '_' & '7'"_s},
        {u"[MainID] + 1"_s, u"7 + 1"_s},
        {u"[Notes] & [tblVisits].[MainID] & [tblGone].[ID]"_s, u"[Notes] & '7' & NULL"_s},
        {u"[NoField] & [Notes]"_s, u"[NoField] & [Notes]"_s},
    };
    for (const auto& each : cases)
        EXPECT_EQ(ResolveRecordFieldReferences(each.text), each.result);
}

TEST_F(References, InRecordConditionsMayBeThePlainValue) {
    // A reference that is the whole text gives the raw value, without quotes or doubling: O'Neil.
    // As part of an expression the same field becomes the literal 'O''Neil'.
    const Substitution cases[] = {
        {u"[Name]"_s, u"O'Neil"_s},
        {u"[Paid]"_s, u"1"_s},
        {u"[NoField]"_s, u"[NoField]"_s},
        {u"[Name] & [Paid]"_s, u"'O''Neil' & 1"_s},
        {u"[2] + [Name]"_s, u"[2] + [Name]"_s},
        {u"5"_s, u"5"_s},
    };
    for (const auto& each : cases)
        EXPECT_EQ(SubstituteRecordsetValues(each.text, &form.rows), each.result);
}

TEST_F(References, MakeFormulasThatTheDatabaseComputes) {
    // Values come back as display text, so 2.5 * 7 gives 17,5 with a decimal comma. A prefix in
    // either language is dropped, and a prefix alone or a query that finds no row gives an empty
    // value without an error.
    const struct {
        QString formula;
        const RecordView* view;
        QString value;
    } cases[] = {
        {u"Формула: [Price]*[MainID]"_s, nullptr, u"17,5"_s},
        {u"[City] & '-' & [Name]"_s, &form, u"новый-O'Neil"_s},
        {u"(SELECT Max(Price) FROM tblVisits WHERE MainID = <MainID>)"_s, nullptr, u"2,5"_s},
        {u"SELECT Price FROM tblVisits WHERE ID = 99"_s, nullptr, {}},
        {u"[tblVisits].[Notes]"_s, &form, u"строка [Price]\r\n2"_s},
        {u"[tblVisits].[Price] * 2"_s, &form, u"5"_s},
        {u"5-3"_s, nullptr, u"2"_s},
        {u"AfterSubstrRev('C:\\Docs/a.doc', '/')"_s, nullptr, u"a.doc"_s},
        {u"FORMULA: "_s, nullptr, {}},
        {u"(SELECT COUNT(*) FROM tblUsers) + 1"_s, nullptr, u"4"_s},
    };
    for (const auto& each : cases) {
        const FormulaResult result = EvaluateFormula(each.formula, u"tblVisits"_s, {each.view});
        EXPECT_EQ(result.value, each.value) << each.formula.toStdString();
        EXPECT_EQ(result.error, QString()) << each.formula.toStdString();
    }
    // An empty table has no row to compute in.
    db.Con().Execute(u"DELETE FROM tblMain"_s);
    EXPECT_EQ(EvaluateFormula(u"2 * 3"_s, u"tblMain"_s).value, u"6");

    const QString wrong = u"[Price] * NoField"_s;
    EXPECT_FALSE(EvaluateFormula(wrong, u"tblVisits"_s).error.isEmpty());
    // Without an errorPrefix the failure is only returned. With one it is also shown as a status,
    // followed by the status that says ready.
    EXPECT_EQ(told.statuses.size() + told.boxes.size(), 0);
    EvaluateFormula(wrong, u"tblVisits"_s, {.errorPrefix = u"ОШИБКА В ИТОГАХ: "_s});
    EXPECT_TRUE(told.statuses.value(0).startsWith(u"ОШИБКА В ИТОГАХ: "));
    EXPECT_EQ(told.statuses.value(1), u"Готово");
}

TEST_F(References, AreCheckedBeforeAFormulaIsStored) {
    EXPECT_TRUE(CheckFieldFormula(u"formula: [Price] * 2"_s, u"tblVisits"_s, true));
    // With false as the last argument even a broken formula passes, but a blank one is still
    // refused, and without a message.
    EXPECT_TRUE(CheckFieldFormula(u"anything ("_s, u"tblSettings"_s, false));
    EXPECT_FALSE(CheckFieldFormula(u" "_s, u"tblVisits"_s, false));
    EXPECT_EQ(told.boxes.size(), 0);
    EXPECT_FALSE(CheckFieldFormula(u"[Price] * NoField"_s, u"tblVisits"_s, true));
    EXPECT_TRUE(told.boxes.value(0).startsWith(u"ОШИБКА В ФОРМУЛЕ: "));

    // Cleared so that the counts below cover only the calculated field checks.
    told.boxes.clear();
    EXPECT_TRUE(CheckCalcFieldFormula(u"Price * 2"_s, u"tblVisits"_s));
    EXPECT_TRUE(CheckCalcFieldFormula(u"NameCalc + 1"_s, u"tblMain"_s));
    EXPECT_EQ(told.boxes.size(), 0);
    // Only tblGone should be named as a missing table: mytblA has tbl inside a longer word, and
    // 'tblB' is a quoted text.
    EXPECT_FALSE(CheckCalcFieldFormula(
        u"(SELECT Max(Price) FROM tblVisits) + (SELECT x FROM tblGone) + mytblA + 'tblB'"_s,
        u"tblMain"_s));
    // ASSERT stops the test here, since the next line would index past the end if the second
    // message were absent.
    ASSERT_EQ(told.boxes.size(), 2);
    EXPECT_EQ(told.boxes[1], u"Таблица 'tblGone' в базе данных не найдена!");
}

// The record on screen holds the values of hidden fields too.
TEST_F(References, OfATypedFormulaFindNoHiddenField) {
    for (const QString& formula :
         {u"[tblVisits].[Notes]"_s, u"[tblVisits].[Notes] & '!'"_s, u"[Notes] & '!'"_s,
          u"<Notes> & '!'"_s, u"<tblVisits>.<Notes> & '!'"_s}) {
        SCOPED_TRACE(formula.toStdString());
        // The setting is stored while nobody is signed in. The user and the hidden field come
        // afterwards, and each pass has to start again without the user of the one before.
        db.SetNoUser();
        Set(u"tblMain.City.DefaultValue"_s, formula);
        db.SetUser({.id = 7, .role = CDb::userRole.toString()});
        db.SetPermissions({.fields = {{u"tblVisits"_s, u"Notes"_s, Permission::Hidden}}});
        const FormulaText stored = db.GetFormulaSetting(u"tblMain.City.DefaultValue"_s);
        // The parameter type turns a plain string into a FormulaText, so both calls below evaluate
        // the same words and differ only in where the text came from: the settings or a typed
        // string.
        const auto valueOf = [](const FormulaText& text) {
            return EvaluateFormula(text, u"tblVisits"_s).value;
        };
        EXPECT_TRUE(valueOf(stored).startsWith(u"строка"));
        EXPECT_FALSE(valueOf(formula).contains(u"строка"));
        db.SetPermissions({});
    }
}
