/*
 * Builds the demonstration database and checks it as a user and the field designer would meet it.
 * The fixture freezes the clock, makes the file once for the suite, and opens it through the
 * shared CDb before a test and closes it after. Two tests outside the fixture make files of their
 * own, to try failures and to compare two runs. The others hold settings, views and rows against
 * each other: a setting must name existing tables and fields, a view must keep the rows of its
 * base table, and the rows must look like a plausible practice.
 */
#include "demo/demodatabase.h"

#include "data/recordset.h"
#include "db/cdb.h"
#include "db/fakeview.h"
#include "db/formulas/fielddefaults.h"
#include "db/formulas/filters.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/upkeep/upgrade.h"
#include "sql/fieldtypes.h"
#include "sql/filters/matchesfilter.h"
#include "sql/text/fieldnames.h"
#include "sql/text/selectlist.h"
#include "util/product.h"
#include "util/values/clock.h"
#include "util/values/date.h"
#include "util/values_print.h"

#include <QDir>
#include <QElapsedTimer>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// The test for debtors writes out the month before this date, February 2025, so the two must be
// changed together.
const QDateTime wednesday = Values::MakeDate(2025, 3, 5, 9, 30);

/// Made once and then only read.
struct DemoDatabase : testing::Test {
    static void SetUpTestSuite() {
        // The clock has to stand still before the database is made, because its rows depend on the
        // day. It stays so until the suite ends, as rules with NOW and queries with Date() are
        // evaluated later.
        clock.emplace(wednesday);
        folder.emplace();
        MakeDemoDatabase(Path());
    }
    static void TearDownTestSuite() {
        // Deletes the folder with the database in it. By then the last fixture object has closed
        // its connection to the file.
        folder.reset();
        clock.reset();
    }

    DemoDatabase() { db.Con().Open(Path()); }
    ~DemoDatabase() override { db.Con().Close(); }

    // Dereferences the folder, so it may be called only between the set-up and the tear-down of
    // the suite.
    static QString Path() { return folder->filePath(u"DemoDatabase.mdb"_s); }

    /// Each row as one text.
    static QStringList Rows(const QString& sql, Connection& connection) {
        Recordset rows;
        rows.Open(sql, connection, Recordset::ForwardOnly);
        QStringList texts;
        for (; !rows.Eof(); rows.MoveNext()) {
            QStringList values;
            // Values are joined with a bar and not escaped, which is enough for comparing rows but
            // not for taking them apart again.
            for (int i = 0; i < rows.FieldCount(); ++i)
                values += VarToText(rows.Fields(i).Value());
            texts += values.join(u'|');
        }
        return texts;
    }
    QStringList Rows(const QString& sql) { return Rows(sql, db.Con()); }
    int Count(const QString& from) {
        return db.Con().QueryValue(u"SELECT COUNT(*) FROM "_s + from).toInt();
    }
    // An empty setting gives a list with one empty entry, not an empty list, so loops over it run
    // once and find no parts to index.
    QStringList Setting(const QString& name) { return db.GetOwnSetting(name).split(u'\r'); }

    static inline std::optional<Values::ClockForTests> clock;
    static inline std::optional<QTemporaryDir> folder;
    CDb& db = CDb::Instance();
};

const QStringList views = {u"qdfMain"_s, u"qdfExams"_s, u"qdfConclusions"_s};

}  // namespace

TEST(MakingTheDemoDatabase, LeavesItWholeOrNothing) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"База.mdb"_s);
    MakeDemoDatabase(path);
    // Hidden entries are listed too, so a temporary file left beside the database would make this
    // fail.
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
              QStringList(u"База.mdb"_s));

    // Empties the database to zero bytes. If the second call wrote anything over an existing file,
    // the size would no longer be 0.
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly | QIODevice::Truncate));
    file.close();
    MakeDemoDatabase(path);
    EXPECT_EQ(file.size(), 0) << "a file that is there stays";

    // The parent folder does not exist: the call must throw, and must not create the folder on the
    // way.
    EXPECT_ANY_THROW(MakeDemoDatabase(folder.filePath(u"нет/База.mdb"_s)));
    EXPECT_FALSE(QFileInfo::exists(folder.filePath(u"нет"_s)));
}

TEST(MakingTheDemoDatabase, GivesTheSameRowsOnOneDay) {
    // This test has no fixture, so it needs its own frozen clock; midnight between the two runs
    // could otherwise change the rows.
    const Values::ClockForTests clock(wednesday);
    const QTemporaryDir folder;
    QStringList contents[2];
    for (QStringList& content : contents) {
        // The distance from the start of the array is the index, so the files are named 0.mdb and
        // 1.mdb.
        const QString path = folder.filePath(u"%1.mdb"_s.arg(&content - contents));
        MakeDemoDatabase(path);
        Connection connection;
        connection.Open(path);
        for (const CatalogueTable& table : Catalogue(connection).Tables())
            if (table.type == u"TABLE")
                content += DemoDatabase::Rows(u"SELECT * FROM ["_s + table.name + u']', connection);
    }
    // Two empty lists would be equal as well, so the comparison below means something only with
    // this floor.
    EXPECT_GT(contents[0].size(), 4000);
    EXPECT_EQ(contents[0], contents[1]);
}

TEST_F(DemoDatabase, BelongsToThisProgramAndNeedsNoUpgrade) {
    EXPECT_EQ(db.GetOwnSetting(u"AppTitle"_s), ApplicationName);
    EXPECT_EQ(db.GetOwnSetting(u"DbVersion"_s), QString::number(NewestDbVersion));
    EXPECT_EQ(db.GetOwnSetting(u"1.VisibleTabs"_s), u"qdfMain|1~qdfExams|1~qdfConclusions|1");
    EXPECT_FALSE(TableExists(u"tblUsers"_s));
    // The name differs from DbVersion in case alone. The insert must fail, or one setting could
    // exist twice with different values.
    EXPECT_ANY_THROW(db.Con().Execute(
        u"INSERT INTO tblSettings (SettingName, SettingValue) VALUES ('dbversion', '1')"_s));
}

TEST_F(DemoDatabase, KeepsToTheRulesForTablesAndFields) {
    for (const CatalogueTable& table : db.Cat().Tables()) {
        if (table.type == u"SYSTEM TABLE")
            continue;
        SCOPED_TRACE(table.name.toStdString());
        // A table that links two others has both names joined by an underscore, as in
        // tblMain_tblDiagnoses, and need not begin with an ID.
        const bool isLinkTable = table.name.contains(u'_');
        const std::vector<FieldShape> fields = FieldsOf(table.name);
        EXPECT_TRUE(fields.front().name == u"ID" || isLinkTable || table.name == u"tblSettings");
        for (const FieldShape& field : fields) {
            const auto finding = CheckFieldName(field.name, {}, IsCalcField(field.name));
            EXPECT_FALSE(finding) << finding->text.toStdString();
        }
        if (table.type != u"TABLE")
            continue;
        for (const SchemaColumn& column : db.Cat().Columns(table.name)) {
            // Being one part of a unique index over several columns counts as well.
            const bool isUnique =
                std::ranges::any_of(db.Cat().Indexes(table.name), [&](const CatalogueIndex& index) {
                    return index.unique && index.columns.contains(column.name);
                });
            if (column.counter)
                continue;
            SCOPED_TRACE(column.name.toStdString());
            // Plain text and yes/no columns refuse NULL and therefore need a default. A unique
            // text column must allow NULL instead, because two records left blank would clash over
            // the same empty text, while NULLs do not clash. A number or a date is nullable and
            // has no default.
            const bool isAlwaysFilled =
                (Ado::IsText(column.type) && !isUnique) || column.type == Ado::Boolean;
            EXPECT_EQ(column.nullable, !isAlwaysFilled);
            EXPECT_EQ(column.defaultValue.isEmpty(), !isAlwaysFilled);
        }
    }
}

TEST_F(DemoDatabase, HasNoSettingForWhatIsNotThere) {
    for (const auto& [name, value] : db.Settings()) {
        SCOPED_TRACE((name + u" = "_s + value).toStdString());
        // The leading 1 is dropped, so "1.qdfMain.Filters" becomes qdfMain and Filters. A name
        // with one part, such as AppTitle, belongs to no table and is passed over.
        QStringList parts = name.split(u'.');
        if (parts.front() == u"1")
            parts.removeFirst();
        if (parts.size() < 2)
            continue;
        const QString table = parts.front();
        const QString key = parts.back();
        EXPECT_TRUE(TableExists(table));
        // With three parts the middle one may be a field, another table, or one of the fixed words
        // for filters and exports.
        EXPECT_TRUE(parts.size() == 2 || FieldExistsInTable(table, parts[1]) ||
                    TableExists(parts[1]) || parts[1] == u"Filters" ||
                    parts[1].startsWith(u"ExportTo"));
        // Cutting the five letters of "Field" off "LookupsTableField" gives the name of the sister
        // setting that holds the table, and the value must be a field of that table.
        EXPECT_TRUE(key != u"LookupsTableField" ||
                    FieldExistsInTable(db.GetOwnSetting(name.chopped(5)), value));

        for (const QString& row : value.split(u'\r')) {
            const QStringList fields = row.split(u'|');
            // Tells which part of a row names a field of this table. Totals and ColorizeRools
            // store captions, which are first turned into field names; TreeLevels and SubTables
            // store the name itself. For any other key the answer is ID, so the check below then
            // asks just for that field.
            const auto named = [&] {
                if (key == u"Totals" || key == u"ColorizeRools")
                    return db.GetFieldByCaption(table, fields[key == u"Totals" ? 0 : 2]);
                return key == u"TreeLevels" ? fields[0] : key == u"SubTables" ? fields[4] : u"ID"_s;
            };
            EXPECT_TRUE(FieldExistsInTable(table, named()));
            // A row such as "tblVisits|Один-ко-многим|MainID|=|ID" has the child table in part 0,
            // its field in part 2 and this table's field in part 4. The key is tested first, so
            // shorter rows of other settings are not indexed here.
            EXPECT_TRUE(key != u"SubTables" || FieldExistsInTable(fields[0], fields[2]));
        }
    }
}

TEST_F(DemoDatabase, CallsTheThreeTabsByTheirNames) {
    EXPECT_EQ(db.GetTableByCaption(u"Пациенты"_s), u"qdfMain");
    EXPECT_EQ(db.GetTableByCaption(u"Осмотры"_s), u"qdfExams");
    EXPECT_EQ(db.GetTableByCaption(u"Заключения"_s), u"qdfConclusions");
    for (const QString& view : views) {
        QStringList captions;
        for (const FieldShape& field : FieldsOf(view))
            captions += db.GetFieldCaption(view, field.name);
        EXPECT_FALSE(captions.contains(QString())) << view.toStdString();
        // removeDuplicates returns how many entries it took out. Captions must differ within a
        // view, because colour rules and totals find their field by caption.
        EXPECT_EQ(captions.removeDuplicates(), 0) << view.toStdString();
    }
}

TEST_F(DemoDatabase, ShowsItsViewsAtOnce) {
    for (const QString& view : views) {
        QElapsedTimer timer;
        timer.start();
        const QString sort = db.GetOwnSetting(u"1."_s + view + u".GridSort"_s);
        // Rows reads to the last record, so the time measured covers fetching everything and not
        // just the first page.
        const QStringList rows = Rows(u"SELECT * FROM [%1] ORDER BY %2"_s.arg(view, sort));
        EXPECT_LT(timer.elapsed(), 1000) << view.toStdString();
        // A join in the view that dropped or doubled records would make these numbers differ.
        EXPECT_EQ(rows.size(), Count(GetBaseTable(view)));
    }
}

/// What the field designer finds in a view must be what its settings say.
TEST_F(DemoDatabase, CalculatesAndJoinsAsTheDesignerWould) {
    for (const QString& view : views) {
        const QString sql = db.Cat().ViewText(view);
        for (const FieldShape& field : FieldsOf(view)) {
            if (!IsCalcField(field.name))
                continue;
            SCOPED_TRACE(field.name.toStdString());
            const QString formula = db.GetFieldFormula(view, field.name);
            const ViewFieldSource source = GetViewFieldSource(sql, field.name);
            // A field taken from another table is described by its keys, so both ends of the join
            // must exist. Any other calculated field must have a formula that stands word for word
            // in the text of the view.
            if (source) {
                EXPECT_TRUE(FieldExistsInTable(view, source.foreignKey));
                EXPECT_TRUE(FieldExistsInTable(source.otherTable, source.otherTableField));
                continue;
            }
            EXPECT_TRUE(!formula.isEmpty() && sql.contains(formula));
            // The view is made anew from formulas and table alone when a field is added.
            EXPECT_NO_THROW(
                db.Con().Describe(u"SELECT (%1) FROM %2"_s.arg(formula, GetBaseTable(view))));
        }
    }
}

TEST_F(DemoDatabase, FindsRowsForEveryColourRuleAndBranch) {
    for (const QString& view : views) {
        for (const QString& row : Setting(view + u".ColorizeRools"_s)) {
            const QStringList rule = row.split(u'|');
            const FieldShape field = GetFieldType(view, db.GetFieldByCaption(view, rule[2]));
            // Part 4 is the value to compare with. NOW is replaced by the frozen time as a date,
            // since as plain text it could not be compared with dates.
            const QVariant wanted = rule[4] == u"NOW" ? QVariant(Values::Now()) : rule[4];
            Recordset rows;
            rows.Open(u"SELECT %1 FROM %2"_s.arg(field.name, view), db.Con());
            int matches = 0;
            for (; !rows.Eof(); rows.MoveNext())
                matches += MatchesFilter(rows.Fields(0).Value(), rule[3], wanted,
                                         {field.name, field.type});
            EXPECT_GT(matches, 0) << row.toStdString();
            // A colour on too many rows marks nothing. The division is whole: of 280 rows, 280 / 3
            // = 93, so at most 92 may match.
            EXPECT_LT(matches, rows.RecordCount() / 3) << row.toStdString();
        }
        for (const QString& level : Setting(view + u".TreeLevels"_s)) {
            const FieldShape field = GetFieldType(view, level.section(u'|', 0, 0));
            // Adds up the rows under the distinct values of the level. The sum equals the size of
            // the view when each row falls under one branch; a condition that missed blank values
            // would leave it short, and one that overlapped another would make it too large.
            int found = 0;
            for (const QString& branch :
                 Rows(u"SELECT DISTINCT %1 FROM %2"_s.arg(field.name, view)))
                found += Count(view + u" WHERE "_s +
                               FilterCondition({.name = field.name,
                                                .type = field.type,
                                                .columns = GetTableFieldNames(view)},
                                               u"="_s, branch, {.splitAlternatives = true}));
            EXPECT_EQ(found, Count(view)) << level.toStdString();
        }
    }
}

TEST_F(DemoDatabase, HasFiltersReadyThatHideNobodyAndFindTheDebtors) {
    // Counts the rows that the stored filters let through. With false the rows of the filter keep
    // their stored state; with true all of them are switched on.
    const auto found = [&](const QString& view, bool switchedOn) {
        std::vector<FilterRow> rows =
            FilterRowsFromText(db.GetOwnSetting(u"1."_s + view + u".Filters"_s));
        for (FilterRow& row : rows)
            row.turnOn |= switchedOn;
        const QString where = *JoinFilterRows(
            rows, [&](const FilterRow& row) { return BuildFilterCondition(row, view, {}, true); });
        return Count(where.isEmpty() ? view : view + u" WHERE "_s + where);
    };
    for (const QString& view : views)
        EXPECT_EQ(found(view, false), Count(view));
    // The end of the range is the first day of the next month, excluded, so examinations at any
    // hour of 28 February are counted.
    const int debts = Count(
        u"tblExams WHERE NOT Paid AND ExamDate >= #2025-02-01# AND ExamDate < #2025-03-01#"_s);
    // Without a debtor the comparison below would hold for a filter that finds nothing.
    EXPECT_GT(debts, 0);
    EXPECT_EQ(found(u"qdfExams"_s, true), debts);
}

TEST_F(DemoDatabase, IsAPracticeWithPatientsAndThreeYearsOfWork) {
    // Each case is a count with inclusive limits. Limits of 0 and 0 describe something that must
    // not occur at all, so those conditions select the faulty rows. In the one for patronymics two
    // truth values are compared, which catches men with a woman's patronymic as well as the
    // reverse.
    const struct {
        const char* what;
        // Follows "SELECT COUNT(*) FROM" as it stands, so it may carry joins, a WHERE or a whole
        // subquery with an alias.
        QString from;
        int least;
        int most;
    } cases[] = {
        {"patients", u"tblMain"_s, 280, 280},
        {"examinations", u"tblExams"_s, 1800, 2300},
        {"conclusions", u"tblConclusions"_s, 1200, 2300},
        {"photographs", u"tblMain WHERE PhotoPic IS NOT NULL"_s, 10, 40},
        {"patients never examined", u"qdfMain WHERE LastVisitCalc IS NULL"_s, 0, 0},
        {"patients without a name",
         u"tblMain WHERE LastName = '' OR FirstName = '' OR MiddleName = ''"_s, 0, 0},
        {"women with a man's patronymic",
         u"tblMain WHERE (Gender = 'женский') <> (MiddleName LIKE '%на')"_s, 0, 0},
        {"younger than one or older than ninety", u"qdfMain WHERE AgeCalc NOT BETWEEN 1 AND 90"_s,
         0, 0},
        {"hypertension of the young",
         u"(tblMain_tblDiagnoses INNER JOIN qdfMain ON MainTableID = qdfMain.ID) INNER JOIN "
         u"tblDiagnoses ON BoundID = tblDiagnoses.ID WHERE IcdCode = 'I10' AND AgeCalc < 40"_s,
         0, 0},
        {"towns outside the list", u"tblMain WHERE City NOT IN (SELECT CityName FROM tblCities)"_s,
         0, 0},
        {"examinations of nobody", u"qdfExams WHERE PatientNameCalc IS NULL"_s, 0, 0},
        {"examinations of no kind or doctor",
         u"qdfExams WHERE ExamNameCalc IS NULL OR DoctorNameCalc IS NULL"_s, 0, 0},
        {"conclusions of nobody or nothing",
         u"qdfConclusions WHERE PatientNameCalc IS NULL OR DiagnosisNameCalc IS NULL"_s, 0, 0},
        {"conclusions of another patient's examination",
         u"tblConclusions AS C LEFT JOIN tblExams AS E ON C.ExamID = E.ID WHERE E.ID IS NULL OR "
         u"E.PatientID <> C.PatientID"_s,
         0, 0},
        {"examinations on days off, or not yet",
         u"tblExams WHERE Weekday(ExamDate) IN (1, 7) OR ExamDate >= Date()"_s, 0, 0},
        {"two patients at one doctor's",
         u"(SELECT DoctorID FROM tblExams GROUP BY DoctorID, ExamDate HAVING COUNT(*) > 1) AS T"_s,
         0, 0},
        {"texts with a choice left in them",
         u"tblConclusions WHERE ConclusionText & Advice LIKE '%[{}<>|]%'"_s, 0, 0},
        {"short conclusions", u"tblConclusions WHERE LEN(ConclusionText) < 60"_s, 0, 0},
    };
    for (const auto& each : cases) {
        const int count = Count(each.from);
        EXPECT_TRUE(each.least <= count && count <= each.most) << each.what << ": " << count;
    }
    // Winter must be busier than summer by more than a quarter: with 400 examinations in summer,
    // 400 * 5 / 4 = 500, so winter needs at least 501.
    EXPECT_GT(Count(u"tblExams WHERE Month(ExamDate) IN (12, 1, 2)"_s),
              Count(u"tblExams WHERE Month(ExamDate) IN (6, 7, 8)"_s) * 5 / 4);
}

TEST_F(DemoDatabase, HasSmallPhotographs) {
    Recordset rows;
    rows.Open(u"SELECT PhotoPic FROM tblMain WHERE PhotoPic IS NOT NULL"_s, db.Con());
    // The loop would pass with no photographs at all; that there are at least 10 is checked among
    // the counts of the practice.
    for (; !rows.Eof(); rows.MoveNext()) {
        const QByteArray photo = rows.Fields(0).Value().toByteArray();
        EXPECT_TRUE(photo.startsWith("\xff\xd8\xff"));
        EXPECT_LT(photo.size(), 20'000);
    }
}

TEST_F(DemoDatabase, FillsInWhatFollowsFromAChoice) {
    const struct {
        QString table, chosen, key, field, expected;
    } cases[] = {
        {u"qdfConclusions"_s, u"ExamID"_s, u"7"_s, u"PatientID"_s,
         u"SELECT PatientID FROM tblExams WHERE ID = 7"_s},
        {u"qdfExams"_s, u"ExamTypeID"_s, u"2"_s, u"Price"_s,
         u"SELECT Price FROM tblExamTypes WHERE ID = 2"_s},
    };
    for (const auto& each : cases) {
        FakeView record;
        record.table = each.table;
        const auto filledIn = [&](const QVariant& key) {
            record.boxes = {{.dataField = each.chosen, .value = key, .type = Ado::Integer}};
            return GetDefaultValue(each.table, each.field, &record);
        };
        // Comparing lists also requires that the query finds exactly one row.
        EXPECT_EQ(QStringList(filledIn(each.key.toInt())), Rows(each.expected));
        // With no key chosen yet the default must be an empty text, not an error.
        EXPECT_EQ(filledIn({}), u"");
    }
}
