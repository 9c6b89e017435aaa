#include "db/messagelog.h"
#include "db/practice.h"
#include "db/records/saverecord.h"
#include "db/settings/reportsettings.h"
#include "db/settings/subtabledefinition.h"
#include "db/upkeep/upgrade.h"
#include "demo/demodatabase.h"
#include "reports/model/reportstorage.h"
#include "reports/writers/reportrun.h"
#include "util/files/operations.h"
#include "util/files/paths.h"
#include "util/values/clock.h"
#include "util/values/value.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

using Settings = QMap<QString, QString>;

/// How versions before this one stored some of the settings.
struct OlderForm {
    int until;
    void (*write)(CDb& db, Settings& settings);
};

void Replace(Settings& settings, const char* names, const char* pattern, const QString& by) {
    for (auto setting = settings.begin(); setting != settings.end(); ++setting)
        if (QRegularExpression(QLatin1StringView(names)).match(setting.key()).hasMatch())
            setting->replace(QRegularExpression(QString::fromUtf8(pattern)), by);
}

const OlderForm olderForms[] = {
    {44,
     [](CDb&, Settings& settings) {
         Replace(settings, R"(^1\.[^.]+\.GridCol(Width|Visible)$)", R"([^ =]+=)", {});
         // Only the names of the ticked fields.
         Replace(settings, "^Report", R"((?<=[>;])[^<>;|]*\|0(;|(?=<)))", {});
         Replace(settings, "^Report", R"(\|1(?=[;<]))", {});
     }},
    {36, [](CDb&, Settings& settings) { Replace(settings, "SubTables$", R"(\|0(?=\r|$))", {}); }},
    {31,
     [](CDb&, Settings& settings) {
         Replace(settings, "Triggers$", R"(<OperationType>SQL</OperationType>\r\n)", {});
     }},
    {28,
     [](CDb& db, Settings& settings) {
         for (auto setting = settings.begin(); setting != settings.end(); ++setting) {
             if (!setting.key().endsWith(u".TreeLevels"))
                 continue;
             QStringList levels;
             for (const QString& level : setting->split(u'\r'))
                 levels += u"1|%1||По возрастанию"_s.arg(db.GetFieldCaption(
                     setting.key().section(u'.', 0, 0), level.section(u'|', 0, 0)));
             *setting = levels.join(u'\r');
         }
     }},
    {26,
     [](CDb&, Settings& settings) {
         for (const QString& name : settings.keys())
             if (name.endsWith(u".LookupsTable") && settings.contains(name + u"Field"_s))
                 settings[name] += u'.' + settings.take(name + u"Field"_s);
     }},
};

struct OldVersions : Practice {
    OldVersions() {
        db.Con().Close();
        MakeDemoDatabase(demo);
        Open(demo);
        Set(u"qdfExams.Triggers"_s,
            u"<?xml version=\"1.0\" encoding=\"cp1251\"?>\r\n<Trigger>\r\n<TurnOn>True</TurnOn>\r\n"
            u"<When>WhenInsert</When>\r\n<Field></Field>\r\n<OperationType>SQL</OperationType>\r\n"
            u"<Sql>UPDATE tblMain SET Remarks = 'был' WHERE ID = <PatientID></Sql>\r\n</Trigger>"_s);
    }

    void Open(const QString& file) {
        db.Con().Close();
        db.Con().Open(file);
        db.SetNoUser();
        db.RefreshDictionary();
    }

    Settings ReadSettings() {
        Settings settings;
        Recordset rows;
        rows.Open(u"SELECT SettingName, SettingValue FROM tblSettings"_s, db.Con(),
                  Recordset::Static);
        for (; !rows.Eof(); rows.MoveNext())
            settings[rows.Fields(0).Value().toString()] = rows.Fields(1).Value().toString();
        return settings;
    }

    /// Makes of the demonstration what a version left, with formulas as its help taught them.
    void WriteAsVersion(int version) {
        Settings settings = ReadSettings();
        for (const OlderForm& form : olderForms)
            if (version < form.until)
                form.write(db, settings);
        Replace(settings, "Triggers$", "WHERE ID",
                u"WHERE Yes = Not No AND InStrRev('а', 'б') = 0 AND [tblMain]![ID]"_s);
        settings[u"DbVersion"_s] = QString::number(version);
        Transaction transaction(db.Con());
        db.Con().Execute(u"DELETE FROM tblSettings"_s);
        for (auto setting = settings.cbegin(); setting != settings.cend(); ++setting)
            db.StoreOwnSetting(setting.key(), setting.value());
        for (const QString& view : views) {
            QString text = db.Cat().ViewText(view);
            text.replace(u"Trim([LastName] & ' ' & [FirstName] & ' ' & [MiddleName])"_s,
                         u"Trim(StrConv([tblMain]![LastName] & ' ' & [FirstName] & ' ' & "
                         u"[MiddleName], 3))"_s);
            EXPECT_EQ(text.contains(u"StrConv"_s), view == u"qdfMain");
            text.replace(QRegularExpression(u"\\bIIf\\("_s),
                         u"IIf(#13/02/2026# < #05/02/2026# And "_s);
            db.Con().Execute(u"DROP VIEW "_s + view);
            db.Con().Execute(u"CREATE VIEW %1 AS %2"_s.arg(view, text));
        }
        transaction.Commit();
    }

    /// What people see: all rows, and the reports with their sums.
    QStringList Shown() {
        QStringList shown;
        for (const QString& view : views) {
            Recordset rows;
            rows.Open(u"SELECT * FROM %1 ORDER BY ID"_s.arg(view), db.Con(), Recordset::Static);
            for (; !rows.Eof(); rows.MoveNext())
                for (int i = 0; i < rows.FieldCount(); ++i)
                    if (rows.Fields(i).Type() != Ado::LongVarBinary)
                        shown += Values::ToText(rows.Fields(i).Value());
        }
        for (const StoredReport& stored : GetStoredReports()) {
            EXPECT_TRUE(RunReport(LoadReport(stored.setting)));
            shown += ReadTextFile(folder.filePath(u"temp_report.htm"_s));
        }
        return shown;
    }

    const QStringList views = {u"qdfMain"_s, u"qdfExams"_s, u"qdfConclusions"_s};
    const QString demo = folder.filePath(u"Demo.mdb"_s);
    const DataFolderForTests dataFolder{folder.path()};
    // Reports print the minute, so it must not end between two that are compared.
    const Values::ClockForTests clock{Values::Now()};
    MessageLog told;
};

}  // namespace

TEST_F(OldVersions, OpenWithTheSameRowsSumsRulesReportsAndTriggers) {
    Open(demo);
    const QStringList shown = Shown();
    const Settings settings = ReadSettings();
    for (const int version : {25, 27, 30, 35, 41}) {
        SCOPED_TRACE(version);
        const QString file = folder.filePath(u"Version %1.mdb"_s.arg(version));
        ASSERT_TRUE(QFile::copy(demo, file));
        Open(file);
        WriteAsVersion(version);
        EXPECT_TRUE(UpgradeDbStructure());
        db.RefreshDictionary();

        const QStringList shownNow = Shown();
        ASSERT_EQ(shownNow.size(), shown.size());
        for (qsizetype i = 0; i < shown.size(); ++i)
            ASSERT_EQ(shownNow[i].toStdString(), shown[i].toStdString());
        const Settings now = ReadSettings();
        for (auto setting = settings.cbegin(); setting != settings.cend(); ++setting) {
            QString value = now[setting.key()];
            if (setting.key().endsWith(u"SubTables"))
                value = SubTableDefinition::ToText(SubTableDefinition::FromText(value));
            // The fields of a report that are not shown come in another order.
            const bool isRewritten =
                setting.key().endsWith(u"Triggers") || setting.key().startsWith(u"Report");
            EXPECT_TRUE(isRewritten || value == *setting)
                << setting.key().toStdString() << ": " << value.toStdString();
        }

        SaveRecord(u"qdfExams"_s, {}, {{u"PatientID"_s, 1}});
        EXPECT_EQ(Value(u"SELECT Remarks FROM tblMain WHERE ID = 1"_s), u"был"_s);
        EXPECT_EQ(told.errors + told.boxes, QStringList());
    }
}
