/*
 * Checks that the fields which link tables get an index, and that this index never blocks later
 * changes to the field. Indexes arise when link definitions are saved, when a link table is
 * created, or when the structure check runs over an older database. The tests read the result from
 * the catalogue's columns.
 */
#include "db/settings/linkindexes.h"

#include "db/practice.h"
#include "db/schema/dropping.h"
#include "db/schema/indexes.h"
#include "db/schema/linkfields.h"
#include "db/upkeep/structurecheck.h"

using namespace Qt::StringLiterals;

namespace {

struct LinkIndexes : Practice {
    /// Returns the fields that an index of the file begins with, the counter apart.
    QString Indexed(const QString& table) {
        QStringList fields;
        for (const SchemaColumn& column : db.Cat().Columns(table)) {
            if (column.indexed && !column.counter)
                fields += column.name;
        }
        return fields.join(u' ');
    }

    // Reads as: the MainID of tblVisits equals the ID of the main record, one to many.
    const QString visits = u"tblVisits|Один-ко-многим|MainID|=|ID||0"_s;
};

}  // namespace

TEST_F(LinkIndexes, ComeWithADefinitionOrALinkTable) {
    db.StoreFieldCaption(u"qdfMain"_s, u"City"_s, u"Город"_s);
    // A missing table and a calculated field can't be indexed and are passed over. The third
    // definition names its field by caption and the view instead of the table, yet City of tblMain
    // gets the index. The last one is given twice, which must not fail.
    const QStringList definitions = {u"tblGone|Один-ко-многим|MainID|=|ID||0"_s,
                                     u"qdfMain|Один-ко-многим|NameCalc|=|ID||0"_s,
                                     u"qdfMain|Один-ко-многим|Город|=|City||0"_s, visits, visits};
    EXPECT_TRUE(db.UpdateSubTables(1, u"qdfMain"_s, definitions.join(u'\r')));
    EXPECT_EQ(Indexed(u"tblVisits"_s), u"MainID");
    EXPECT_EQ(Indexed(u"tblMain"_s), u"City");

    // The name of the link table is made from tblMain, although the view is passed.
    CreateMiddleTable(u"qdfMain"_s, u"tblUsers"_s);
    EXPECT_EQ(Indexed(u"tblMain_tblUsers"_s), u"MainTableID BoundID");
}

TEST_F(LinkIndexes, AreAddedToAnOlderDatabaseByTheStructureCheck) {
    // Definition and link table are written directly, past the functions that would index them, so
    // the indexes can only come from the check.
    Set(u"7.qdfMain.SubTables"_s, visits);
    db.Con().Execute(u"CREATE TABLE tblMain_tblUsers (MainTableID INTEGER, BoundID INTEGER)"_s);
    CheckDbStructure();
    EXPECT_EQ(Indexed(u"tblVisits"_s), u"MainID");
    EXPECT_EQ(Indexed(u"tblMain_tblUsers"_s), u"MainTableID BoundID");
}

TEST_F(LinkIndexes, NeverStandInTheWayOfTheirField) {
    const QString table = u"tblVisits"_s;
    const QString field = u"MainID"_s;
    IndexBoundFields(db, visits);
    // The link index is left out of the list of indexes and shows only in the column's own mark.
    EXPECT_EQ(db.Cat().Indexes(table).size(), 1) << "only the key is listed";

    // Adding and deleting an index on the field and moving it to another position must all leave
    // it indexed in the end.
    AddUniqueIndex(table, {field});
    DeleteFieldIndexes(table, field);
    db.Cat().SetPosition(table, field, 3);
    EXPECT_EQ(Indexed(table), field);

    // SQLite refuses to drop a column that an index uses, so the index has to go first. The field
    // is then added anew with another type and can be indexed again.
    EXPECT_TRUE(DropDbColumn(table, field));
    db.Con().Execute(u"ALTER TABLE tblVisits ADD COLUMN MainID TEXT(20)"_s);
    IndexBoundFields(db, visits);
    EXPECT_EQ(Indexed(table), field);
}
