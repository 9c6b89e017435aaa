/*
 * Creates the database structure from the table plans by running SQL through the connection. The
 * settings table comes first, then the planned tables with their indexes, then the link table of
 * patients and diagnoses, and last the views. A field with a type becomes a stored column, and one
 * without a type exists only in the view, where ViewSql builds it from a formula or a join.
 */
#include "demo/structure.h"

#include "data/catalogue.h"
#include "data/connection.h"
#include "demo/tableplan.h"
#include "sql/columntypes.h"

#include <QStringList>

using namespace Qt::StringLiterals;

namespace {

using namespace Demo;

/// An index of one or several fields is named after them.
void AddIndex(Connection& connection, const QString& table, const QString& fields,
              QStringView kind = u"INDEX") {
    // LastName, FirstName, MiddleName gives an index named LastName_FirstName_MiddleName.
    connection.Execute(u"CREATE %1 %2 ON %3 (%4)"_s.arg(
        kind, QString(fields).replace(u", "_s, u"_"_s), table, fields));
}

/// An empty text would count as a value and could stand in one row only, so these fields hold Null.
void AddUniqueIndex(Connection& connection, const QString& table, const QString& field) {
    // Both changes to the column come before the index is made.
    Catalogue catalogue(connection);
    catalogue.SetNullable(table, field, true);
    catalogue.SetDefault(table, field, {});
    AddIndex(connection, table, field, u"UNIQUE INDEX");
}

void CreateTable(Connection& connection, const TablePlan& plan) {
    const QString table = plan.name.toString();
    std::vector<FieldDefinition> fields;
    for (const FieldPlan& field : plan.fields)
        if (!field.type.isEmpty())
            fields.push_back({field.name.toString(), field.type.toString()});
    connection.Execute(BuildCreateTableSql(table, fields, Engine::File));
    // Only "1" leads to an index. The policy number has "2", which is kept as a setting and lets
    // repeated values in.
    for (const FieldPlan& field : plan.fields)
        if (field.unique == u"1")
            AddUniqueIndex(connection, table, field.name.toString());
    for (const QStringView index : plan.indexes)
        AddIndex(connection, table, index.toString());
}

/// Names with their tables, calculated fields in brackets, joins one round the other: as the field
/// designer writes it and finds its way in it.
QString ViewSql(const TablePlan& plan) {
    QStringList items;
    QString from = plan.name.toString();
    for (const FieldPlan& field : plan.fields) {
        if (!field.type.isEmpty()) {
            items += u"%1.%2"_s.arg(plan.name, field.name);
        } else if (!field.formula.isEmpty()) {
            // A formula that opens with a bracket is taken for a subquery that has its own
            // brackets, as in LastVisitCalc.
            const bool isSelect = field.formula.startsWith(u'(');
            items += (isSelect ? u"%1 AS %2"_s : u"(%1) AS %2"_s).arg(field.formula, field.name);
        } else {
            items += u"%1.%2 AS %3"_s.arg(field.otherTable, field.otherTableField, field.name);
            // From the second join on, the earlier ones are wrapped: (tblExams LEFT JOIN qdfMain
            // ON ...) LEFT JOIN tblExamTypes ON ...
            if (from.contains(u" JOIN "))
                from = u'(' + from + u')';
            from += u" LEFT JOIN %1 ON %2.%3 = %1.ID"_s.arg(field.otherTable, plan.name,
                                                            field.foreignKey);
        }
    }
    return u"SELECT "_s + items.join(u", ") + u" FROM "_s + from;
}

}  // namespace

void Demo::CreateTables(Connection& connection) {
    connection.Execute(BuildCreateTableSql(
        u"tblSettings"_s,
        {{u"SettingName"_s, u"Текстовый"_s}, {u"SettingValue"_s, u"Большой текст"_s}},
        Engine::File));
    AddUniqueIndex(connection, u"tblSettings"_s, u"SettingName"_s);
    for (const TablePlan& plan : TablePlans())
        CreateTable(connection, plan);

    connection.Execute(
        u"CREATE TABLE [%1] (MainTableID INTEGER, BoundID INTEGER)"_s.arg(diagnosisLinks));

    // Runs after all tables exist, and in plan order, since qdfExams and qdfConclusions read from
    // qdfMain.
    for (const TablePlan& plan : TablePlans())
        if (plan.hasView)
            connection.Execute(u"CREATE VIEW [%1] AS "_s.arg(plan.Shown()) + ViewSql(plan));
}
