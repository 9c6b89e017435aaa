/*
 * Loads, checks and saves report definitions, which are kept as text in the database settings.
 * Loading brings the field lists in line with the source and stores them again when they have
 * changed. Saving checks the rights and the definition first, and only then opens a transaction in
 * which it reads the stored state and writes the new one. A changed title is carried into the
 * stored menus within that same transaction.
 */
#include "reports/model/reportstorage.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/dictionary.h"
#include "db/settings/reportsettings.h"
#include "db/users/rights.h"
#include "reports/model/reporterror.h"
#include "reports/model/reportfieldlist.h"
#include "util/values/compare.h"
#include "util/values/number.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using Cause = ReportError::Cause;

constexpr QStringView SettingPrefix = u"Report";

// A missing setting and an empty one look alike here, and both count as a deleted report.
ReportDefinition ReadReport(const QString& setting) {
    const QString text = CDb::Instance().GetDbSetting(setting);
    if (text.isEmpty())
        throw ReportError(Cause::Title, u"Отчет не найден. Возможно, он был удален."_s);
    return ReportDefinition::FromText(text);
}

/// Stores the refilled lists of the report as it stands now: an administrator may have saved it
/// since it was read.
void StoreRefilled(const QString& setting) {
    Transaction transaction(CDb::Instance().Con());
    ReportDefinition report = ReadReport(setting);
    // The comparison is repeated on the fresh text, so the lists are stored only if they are still
    // out of date.
    if (RefillFieldLists(report, ReportFieldList::For(report)))
        CDb::Instance().StoreSetting(setting, report.ToText());
    transaction.Commit();
}

/// Only menus in the older form, with attributes, hold the titles of reports.
void RenameInMenus(const QString& oldTitle, const QString& newTitle) {
    SettingsList menus;
    Require(TableToDictionary(menus,
                              u"SELECT SettingName, SettingValue FROM tblSettings "
                              u"WHERE SettingName LIKE '%[0-9].Menu'"_s));
    // The lookarounds check the attributes beside the title without being part of the match, so
    // only the title is replaced. Escaping keeps a title such as "Sales (1)" from being read as a
    // pattern.
    const QRegularExpression item(
        uR"((?<= Caption=")%1(?=" Visible="[01]" Enabled="[01]" Command="OpenReport"))"_s.arg(
            QRegularExpression::escape(oldTitle)));
    for (const auto& [name, menu] : menus) {
        // One part means that the title doesn't occur, and the menu is not written. Two matches
        // give three parts, which the new title joins again.
        if (const QStringList parts = menu.split(item); parts.size() > 1)
            CDb::Instance().StoreSetting(name, parts.join(newTitle));
    }
}

}  // namespace

ReportDefinition LoadReport(const QString& setting) {
    ReportDefinition report = ReadReport(setting);
    // The report must open even when its source is gone, so that it can be given another.
    Step([&] {
        // The refill changes the report in memory for guests too. Only the storing is left out for
        // them.
        if (RefillFieldLists(report, ReportFieldList::For(report)) && !IsGuest())
            StoreRefilled(setting);
    });
    report.output = ReportDefinition::Output::Html;
    return report;
}

void CheckReportForSaving(const ReportDefinition& report) {
    if (report.title.trimmed().isEmpty())
        throw ReportError(Cause::Title, u"Необходимо задать наименование отчета!"_s);
    if (report.sourceIsSql && report.sql.trimmed().isEmpty())
        throw ReportError(Cause::Source, u"Необходимо задать выражение SQL!"_s);
    if (!report.sourceIsSql && report.SourceName().isEmpty())
        throw ReportError(Cause::Source,
                          u"Необходимо задать представление или таблицу для источника данных!"_s);
    // The list is not needed. The call is made for the error that it throws when the source can't
    // be read.
    ReportFieldList::For(report);
}

QString SaveNewReport(const ReportDefinition& report) {
    if (!MayChangeReports())
        throw DbError::ChangeDenied();
    CheckReportForSaving(report);

    // The write lock keeps two users from taking the same number or title.
    Transaction transaction(CDb::Instance().Con());
    qint64 lastNumber = 0;
    for (const StoredReport& stored : GetStoredReports()) {
        if (Values::SameText(stored.title, report.title.trimmed()))
            throw ReportError(Cause::Title,
                              u"Такое наименование отчета \"%1\" уже существует! "
                              u"Задайте другое наименование отчета."_s.arg(report.title));
        // The highest number counts, not the number of reports: after Report1 and Report7 comes
        // Report8. Without reports the first is Report1.
        lastNumber =
            std::max(lastNumber, qint64(Values::Val(stored.setting.sliced(SettingPrefix.size()))));
    }
    const QString setting = SettingPrefix.toString() + QString::number(lastNumber + 1);
    CDb::Instance().StoreSetting(setting, report.ToText());
    transaction.Commit();
    return setting;
}

void SaveReport(const QString& setting, const ReportDefinition& report) {
    if (!MayChangeReports())
        throw DbError::ChangeDenied();
    CheckReportForSaving(report);

    Transaction transaction(CDb::Instance().Con());
    // Reading the old title also throws when the report has been deleted meanwhile, so saving
    // doesn't bring it back.
    const QString oldTitle = ReadReport(setting).title;
    CDb::Instance().StoreSetting(setting, report.ToText());
    if (report.title != oldTitle)
        RenameInMenus(oldTitle, report.title);
    transaction.Commit();
}
