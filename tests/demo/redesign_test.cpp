/*
 * Puts the demonstration database through an administrator's changes: saving fields unchanged,
 * renaming, retyping and deleting. The test compares the whole schema and all settings as one
 * text, and reads a calculated name to see that its formula followed the changes.
 */
#include "db/cdb.h"
#include "db/schema/design/fielddeletion.h"
#include "db/schema/design/fielddesign.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "demo/demodatabase.h"
#include "util/values_print.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(Redesign, TheDemonstrationSurvivesItsAdministrator) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"DemoDatabase.mdb"_s);
    MakeDemoDatabase(path);
    CDb& db = CDb::Instance();
    db.Con().Open(path);
    const auto everything = [&] {
        Statement all(db.Con().File(),
                      "SELECT (SELECT group_concat(sql) FROM sqlite_schema) || "
                      "(SELECT group_concat(SettingName || '=' || SettingValue) FROM tblSettings)");
        all.Step();
        return all.Text(0);
    };
    const auto names = [&] {
        return db.Con().QueryValue(u"SELECT MAX(FullNameCalc) FROM qdfMain"_s).toString();
    };

    const QString before = everything();
    // Loading and saving must be exact opposites, for fields of the table and of views alike.
    for (const QString& table : {u"tblMain"_s, u"qdfMain"_s, u"qdfExams"_s})
        for (const QString& field : GetTableFieldNames(table))
            SaveField(LoadField(table, field));
    EXPECT_TRUE(everything() == before) << "saving a field as it was loaded changed something";

    // The layout editor stores a property a line.
    db.StoreSetting(u"tblMain.EditProperties"_s, u"Left|240\rGroup1Fields|LastName\rTop|180"_s);
    const QString name = names();
    FieldDesign field = LoadField(u"qdfMain"_s, u"LastName"_s);
    field.name = u"Surname"_s;
    SaveField(field);
    EXPECT_EQ(names(), name);
    field = LoadField(u"qdfMain"_s, u"CardNumber"_s);
    // Switches to whichever of the two text types is not in use, so that the save really changes
    // the type.
    field.type = field.type == u"Текстовый" ? u"Большой текст"_s : u"Текстовый"_s;
    SaveField(field);
    EXPECT_TRUE(LoadField(u"tblMain"_s, u"CardNumber"_s).properties == field.properties);
    DeleteField(u"qdfMain"_s, u"MiddleName"_s);
    // The formula must lose its last part, leaving the first two words of the name.
    EXPECT_EQ(names(), name.section(u' ', 0, 1));

    const QString after = everything();
    EXPECT_TRUE(after.contains(u"~Group1Fields|Surname FirstName ")) << "it stays on the card";
    EXPECT_TRUE(after.contains(u"Left|240\rGroup1Fields|Surname\rTop|180"));
    // A leftover in any view, index or setting would show up here, as the text covers them all.
    for (const QStringView gone : {u"LastName", u"MiddleName"}) {
        const qsizetype at = after.indexOf(gone);
        EXPECT_EQ(at, -1) << after.mid(at - 200, 400).toStdString();
    }
    // CDb outlives this test, so the file is released before the temporary folder is deleted.
    db.Con().Close();
}
