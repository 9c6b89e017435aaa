#include "grid/table/tablegrid.h"

#include "db/upkeep/backup.h"
#include "db/users/rights.h"
#include "grid/columns/columnstate.h"
#include "grid/columns/fieldcolumns.h"
#include "grid/columns/layoutstore.h"
#include "grid/toolbar/gridtoolbar.h"
#include "ui/controls/find.h"
#include "ui/windows/runlater.h"
#include "util/messages.h"
#include "util/text/numbers.h"

#include <QApplication>
#include <QVBoxLayout>

#include <chrono>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

/// Returns whether others keep the database from being read now.
bool IsLocked() {
    try {
        const ReadLock lock(CDb::Instance().Con());
        return false;
    } catch (const DbError& error) {
        return error.kind() == DbError::Kind::Locked;
    }
}

}  // namespace

// What is set for the table, what the user may do with it, and his layout.

TableGrid::TableGrid(const char* gridName, const char* problemName)
    : m_grid(Named<GridControl>(gridName)), m_problem(Named<ProblemLabel>(problemName)) {
    PrepareUnboundGrid(*m_grid);
    m_grid->SetAllowAddNew(false);
    m_grid->SetAllowUpdate(false);
    m_grid->SetAllowDelete(false);
    m_grid->SetMarqueeStyle(GridControl::RaisedCellMarquee);
    m_grid->SetEvents(this);
    m_checkedList.confirmed = [this](GridColumn& column, const QString& text) {
        if (!column.SetText(text))
            return Messages::Installed().ShowMessage(m_grid->ErrorText(), Messages::Icon::Critical);
        AfterColUpdate(column);
        SaveAtOnce();
    };
    // Later, since the restore closes this grid.
    QObject::connect(m_problem, &QLabel::linkActivated, qApp,
                     [] { RunLater(qApp, RestoreBackup); });
    // Shorter than the pause in which a locked database refuses at once, so that nobody has to
    // wait.
    m_readAgain.setInterval(2s);
    m_readAgain.callOnTimeout([this] {
        // An open menu or window may belong to a row.
        const bool isBusy =
            m_grid->HasPendingEdit() || QApplication::activePopupWidget() || IsBehindWindow();
        // Rows that are on screen stay there without a message.
        if (!isBusy && !(m_areSumsMissing && IsLocked()))
            ReadAgain();
    });
}

TableGrid::~TableGrid() {
    m_grid->SetEvents(nullptr);
}

bool TableGrid::IsBehindWindow() const {
    const QWidget* modal = QApplication::activeModalWidget();
    return modal && modal != m_grid->window();
}

TableGrid& TableGrid::Of(const GridControl& grid) {
    return dynamic_cast<TableGrid&>(grid.Events());
}

QLayout* TableGrid::MakeLayout() {
    auto* rows = new QVBoxLayout;
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(m_problem);
    rows->addWidget(m_grid, 1);
    return rows;
}

void TableGrid::ApplyLooks() {
    const TableSettings& settings = m_table.settings;
    LoadGridFont(*m_grid, settings);
    m_grid->SetMarqueeStyle(settings.IsOn(u"FloatingEditor"_s) ? GridControl::FloatingEditor
                                                               : GridControl::RaisedCellMarquee);
    m_grid->SetTipDelay(TextToLong(settings.CommonValue(u"CellTipsDelay"_s)));
    m_editInForm = settings.EditsInForm();
    m_colourRules = ColourRulesFromText(settings.Formula(u"ColorizeRools"_s));
    m_totals = TotalsFromText(settings.Formula(u"Totals"_s));
}

void TableGrid::SetToolbar(const QString& text) {
    m_switchedOff.clear();
    for (const ToolbarButtonRecord& button : ToolbarFromText(text)) {
        if (!button.enabled)
            m_switchedOff += button.key;
    }
}

bool TableGrid::IsSwitchedOn(const QString& button) const {
    return !m_switchedOff.contains(button, Qt::CaseInsensitive);
}

void TableGrid::SetRights() {
    const bool inGrid = !m_editInForm && MayOffer([&] { return MayChange(DbTable()); });
    m_grid->SetAllowAddNew(inGrid && IsSwitchedOn(u"Add"_s) && TakesTyping(true) &&
                           MayOffer([&] { return MayAdd(DbTable()); }));
    m_grid->SetAllowUpdate(inGrid && TakesTyping(false));
}

void TableGrid::ShowReadError(const DbError& error) {
    const bool isDamaged = error.kind() == DbError::Kind::Damaged;
    m_problem->ShowProblem(u"Не удаётся прочитать таблицу: "_s + error.Text(),
                           isDamaged ? u"Восстановить..."_s : QString());
    if (error.kind() != DbError::Kind::Locked)
        return;
    m_areSumsMissing = false;
    m_readAgain.start();
}

void TableGrid::Unreadable(GridControl&, const DbError& error) {
    ShowReadError(error);
}

void TableGrid::SaveLayout() {
    if (!m_grid->HasDataColumns())
        return;
    SaveGridRowHeight(*m_grid);
    if (!HasOwnColumns())
        return;
    SaveGridColWidths(*m_grid);
    SaveGridColVisible(*m_grid);
    SaveGridColOrder(*m_grid);
}
