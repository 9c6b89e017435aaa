/*
 * Creates a table from the field types a user can choose, checks that its columns are recognised
 * as the same types, and builds a second table from those columns.
 */
#include "sql/columntypes.h"

#include "data/connection.h"
#include "data/dbfile.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(ColumnTypes, ATableTellsTheTypesItWasMadeOf) {
    QTemporaryDir folder;
    DbFile::Create(folder.filePath(u"База.mdb"_s));
    Connection connection;
    connection.Open(folder.filePath(u"База.mdb"_s));

    std::vector<FieldDefinition> fields;
    for (const QString& type :
         u"Текстовый|Большой текст|Числовой|Числовой дробный|Да/Нет|Дата и время|Картинка"_s.split(
             u'|'))
        fields.push_back({u"F%1"_s.arg(fields.size()), type});
    connection.Execute(BuildCreateTableSql(u"tblNew"_s, fields, Engine::File));

    const QueryDescription table = connection.Describe(u"SELECT * FROM tblNew"_s);
    std::vector<FieldShape> columns;
    // The field to compare with is found by the number of columns gathered so far, so a column may
    // be added only after its check.
    for (const Jet::ResultColumn& column : table.columns) {
        EXPECT_EQ(GetUserFieldType(column.type, column.size), fields[columns.size()].fieldType);
        columns.push_back({column.name, column.type, column.size});
    }
    connection.Execute(BuildCreateTableSqlFromColumns(u"tblCopy"_s, columns, true, Engine::File));
    // The copy has one column more than the list it was made from.
    EXPECT_EQ(connection.Describe(u"SELECT * FROM tblCopy"_s).columns.size(), fields.size() + 1);
}
