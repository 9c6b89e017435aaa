#include "sql/text/selectlist.h"

#include "clinic.h"
#include "util/text/textcases.h"

using namespace Qt::StringLiterals;

TEST_F(Clinic, SelectLists) {
    const auto items = [this](const QString& sql) {
        QStringList texts;
        for (const SelectItem& item : SplitSelectList(sql, fieldsOf))
            texts += item.expression + u'|' + item.alias + u'|' + item.ColumnName();
        return texts.join(u"; "_s);
    };
    CheckTexts({
        {"commas inside an expression",
         items(
             u"SELECT [tblMain].[Name], IIf([tblMain].[ID]>1, 'a, b', 'c') AS [My kind] FROM tblMain"_s),
         u"tblMain.Name||Name; IIf(tblMain.ID>1, 'a, b', 'c')|My kind|My kind"_s},
        {"a quantifier is no column", items(u"SELECT DISTINCT TOP 5 a.Name FROM tblMain a"_s),
         u"a.Name||Name"_s},
        {"a table's star", items(u"SELECT c.*, Count(*) AS N FROM tblMain, tblCities c"_s),
         u"ID||ID; Name||Name; Count(*)|N|N"_s},
        {"nothing but a star", items(u"SELECT * FROM tblMain"_s), u""_s},
    });
}

TEST(SelectList, WhatAViewShows) {
    const QString view =
        u"SELECT tblMain.ID, (Year(Now())-Year(tblMain.Born)) AS Age, a.Name AS CityName, b.Name "
        u"AS "
        "Doctor FROM (tblMain LEFT JOIN tblCities AS a ON tblMain.CityID=a.ID) LEFT JOIN tblUsers "
        "b "
        "ON (b.ID = tblMain.UserID)"_s;
    const auto source = [&](const QString& column) {
        const ViewFieldSource found = GetViewFieldSource(view, column);
        return QStringList{found.otherTable, found.otherTableField, found.foreignKey,
                           found.otherTableKey}
            .join(u' ');
    };
    CheckTexts({
        {"an expression", GetViewFieldExpression(u"age"_s, view),
         u"(Year(Now())-Year(tblMain.Born))"_s},
        {"a plain field", GetViewFieldExpression(u"ID"_s, view), u""_s},
        {"no such column", GetViewFieldExpression(u"Born"_s, view), u""_s},
        {"another table", source(u"CityName"_s), u"tblCities Name CityID ID"_s},
        {"with the join the other way round", source(u"Doctor"_s), u"tblUsers Name UserID ID"_s},
        {"the view's own table", source(u"ID"_s) + source(u"Age"_s), u"      "_s},
    });
}

TEST_F(Clinic, OwnersOfFields) {
    const QString sql =
        u"SELECT (SELECT Max(Price) FROM tblOrders) AS M FROM tblMain LEFT JOIN "
        "tblCities ct ON tblMain.CityID = ct.ID"_s;
    const auto owner = [&](const QString& field) {
        const JoinedTable table = GetFieldOwnerTable(sql, field, fieldsOf);
        return table.table + u' ' + table.Qualifier();
    };
    CheckTexts({
        {"the first that has it", owner(u"name"_s), u"tblMain tblMain"_s},
        {"of a sub-select", owner(u"Price"_s), u"tblOrders tblOrders"_s},
        {"nobody's", owner(u"Count(ID)"_s), u" "_s},
        {"in a list",
         PrefixSelectFieldNames(u"SELECT * FROM tblCities a, tblMain"_s,
                                u"Name DESC,tblMain.ID, [Phone], Count(ID), 2, Nosuch"_s, fieldsOf),
         u"a.Name DESC, tblMain.ID, tblMain.[Phone], Count(ID), 2, Nosuch"_s},
    });
}
