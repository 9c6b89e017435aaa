/*
 * Checks once a minute whether the date has changed and then catches up on the backup. `m_day`
 * holds the last day dealt with, at first the day of construction.
 */
#include "app/newday.h"

#include "app/statusline.h"
#include "app/tabs.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/upkeep/dailybackup.h"
#include "grid/table/mygrid.h"
#include "util/values/clock.h"

#include <QApplication>

using namespace Qt::StringLiterals;

namespace {

/// A message would take away the keys of whoever is typing.
bool IsInterrupting() {
    const MyGrid* grid = GetCurrentGrid();
    return !IsIdle() || QApplication::activeModalWidget() || QApplication::activePopupWidget() ||
           (grid && grid->HasPendingEdit());
}

}  // namespace

NewDay::NewDay() : m_day(Values::Today().date()) {
    m_timer.callOnTimeout([this] { Tick(); });
    m_timer.start(60'000);
}

void NewDay::Tick() {
    const QDate today = Values::Today().date();
    // `m_day` stays as it is when the moment is bad, so the next minute tries again.
    if (today == m_day || !CDb::Instance().IsEntered() || IsInterrupting())
        return;
    // Noted before the backup, so a failed one is not repeated every minute.
    m_day = today;
    Step(CatchUpOnBackup);
    ShowStatus(u"Готово"_s);
}
