#pragma once

#include "db/messagelog.h"
#include "db/practice.h"
#include "reports/model/reportfieldlist.h"

/// Three patients with five visits, and a view of the visits with each patient's name and city.
struct ReportPractice : Practice {
    ReportPractice() {
        using namespace Qt::StringLiterals;
        for (const QString& values :
             {u"'Борис', 'Клин'"_s, u"'Анна', 'Тверь'"_s, u"'Вера', 'Ржев'"_s})
            db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES (%1)"_s.arg(values));
        for (const QString& values : {u"1, 100, 'а'"_s, u"2, 1234567.89, 'б'"_s,
                                      u"1, 50.004, 'в'"_s, u"3, NULL, 'г'"_s, u"2, 10.004, 'д'"_s})
            db.Con().Execute(
                u"INSERT INTO tblVisits (MainID, Price, Notes) VALUES (%1)"_s.arg(values));
        db.Con().Execute(
            u"CREATE VIEW qdfVisits AS SELECT tblVisits.*, tblMain.Name, tblMain.City "
            u"FROM tblVisits LEFT JOIN tblMain ON tblVisits.MainID = tblMain.ID"_s);
        Set(u"tblMain.Name.Caption"_s, u"Пациент"_s);
        Set(u"tblVisits.Price.Caption"_s, u"Сумма"_s);
    }
    ~ReportPractice() override { db.SetPermissions({}); }

    /// Returns a report on a view or an SQL text, with all fields shown or only the given ones.
    static ReportDefinition ReportOn(const QString& source, const QStringList& shown = {}) {
        ReportDefinition report{.title = QStringLiteral("Выручка"),
                                .sourceIsSql = source.contains(u' ')};
        (report.sourceIsSql ? report.sql : report.view) = source;
        FillFieldLists(report, ReportFieldList::For(report));
        for (ReportChoices::Item& item : report.fields.items)
            item.checked = shown.isEmpty() || shown.contains(item.caption);
        return report;
    }

    /// He may see neither Вера nor anybody's city.
    void SignInDoctor() {
        db.SetUser({.id = 7, .role = QStringLiteral("Врач")});
        db.SetPermissions(PermissionRules::FromText(QStringLiteral("tblMain|City|NO"),
                                                    QStringLiteral("tblMain|City|=|Ржев|NO")));
    }

    MessageLog messages;
};
