/*
 * Brings a database of an older version up to NewestDbVersion step by step and checks the
 * settings, tables and triggers that come out. UpgradeDbStructure starts from the stored
 * DbVersion, and after a failure that setting holds the last completed step, so the next call goes
 * on from there. OldDatabase imitates an early file, while the tests on Practice set DbVersion
 * themselves just below the step they want to see. Later tests also save records, to show that the
 * triggers installed by the upgrade really keep visits and conclusions in agreement.
 */
#include "db/upkeep/upgrade.h"

#include "db/messagelog.h"
#include "db/practice.h"
#include "db/records/saverecord.h"
#include "db/schema/indexes.h"
#include "db/settings/trigger.h"
#include "db/upkeep/visitpatients.h"

using namespace Qt::StringLiterals;

namespace {

/// A database as the first versions left it: names of settings repeat, formats are old.
struct OldDatabase : Practice {
    OldDatabase() {
        // The unique index has to go first, or the three spellings of Multiuser below could not be
        // stored side by side.
        db.Cat().DeleteIndex(u"tblSettings"_s, u"SettingName"_s);
        db.Con().Execute(u"ALTER TABLE tblVisits ADD COLUMN UserName TEXT(50) WITH COMP"_s);
        db.Con().Execute(u"ALTER TABLE tblMain ADD COLUMN UserName TEXT(50) WITH COMP"_s);
        for (const auto& [name, value] : std::initializer_list<std::pair<QString, QString>>{
                 {u"tblMain.UserName.DefaultValue"_s, u"Анна"_s},
                 {u"tblMain.City.Caption"_s, u"Город"_s},
                 {u"tblMain.City.LookupsTable"_s, u"tblCities"_s},
                 {u"tblMain.City.LookupsTableField"_s, u"Name"_s},
                 {u"tblVisits.Doctor.LookupsTable"_s, u"tblDoctors.FullName"_s},
                 {u"tblMain.TreeLevels"_s, u"1|Город|x|По возрастанию"_s},
                 {u"tblMain.SubTables"_s, u"tblVisits|Один-ко-многим|MainID|=|ID|"_s},
                 {u"2.tblMain.SubTables"_s, u"свои"_s},
                 {u"3.tblMain.SubTables"_s, {}},
                 {u"tblMain.Triggers"_s, u"FOR INSERT DO DELETE FROM tblVisits"_s},
                 {u"tblMain.Buttons"_s, u"Site|E-mail"_s},
                 {u"2.tblMain.ToolbarFullString"_s, u"A|B|C|D|1|"_s},
                 {u"RemindRools"_s, u"tblMain|Born|Раз в день|+7|A|B"_s},
                 {u"2.tblMain.GridColWidth"_s, u"430 900 1500"_s},
                 {u"2.tblMain.GridColOrder"_s, u"1 0"_s},
                 {u"2.tblMain.tblVisits.GridColWidth"_s, u"430 900"_s},
                 {u"1.Menu"_s, u"<Menu Name=\"mnuFileItems3\" Caption=\"-\" />"_s},
                 {u"2.RecordsPermissions"_s,
                  u"tblMain|City|Не содержит|50%*;Рж[еи]в;|NO\rtblMain|City|Начинается с|*|RO"_s},
                 {u"Multiuser"_s, {}},
                 {u"MULTIUSER"_s, u"1"_s},
                 {u"multiuser"_s, u"0"_s},
             })
            Insert(name, value);
    }

    // Writes straight to the table, so that repeated names stay repeated. Both values go into one
    // call of arg, which keeps a percent sign inside a value, as in 50%*, from being taken for a
    // placeholder. A value with an apostrophe would end the SQL text early.
    void Insert(const QString& name, const QString& value) {
        db.Con().Execute(
            u"INSERT INTO tblSettings (SettingName, SettingValue) VALUES ('%1', '%2')"_s.arg(
                name, value));
    }

    MessageLog told;
};

}  // namespace

TEST_F(OldDatabase, ReachesThePresentFormWithAllSettings) {
    EXPECT_TRUE(UpgradeDbStructure());
    EXPECT_EQ(told.errors, QStringList());
    EXPECT_TRUE(told.statuses.last().contains(QString::number(NewestDbVersion)));
    // Prefix 1 had no list of sub-tables and gets a copy of the shared one, while 2 keeps its own
    // and 3 its empty one. In the permissions, each pattern between semicolons is wrapped in
    // asterisks and a literal asterisk goes into brackets: 50%* becomes *50%[*]*, but Рж[еи]в
    // keeps its brackets. Widths listed by position get field names, 430 900 1500 turning into
    // ID=430 Born=900 Name=1500; the list for tblMain.tblVisits stays as it was. Of the three
    // spellings of Multiuser, holding nothing, 1 and 0, the 1 remains.
    const std::pair<QString, QString> settings[] = {
        {u"DbVersion"_s, QString::number(NewestDbVersion)},
        {u"tblMain.UserName.DefaultValue"_s, u"Анна"_s},
        {u"tblVisits.UserName.DefaultValue"_s, u"Текущий пользователь"_s},
        {u"tblUsers.UserName.DefaultValue"_s, {}},
        {u"tblMain.City.LookupsTable"_s, u"tblCities"_s},
        {u"tblMain.City.LookupsTableField"_s, u"Name"_s},
        {u"tblVisits.Doctor.LookupsTable"_s, u"tblDoctors"_s},
        {u"tblVisits.Doctor.LookupsTableField"_s, u"FullName"_s},
        {u"tblMain.TreeLevels"_s, u"City|Ascending|FromTable"_s},
        {u"tblMain.SubTables"_s, u"tblVisits|Один-ко-многим|MainID|=|ID||0"_s},
        {u"1.tblMain.SubTables"_s, u"tblVisits|Один-ко-многим|MainID|=|ID||0"_s},
        {u"2.tblMain.SubTables"_s, u"свои"_s},
        {u"3.tblMain.SubTables"_s, {}},
        {u"1.1.tblMain.SubTables"_s, {}},
        {u"tblMain.Buttons"_s, {}},
        {u"tblMain.LinkButtons"_s, u"Site=2 E-mail=3"_s},
        {u"2.tblMain.ToolbarFullString"_s, u"A|B|C|D|1|1|||"_s},
        {u"RemindRools"_s, u"1|tblMain|Born|=|NOW +7|A|B"_s},
        {u"tblUsers.UserPassword.Confidential"_s, u"1"_s},
        {u"2.tblMain.GridColWidth"_s, u"ID=430 Born=900 Name=1500"_s},
        {u"2.tblMain.GridColOrder"_s, u"Born=1 ID=2"_s},
        {u"2.tblMain.tblVisits.GridColWidth"_s, u"430 900"_s},
        {u"1.Menu"_s,
         u"mnuFileItems3|1|1|Очистить базу данных...|ClearDb|\r\nmnuFileItems4|||-||"_s},
        {u"2.RecordsPermissions"_s,
         u"tblMain|City|NOT LIKE|*50%[*]*;*Рж[еи]в*|NO\rtblMain|City|Начинается с|*|RO"_s},
        {u"Multiuser"_s, u"1"_s},
    };
    for (const auto& [name, value] : settings)
        EXPECT_EQ(Stored(name), value) << name.toStdString();
    // The bare SQL text of the trigger has been wrapped into the tagged form that later versions
    // read.
    EXPECT_TRUE(Stored(u"tblMain.Triggers"_s).contains(u"<OperationType>SQL</OperationType>"));
    // The index can be made again only after the repeated names have been merged into one.
    EXPECT_TRUE(HasUniqueIndex(u"tblSettings"_s, u"SettingName"_s));

    // A second call finds the newest version stored, returns false and reports no step.
    told.statuses.clear();
    EXPECT_FALSE(UpgradeDbStructure());
    EXPECT_EQ(told.statuses, QStringList());
}

TEST_F(OldDatabase, RecordsChangesAndTakesNewPasswordsAgain) {
    db.Con().Execute(u"ALTER TABLE tblUsers ADD COLUMN UserPassword TEXT(20)"_s);
    db.Con().Execute(u"UPDATE tblUsers SET UserPassword = '1234'"_s);
    // The history table is in its old form, without UserID; the step that adds the column is what
    // lets the change below be recorded with its user.
    db.Con().Execute(
        u"CREATE TABLE tblUpdatesHistory (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
        u"UpdateTime DATETIME, TableName TEXT(255), FieldName TEXT(255), OldValue TEXT(255), "
        u"NewValue TEXT(255), KeyFieldID INTEGER)"_s);
    EXPECT_TRUE(UpgradeDbStructure());
    EXPECT_EQ(told.errors, QStringList());

    db.SetUser({.id = 2, .role = CDb::administratorRole.toString()});
    db.SetUpdatesHistoryOn(true);
    // User 2 changes his own password. The history then names him, and the password of user 1 must
    // remain what it was.
    SaveRecord(u"tblUsers"_s, 2, {{u"UserPassword"_s, u"новый пароль"_s}});
    EXPECT_EQ(Value(u"SELECT UserID FROM tblUpdatesHistory"_s), 2);
    EXPECT_EQ(Value(u"SELECT UserPassword FROM tblUsers WHERE ID = 1"_s), u"1234"_s);
    db.SetUpdatesHistoryOn(false);
}

TEST_F(OldDatabase, TakesAStepThatFailedAgainAtTheNextOpening) {
    // The number is read from the start of the text, so 26abc counts as 26. The five statuses
    // expected below fit the steps 27 to 31.
    Insert(u"DbVersion"_s, u"26abc"_s);
    // LinkButtons is built up in several writes. Site=2 alone does not match the pattern, but the
    // update to Site=2 E-mail=3 does, so the step fails after part of its work is done.
    db.Con().File().Run(
        "CREATE TRIGGER Fault BEFORE UPDATE ON tblSettings WHEN NEW.SettingValue LIKE '%=2 "
        "E-mail%' "
        "BEGIN SELECT RAISE(ABORT, 'сбой'); END");
    EXPECT_FALSE(UpgradeDbStructure());
    EXPECT_EQ(told.errors, QStringList(u"UpgradeDbStructure version 32|сбой"_s));
    EXPECT_EQ(told.statuses.size(), 5);
    // The version stays at the last step that was completed, which is where the next opening goes
    // on.
    EXPECT_EQ(Stored(u"DbVersion"_s), u"31");
    EXPECT_EQ(Stored(u"tblMain.Buttons"_s), u"Site|E-mail");
    // Nothing is left of the half that went well.
    EXPECT_EQ(Stored(u"tblMain.LinkButtons"_s), QString());
    // The value must be gone for the program's own reading of settings too, and not just from the
    // table.
    EXPECT_EQ(db.GetLinkButton(u"tblMain"_s, u"Site"_s), 0);

    // With the cause removed, the call begins again with step 32 and goes on to the end.
    db.Con().File().Run("DROP TRIGGER Fault");
    EXPECT_TRUE(UpgradeDbStructure());
    EXPECT_EQ(Stored(u"DbVersion"_s), QString::number(NewestDbVersion));
    EXPECT_EQ(Stored(u"tblMain.LinkButtons"_s), u"Site=2 E-mail=3");
}

TEST_F(Practice, WithUniqueSettingNamesIsNotToldOfThatStep) {
    MessageLog told;
    // At 40 the next step is 41, but the index it would make is already there. The version still
    // moves on, and no status mentions the step.
    db.StoreOwnSetting(u"DbVersion"_s, u"40"_s);
    EXPECT_TRUE(UpgradeDbStructure());
    EXPECT_FALSE(told.statuses.join(u' ').contains(u"41"_s));
    EXPECT_EQ(Stored(u"DbVersion"_s), QString::number(NewestDbVersion));
}

TEST_F(Practice, WithVisitsLearnsToKeepTheirConclusionsWithTheirPatient) {
    MessageLog told;
    db.SetNoUser();
    // The user's own trigger is there to show that the upgrade adds to a list and does not replace
    // it.
    const Trigger own{.sql = u"UPDATE tblMain SET Paid = -1"_s};
    for (const QString& sql :
         {u"CREATE TABLE tblExams (ID AutoIncrement, PatientID INTEGER)"_s,
          u"CREATE TABLE tblConclusions (ID AutoIncrement, PatientID INTEGER, ExamID INTEGER)"_s,
          u"INSERT INTO tblMain (Name) VALUES ('Вера')"_s,
          u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s,
          u"INSERT INTO tblExams (PatientID) VALUES (1)"_s,
          u"INSERT INTO tblConclusions (PatientID, ExamID) VALUES (2, 1)"_s,
          u"INSERT INTO tblConclusions (PatientID, ExamID) VALUES (1, 1)"_s,
          u"INSERT INTO tblConclusions (PatientID) VALUES (2)"_s})
        db.Con().Execute(sql);
    // Вера is patient 1 and Анна patient 2, and exam 1 belongs to Вера. Conclusion 1 names Анна
    // and so contradicts its exam, conclusion 2 agrees, and conclusion 3 has no exam and can't
    // contradict anything.
    Set(u"tblExams.Triggers"_s, TriggersToText({own}));
    db.StoreOwnSetting(u"DbVersion"_s, u"41"_s);
    EXPECT_TRUE(UpgradeDbStructure());
    EXPECT_EQ(TriggersFromText(Stored(u"tblExams.Triggers"_s)),
              Triggers({own, conclusionsFollowTheirVisit}));

    // The second call must stay silent, since old contradictions are told of once.
    for (int i = 0; i < 2; ++i)
        TellOldContradictions();
    ASSERT_EQ(told.boxes.size(), 1);
    EXPECT_TRUE(told.boxes[0].contains(u"всего 1"_s));
    EXPECT_TRUE(told.boxes[0].contains(u"• Анна (осмотр: Вера)"_s)) << told.boxes[0].toStdString();
    // Which of the two patients is right can't be known here, so the user is told and the record
    // keeps its patient.
    EXPECT_EQ(Value(u"SELECT PatientID FROM tblConclusions WHERE ID = 1"_s), 2) << "corrected";

    // Moving the exam to patient 2 takes conclusion 2 along, which together with 1 and 3 makes
    // three for that patient.
    SaveRecord(u"tblExams"_s, 1, {{u"PatientID"_s, 2}});
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblConclusions WHERE PatientID = 2"_s), 3);
    // Conclusion 1 now has another patient than its exam and loses the link, so conclusion 2 is
    // the one left with exam 1.
    SaveRecord(u"tblConclusions"_s, 1, {{u"PatientID"_s, 1}});
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblConclusions WHERE ExamID = 1"_s), 1);
}

TEST_F(Practice, KeepsAVisitAndItsConclusionTogetherWhereEitherHasNoPatient) {
    const Trigger follow{.when = Trigger::When::FieldUpdate,
                         .field = u"PatientID"_s,
                         .sql =
                             u"UPDATE tblConclusions SET PatientID = <PatientID> WHERE ExamID = "
                             u"<ID>"_s};
    // This wording compares both patients as text, with NULL read as ''. For a conclusion without
    // a patient and an exam of patient 1 it compares '' with '1', finds a difference and clears
    // ExamID. The upgrade has to put the present wording in its place.
    const Trigger leave{
        .when = Trigger::When::FieldUpdate,
        .field = u"ExamID"_s,
        .sql =
            u"UPDATE tblConclusions SET ExamID = NULL WHERE ID = <ID> AND ExamID NOT "
            u"IN (SELECT ID FROM tblExams WHERE ID = <ExamID> AND PatientID & '' = "
            u"tblConclusions.PatientID & '')"_s};
    // With a condition added it is no longer the known text, so it counts as the user's own and
    // has to survive the upgrade word for word.
    const Trigger changed{.sql = leave.sql + u" AND ID > 5"_s};
    // The three column types give three ways of having no patient: NULL, 0 and an empty text.
    for (const QString& patient : {u"INTEGER"_s, u"INTEGER DEFAULT 0"_s, u"TEXT(9) DEFAULT ''"_s}) {
        for (const QString& sql :
             {u"CREATE TABLE tblExams (ID AutoIncrement, PatientID %1)"_s.arg(patient),
              u"CREATE TABLE tblConclusions (ID AutoIncrement, PatientID %1, ExamID INTEGER)"_s.arg(
                  patient),
              u"INSERT INTO tblExams (PatientID) VALUES (1)"_s,
              u"INSERT INTO tblExams (PatientID) VALUES (2)"_s})
            db.Con().Execute(sql);
        Set(u"qdfExams.Triggers"_s, TriggersToText({follow}));
        Set(u"tblConclusions.Triggers"_s, TriggersToText({leave, changed}));
        // Set back in each pass, because the previous one has already raised it to the newest
        // version.
        db.StoreOwnSetting(u"DbVersion"_s, u"44"_s);
        EXPECT_TRUE(UpgradeDbStructure());
        EXPECT_EQ(TriggersFromText(Stored(u"tblConclusions.Triggers"_s)),
                  Triggers({conclusionLeavesForeignVisit.back(), changed}));

        // The operator & reads NULL as an empty text. Without a patient the result is therefore '
        // 1' or '0 1', depending on the column, which is why the first check looks at the end
        // alone.
        const auto conclusion = [&] {
            return Value(u"SELECT PatientID & ' ' & ExamID FROM tblConclusions"_s).toString();
        };
        // The conclusion has no patient and the exam has patient 1. That is no contradiction, so
        // the link to the exam must hold.
        SaveRecord(u"tblConclusions"_s, {}, {{u"ExamID"_s, 1}});
        EXPECT_TRUE(conclusion().endsWith(u" 1"_s)) << conclusion().toStdString();
        EXPECT_EQ(ContradictingConclusions(), QStringList());
        // Once the exam moves to patient 2, the conclusion without a patient takes him over as
        // well.
        SaveRecord(u"tblExams"_s, 1, {{u"PatientID"_s, 2}});
        EXPECT_EQ(conclusion(), u"2 1"_s);
        // The other direction differs: an exam that loses its patient must not empty the
        // conclusion, which keeps patient 2 and its link.
        SaveRecord(u"tblExams"_s, 1, {{u"PatientID"_s, {}}});
        EXPECT_EQ(conclusion(), u"2 1"_s) << "its patient lost it";
        EXPECT_EQ(ContradictingConclusions(), QStringList());
        // The next pass creates both tables again with another type of PatientID.
        db.Con().Execute(u"DROP TABLE tblExams"_s);
        db.Con().Execute(u"DROP TABLE tblConclusions"_s);
    }
}

TEST_F(Practice, IsToldOfConclusionsThatHoldNoNumberOfAPatient) {
    // All three conclusions belong to the exam of patient 1. The empty text counts as no patient
    // and '1' equals the number, so 'нет карты' alone contradicts. There is no name to find for
    // it, and the list shows the number of the record instead.
    for (const QString& sql :
         {u"CREATE TABLE tblExams (ID AutoIncrement, PatientID INTEGER)"_s,
          u"CREATE TABLE tblConclusions (ID AutoIncrement, PatientID TEXT(50), ExamID INTEGER)"_s,
          u"INSERT INTO tblMain (Name) VALUES ('Вера')"_s,
          u"INSERT INTO tblExams (PatientID) VALUES (1)"_s,
          u"INSERT INTO tblConclusions (PatientID, ExamID) VALUES ('', 1)"_s,
          u"INSERT INTO tblConclusions (PatientID, ExamID) VALUES ('нет карты', 1)"_s,
          u"INSERT INTO tblConclusions (PatientID, ExamID) VALUES ('1', 1)"_s})
        db.Con().Execute(sql);
    EXPECT_EQ(ContradictingConclusions(), QStringList(u"• № 2 (осмотр: Вера)"_s));
}
