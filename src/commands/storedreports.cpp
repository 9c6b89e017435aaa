#include "commands/storedreports.h"

#include "db/allornothing.h"
#include "db/cdb.h"
#include "db/choices.h"
#include "db/currenterror.h"
#include "db/dictionary.h"
#include "db/host.h"
#include "db/rows/formstate.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

namespace {

struct StoredReport {
    QString setting;
    QString title;  ///< may repeat
};

std::vector<StoredReport> GetStoredReports() {
    SettingsList rows;
    TableToDictionary(rows,
                      u"SELECT SettingName, SettingValue FROM tblSettings WHERE SettingName LIKE "
                      u"'Report[1-9]%' ORDER BY VAL(MID(SettingName, 7))"_s);
    std::vector<StoredReport> reports;
    for (const auto& [name, definition] : rows) {
        const QString title = GetXmlTagValue(definition, u"txtReportTitle"_s);
        reports.push_back({name, title.isEmpty() ? definition : title});
    }
    return reports;
}

}  // namespace

void DeleteStoredReports() {
    const std::vector<StoredReport> reports = GetStoredReports();
    ChecklistChoice choice{.title = u"Удаление отчета"_s,
                           .descriptions = {u"Отметьте отчеты, которые необходимо удалить из БД"_s,
                                            u"Список отчетов"_s}};
    for (const StoredReport& report : reports)
        choice.items += report.title;
    const std::vector<int> chosen =
        Host::Installed().ChooseChecked(choice).value_or(Checked()).items;

    Messages& messages = Messages::Installed();
    const QString count = QString::number(chosen.size());
    if (chosen.empty() || !messages.AskYesNo(u"Удалить отмеченные отчеты (всего %1)?"_s.arg(count),
                                             u"Подтверждение удаления отчетов"_s))
        return;
    const bool deleted = AllOrNothing(u"DeleteStoredReports"_s, [&] {
        for (const int report : chosen)
            Require(CDb::Instance().DeleteDbSetting(reports.at(report).setting));
    });
    if (!deleted)
        return;
    messages.ShowMessage(
        chosen.size() > 1 ? u"Было удалено отчетов: %1."_s.arg(count) : u"Отчет успешно удален."_s,
        Messages::Icon::Information);
    Host::Installed().RefreshReportsMenu();
}
