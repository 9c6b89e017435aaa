/*
 * Counts down the seconds of an interval once a minute and then reloads the current grid, unless
 * that would disturb the user. The on/off setting is read at every tick, the interval only when a
 * new countdown begins.
 */
#include "app/autorefresh.h"

#include "app/frmmain.h"
#include "app/statusline.h"
#include "app/tabs.h"
#include "db/cdb.h"
#include "grid/table/mygrid.h"
#include "ui/windows/loadedwindows.h"
#include "util/text/numbers.h"
#include "util/values/number.h"

#include <QApplication>

using namespace Qt::StringLiterals;

namespace {

/// The user is looking at it, and would lose nothing that he types or has opened a menu for.
bool MayReload(const MyGrid& grid) {
    const auto* window = qobject_cast<const AppWindow*>(grid.window());
    return IsIdle() && window && window->IsActive() && !grid.HasPendingEdit() &&
           !QApplication::activePopupWidget() && grid.ActiveControlName() != u"txtSql";
}

}  // namespace

AutoRefresh::AutoRefresh() {
    m_timer.callOnTimeout([this] { Tick(); });
    m_timer.start(tickSeconds * 1000);
}

void AutoRefresh::Tick() {
    CDb& db = CDb::Instance();
    if (!db.IsOpen() || !TextToBoolean(db.GetDbSetting(u"RefreshByTimer"_s)))
        return;
    // With 150 the rest goes 90, 30, -30, so the reload comes at the third tick, after 180
    // seconds. If MayReload() refuses then, the next tick starts a whole new countdown.
    if (m_secondsLeft <= 0)
        m_secondsLeft = TextToLong(db.GetDbSetting(u"RefreshByTimerSeconds"_s));
    m_secondsLeft -= tickSeconds;
    if (m_secondsLeft > 0)
        return;
    if (MyGrid* grid = GetCurrentGrid(); grid && !grid->IsClosed() && MayReload(*grid))
        grid->Refresh({.statusText = u"Автообновление..."_s,
                       .keepPoz = true,
                       .refreshTree = true,
                       .keepSaved = true,
                       .ifWritten = true});
}
