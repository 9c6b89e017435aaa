#include "db/choices.h"
#include "db/host.h"
#include "db/records/recordcopying.h"
#include "db/tables/keyfield.h"
#include "grid/editing/rowactions.h"
#include "grid/table/commands/rowcommands.h"
#include "grid/table/commands/shownrecords.h"
#include "grid/table/mygrid.h"
#include "ui/grid/gridcontrol.h"
#include "util/messages.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

QVariant CurrentKey(const MyGrid& grid) {
    const QString field = KeyFieldOf(grid.DbTable());
    return field.isEmpty() ? QVariant() : grid.MainRecordset()->Fields(field).Value();
}

/// Returns the sub-tables whose rows are copied too, or null when the user cancels.
std::optional<std::vector<LinkedTable>> Confirm(const MyGrid& grid,
                                                const std::vector<LinkedTable>& offered) {
    if (offered.empty()) {
        const bool isWanted = Messages::Installed().AskYesNo(u"Дублировать запись (%1 = %2)?"_s.arg(
            KeyFieldOf(grid.DbTable()), Values::ToText(CurrentKey(grid))));
        return isWanted ? std::optional(offered) : std::nullopt;
    }
    ChecklistChoice choice{
        .title = u"Записи в подчиненных таблицах"_s,
        .descriptions = {BuildDuplicateConfirmation(grid.MainGrid()),
                         u"ВНИМАНИЕ! Имеются связанные записи в подчиненных таблицах!"_s,
                         u"Дублировать связанные записи в подчиненных таблицах:"_s}};
    for (const LinkedTable& each : offered)
        choice.items += each.caption;
    const std::optional<Checked> checked = Host::Installed().ChooseChecked(choice);
    if (!checked)
        return {};
    std::vector<LinkedTable> chosen;
    for (const int item : checked->items)
        chosen.push_back(offered[item]);
    return chosen;
}

}  // namespace

void DuplicateRow(MyGrid& grid, int copies) {
    if (grid.AbsolutePozition() == 0 || copies < 1 || grid.IsReadOnlyQuery())
        return;
    RunRecordOperation(u"DuplicateRow"_s, [&] {
        const RecordCopying copying(grid.DbTable(), CurrentKey(grid));
        const auto linked = Confirm(grid, copying.LinkedTables());
        if (!linked)
            return;
        ShowNewRecord(grid, grid.MainGrid(), copying.Run(*linked, copies));
        Messages::Installed().ShowNotice(BuildDuplicatedNotice(copies), 2);
    });
}
