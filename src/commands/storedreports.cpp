/*
 * Deletes the stored reports that the user ticks in a list. The inner function asks, confirms,
 * deletes and then refreshes the menu; the outer one shows a `DbError` as a message, so callers
 * needn't handle it.
 */
#include "commands/storedreports.h"

#include "data/dberror.h"
#include "db/choices.h"
#include "db/host.h"
#include "db/settings/reportsettings.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

namespace {

void DeleteChosenReports() {
    const std::vector<StoredReport> reports = GetStoredReports();
    ChecklistChoice choice{.title = u"Удаление отчета"_s,
                           .descriptions = {u"Отметьте отчеты, которые необходимо удалить из БД"_s,
                                            u"Список отчетов"_s}};
    for (const StoredReport& report : reports)
        choice.items += report.title;
    // The chosen numbers are positions in `reports`, because the items were added in its order.
    // Without an answer, a default `Checked` takes its place.
    const std::vector<int> chosen =
        Host::Installed().ChooseChecked(choice).value_or(Checked()).items;

    Messages& messages = Messages::Installed();
    const QString count = QString::number(chosen.size());
    // An empty choice is tested first, so nobody is asked to confirm the deletion of 0 reports.
    if (chosen.empty() ||
        !messages.AskDestructive(u"Удалить отмеченные отчеты (всего %1)?"_s.arg(count),
                                 u"Подтверждение удаления отчетов"_s))
        return;
    QStringList settings;
    for (const int report : chosen)
        settings += reports.at(report).setting;
    DeleteReportSettings(settings);
    messages.ShowMessage(
        chosen.size() > 1 ? u"Было удалено отчетов: %1."_s.arg(count) : u"Отчет успешно удален."_s,
        Messages::Icon::Information);
    Host::Installed().RefreshReportsMenu();
}

}  // namespace

void DeleteStoredReports() {
    try {
        DeleteChosenReports();
    } catch (const DbError& error) {
        Messages::Installed().ShowErrorMessage(u"DeleteStoredReports"_s, error);
    }
}
