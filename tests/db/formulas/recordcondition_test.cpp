#include "db/formulas/recordcondition.h"

#include "db/currenterror.h"
#include "db/practice.h"
#include "db/statements.h"
#include "util/values/clock.h"
#include "util/values/date.h"

using namespace Qt::StringLiterals;

namespace {

struct RecordConditionTest : Practice {
    RecordConditionTest() {
        db.Con().Execute(u"ALTER TABLE tblMain ADD COLUMN Weight DOUBLE"_s);
        db.Con().Execute(u"ALTER TABLE tblMain ADD COLUMN Visits INTEGER"_s);
        db.Con().Execute(
            u"INSERT INTO tblMain (Born, Name, City, Paid, Weight, Visits) VALUES "
            "(#2026-03-10 12:00#, 'Анна', 'SELECT 1 FROM tblGone', 1, 2.3, 4)"_s);
        Require(OpenRecordset(rows, u"SELECT * FROM qdfMain"_s));
    }

    Recordset rows;
};

}  // namespace

TEST_F(RecordConditionTest, ComparesWithWhatTheRuleMeans) {
    const Values::ClockForTests clock(Values::MakeDate(2026, 3, 12, 9, 30));
    const struct {
        const char* what;
        QString field;
        QString op;
        QString value;
        bool isMet;
    } cases[] = {
        {"letter case", u"Name"_s, u" = "_s, u"анна"_s, true},
        {"alternatives", u"Name"_s, u"="_s, u"Борис;Анна"_s, true},
        {"before this moment", u"Born"_s, u"<"_s, u"NOW"_s, true},
        {"before yesterday's moment", u"Born"_s, u"<"_s, u"NOW - 1"_s, true},
        {"two days are not over", u"Born"_s, u"<"_s, u"NOW - 2"_s, false},
        {"a span from the record", u"Born"_s, u"<"_s, u"NOW - [Visits]"_s, false},
        {"yes", u"Paid"_s, u"="_s, u"Да"_s, true},
        {"true", u"Paid"_s, u"="_s, u"True"_s, true},
        {"no", u"Paid"_s, u"="_s, u"0"_s, false},
        {"another field", u"ID"_s, u"<"_s, u"[Visits]"_s, true},
        {"a field of whole numbers", u"Visits"_s, u"="_s, u"3,5"_s, true},
        {"a fraction stays one", u"Weight"_s, u">"_s, u"2,5"_s, false},
        {"an empty number is 0", u"Weight"_s, u">"_s, {}, true},
        {"a query", u"ID"_s, u"="_s, u"SELECT MAX(ID) FROM tblMain"_s, true},
        {"a query in brackets", u"ID"_s, u"="_s, u"(SELECT MAX(ID) FROM tblMain)"_s, true},
        {"whether there is one", u"Paid"_s, u"="_s, u"EXISTS (SELECT ID FROM tblMain)"_s, true},
        {"a word that only begins so", u"Name"_s, u"<>"_s, u"Selected"_s, true},
        {"a field that is gone", u"Phone"_s, u"<>"_s, u"1"_s, false},
        {"a query that fails", u"Name"_s, u"<>"_s, u"SELECT Gone FROM tblMain"_s, false},
    };
    for (const auto& each : cases)
        EXPECT_EQ(TestRecordCondition(rows, each.field, each.op, each.value), each.isMet)
            << each.what;
}

TEST_F(RecordConditionTest, NeverRunsWhatStandsInTheRecord) {
    EXPECT_TRUE(TestRecordCondition(rows, u"City"_s, u"Начинается с"_s, u"Sel"_s));
    db.Con().Execute(u"ALTER TABLE tblMain ADD COLUMN Code INTEGER"_s);
    db.Con().Execute(u"UPDATE tblMain SET City = 'SELECT 7', Code = 7"_s);
    Require(OpenRecordset(rows, u"SELECT * FROM tblMain"_s));
    EXPECT_FALSE(TestRecordCondition(rows, u"Code"_s, u"="_s, u"[City]"_s));
}

TEST_F(RecordConditionTest, WithoutARecordNumbersAreZero) {
    Require(OpenRecordset(rows, u"SELECT * FROM tblMain WHERE ID = 0"_s));
    EXPECT_TRUE(TestRecordCondition(rows, u"Weight"_s, u"="_s, u"0"_s));
    EXPECT_FALSE(TestRecordCondition(rows, u"Name"_s, u"="_s, u"Анна"_s));
}
