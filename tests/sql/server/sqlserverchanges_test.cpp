/*
 * Checks the statements that change a table's design on SQL Server. The first test compares the
 * texts of SqlServerChangeTexts with expected ones, using a table name with an apostrophe. The
 * second checks that two ways to create a table agree.
 */
#include "sql/server/sqlserverchanges.h"

#include "sql/columntypes.h"
#include "sql/server/translation.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(SqlServerChanges, NamesAreQuotedAsEachStatementReadsThem) {
    const ChangeTexts texts = SqlServerChangeTexts();
    const QString table = u"tbl'A"_s;
    // The apostrophe stays single in [tbl'A] but is doubled where the name stands inside a
    // literal. sp_rename takes the new name without brackets, as they would become part of it. A
    // default's constraint is renamed along only if its name follows the column: DF_t_B becomes
    // DF_t_C, while DF__old stays. An index behind a key can only be dropped as a constraint.
    // dropObstacle takes the constraint's name from the server's message and gives an empty text
    // for an index.
    const std::pair<QString, const char*> cases[] = {
        {texts.setNullable(table, u"Order"_s, u"nvarchar(50)"_s, false),
         "ALTER TABLE [tbl'A] ALTER COLUMN [Order] nvarchar(50) NOT NULL"},
        {texts.addDefault(table, u"B"_s, {}, u"\"\""_s),
         "ALTER TABLE [tbl'A] ADD CONSTRAINT [DF_tbl'A_B] DEFAULT ('') FOR [B]"},
        {texts.addDefault(table, u"B"_s, u"DF__old"_s, u"False"_s),
         "ALTER TABLE [tbl'A] ADD CONSTRAINT [DF__old] DEFAULT (0) FOR [B]"},
        {texts.renameColumn(table, u"B"_s, u"Имя"_s, u"DF__old"_s),
         "EXEC sp_rename N'[tbl''A].[B]', N'Имя', 'COLUMN'"},
        {texts.renameColumn(u"t"_s, u"B"_s, u"C"_s, u"DF_t_B"_s),
         "EXEC sp_rename N'[t].[B]', N'C', 'COLUMN'; "
         "EXEC sp_rename N'[DF_t_B]', N'DF_t_C', 'OBJECT'"},
        {texts.dropIndex(table, u"B"_s),
         "IF EXISTS (SELECT 1 FROM sys.key_constraints WHERE parent_object_id = "
         "OBJECT_ID(N'[tbl''A]') AND name = N'B') ALTER TABLE [tbl'A] DROP CONSTRAINT [B] "
         "ELSE DROP INDEX [B] ON [tbl'A]"},
        {texts.refreshView(u"qdf'A"_s, {}), "EXEC sp_refreshview N'[qdf''A]'"},
        {texts.dropObstacle(table,
                            u"Сервер не принял команду.\nThe object 'CK_B' is dependent on "
                            u"column 'B'.\nALTER TABLE DROP COLUMN B failed."_s),
         "ALTER TABLE [tbl'A] DROP CONSTRAINT [CK_B]"},
        {texts.dropObstacle(table, u"The index 'B' is dependent on column 'B'."_s), ""},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(text.toStdString(), expected);
}

TEST(SqlServerChanges, ADesignedTableIsTranslatedToTheServersColumns) {
    std::vector<FieldDefinition> fields = {{u"ID"_s, u"Числовой"_s}};
    for (const QString& type :
         {u"Текстовый"_s, u"Большой текст"_s, u"Числовой"_s, u"Числовой дробный"_s, u"Да/Нет"_s,
          u"Дата и время"_s, u"Картинка"_s})
        fields.push_back({u"F%1"_s.arg(fields.size()), type});
    // Translating the file's statement must give the same text as building it for the server
    // directly, so a change to a type's mapping has to be made on both ways.
    EXPECT_EQ(
        TranslateSqlToSqlServer(BuildCreateTableSql(u"tblA"_s, fields, Engine::File)).toStdString(),
        BuildCreateTableSql(u"tblA"_s, fields, Engine::SqlServer).toStdString());
}
