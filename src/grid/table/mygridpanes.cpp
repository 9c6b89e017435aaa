#include "db/currenterror.h"
#include "db/users/rights.h"
#include "grid/table/mygridparts.h"
#include "util/machine/regstore.h"

#include <QAction>

using namespace Qt::StringLiterals;

// Which panes are shown, and how large. The state is a value; `PaneFrame` places the panes after
// it, and the pressed buttons follow it.

/// The description of a table explains its colours, and so would tell of a field that is hidden
/// from the user. Until there are columns, nobody knows what the colours mean to him.
bool MyGrid::Private::MayReadTip() const {
    return m_colourRules.Rules().empty() || SeesEverything() ||
           (grdMain->HasDataColumns() && !m_colourRules.AreAnyWithheld(*grdMain));
}

void MyGrid::Private::Arrange() {
    state.subTables = subTables->HasTables() && !m_table.chooseMode && owner.ShowsOwnRecords();
    state.pictures = pictures->HasPictures() && HasOwnColumns();
    PaneState shown = state;
    shown.tip = state.tip && !tip->Text().isEmpty() && MayReadTip();
    panes->SetState(shown);
    const auto press = [this](const QString& key, bool pressed) {
        if (auto* button = tbrMain->findChild<QAction*>(key))
            button->setChecked(pressed);
    };
    press(u"ShowTree"_s, state.tree);
    press(u"ShowFilters"_s, state.filterBar && !filters->SqlVisible());
    press(u"ShowSQL"_s, state.filterBar && filters->SqlVisible());
}

void MyGrid::Private::Change(bool PaneState::*pane, bool shown) {
    if (state.*pane == shown)
        return;
    state.*pane = shown;
    Arrange();
}

namespace {

struct StoredSize {
    QString key;
    int PaneState::*size;
};

std::vector<StoredSize> SizesBeside(PaneBar bar) {
    switch (bar) {
        case PaneBar::BelowFilters:
            return {{u"FilterBarHeight"_s, &PaneState::filterBarHeight}};
        case PaneBar::BelowGrid:
            return {{u"SubTablesHeight"_s, &PaneState::subTablesHeight}};
        case PaneBar::BesideTree:
            return {};
        case PaneBar::BesideFilters:
            return {{u"GridTipWidth"_s, &PaneState::tipWidth}};
        case PaneBar::BesideSubTables:
            return {{u"PicturesTabWidth"_s, &PaneState::picturesWidth}};
        case PaneBar::BesideGrid:
            return {{u"RightPanelWidth"_s, &PaneState::rightPanelWidth},
                    {u"GridTipWidth"_s, &PaneState::tipWidth}};
    }
    return {};
}

}  // namespace

void MyGrid::Private::SavePaneSize(PaneBar bar) {
    const PaneState shown = panes->State();
    const PaneState usual;
    for (const StoredSize& each : SizesBeside(bar)) {
        state.*each.size = shown.*each.size;
        m_table.settings.SaveUserValue(each.key, QString::number(state.*each.size),
                                       QString::number(usual.*each.size));
    }
    if (bar == PaneBar::BesideTree) {
        state.treeWidth = shown.treeWidth;
        SaveRegSetting(TreeWidthName(), QString::number(state.treeWidth));
        tree->UpdateCaption();
    }
}

QString MyGrid::Private::FilterBarDefault() const {
    return m_table.identity.name == u"qdfMain" && !m_table.chooseMode ? u"1"_s : u"0"_s;
}

/// On this machine.
QString MyGrid::Private::TreeWidthName() const {
    return u"%1.%2.TreeWidth"_s.arg(CDb::Instance().UserID()).arg(m_table.identity.name);
}

void MyGrid::Resize() {
    d->Arrange();
}

// The tree.

bool MyGrid::TreeVisible() const {
    return d->state.tree;
}

void MyGrid::SetTreeVisible(bool visible) {
    d->Change(&PaneState::tree, visible);
    if (visible)
        RefreshTree();
    else
        d->tree->Clear();
}

TreePane& MyGrid::Tree() const {
    return *d->tree;
}

void MyGrid::RefreshTree() {
    if (TreeVisible() && !IsClosed() && !d->tree->Refresh())
        Refresh({.statusText = u"Обновление..."_s});
}

QString MyGrid::TreeLevels() const {
    return d->tree->Levels();
}

void MyGrid::SetTreeLevels(const QString& levels) {
    if (levels == TreeLevels())
        return;
    d->tree->SetLevels(levels);
    RefreshTree();
}

// The filters.

bool MyGrid::FilterBarVisible() const {
    return d->state.filterBar;
}

void MyGrid::SetFilterBarVisible(bool visible) {
    d->Change(&PaneState::filterBar, visible);
    d->m_table.settings.SaveUserValue(u"FilterBarVisible"_s, visible ? u"1"_s : u"0"_s,
                                      d->FilterBarDefault());
    d->ShowPosition();
}

int MyGrid::FilterBarHeight() const {
    return d->state.filterBarHeight;
}

void MyGrid::SetFilterBarHeight(int height) {
    if (!FilterBarVisible())
        return;
    d->state.filterBarHeight = std::max(height, 0);
    d->Arrange();
}

bool MyGrid::FilterButtonsVisible() const {
    return d->filters->ButtonsVisible();
}

void MyGrid::SetFilterButtonsVisible(bool visible) {
    d->filters->SetButtonsVisible(visible);
}

bool MyGrid::SqlVisible() const {
    return d->filters->SqlVisible();
}

void MyGrid::SetSqlVisible(bool visible) {
    if (visible)
        d->filters->SetSql(GetViewSql());
    d->filters->SetSqlVisible(visible);
    d->state.filterBar = visible;
    d->Arrange();
}

FilterBar& MyGrid::Filters() const {
    return *d->filters;
}

int MyGrid::FiltersCount() const {
    return d->filters->Count();
}

int MyGrid::ActiveFilters() const {
    return d->filters->ActiveCount();
}

QString MyGrid::FiltersFullString() const {
    return d->filters->FullString();
}

void MyGrid::SetFiltersFullString(const QString& text) {
    d->filters->SetFullString(text);
}

// The tip.

bool MyGrid::GridTipVisible() const {
    return d->state.tip;
}

void MyGrid::SetGridTipVisible(bool visible) {
    d->Change(&PaneState::tip, visible);
}

QString MyGrid::GridTipText() const {
    return d->tip->Text();
}

void MyGrid::SetGridTipText(const QString& text) {
    d->tip->SetText(text);
    d->Arrange();
}

int MyGrid::GridTipWidth() const {
    return d->state.tipWidth;
}

void MyGrid::SetGridTipWidth(int width) {
    d->state.tipWidth = std::max(width, PaneState::leastTipWidth);
    d->Arrange();
}

// The right panel.

bool MyGrid::RightPanelVisible() const {
    return d->state.rightPanel;
}

void MyGrid::SetRightPanelVisible(bool visible) {
    d->Change(&PaneState::rightPanel, visible);
    if (visible && !IsClosed())
        d->rightPanel->ShowRecord();
}

QString MyGrid::RightPanelFields() const {
    return d->rightPanel->Fields();
}

void MyGrid::SetRightPanelFields(const QString& fields) {
    d->rightPanel->SetFields(fields);
    if (RightPanelVisible() && !IsClosed())
        d->rightPanel->ShowRecord();
}

int MyGrid::RightPanelWidth() const {
    return d->state.rightPanelWidth;
}

void MyGrid::SetRightPanelWidth(int width) {
    d->state.rightPanelWidth = std::max(width, PaneState::leastBoxesWidth);
    d->Arrange();
}

// Pictures.

PicturesPane& MyGrid::Pictures() const {
    return *d->pictures;
}

int MyGrid::PicturesTabWidth() const {
    return d->state.picturesWidth;
}

void MyGrid::SetPicturesTabWidth(int width) {
    d->state.picturesWidth = std::max(width, PaneState::leastBoxesWidth);
    d->Arrange();
}

QString MyGrid::PictureCurrentFile(const QString& field) const {
    return d->pictures->CurrentFile(field);
}

void MyGrid::ClosePictures() {
    d->pictures->Clear();
    d->Arrange();
}

// The tables below the rows.

QString MyGrid::SubTables() const {
    return d->subTables->Definitions();
}

void MyGrid::SetSubTables(const QString& definitions) {
    if (definitions == SubTables())
        return;
    d->subTables->SetDefinitions(definitions);
    d->Arrange();
    if (!IsClosed())
        d->subTables->ShowRecord();
}

int MyGrid::SubTablesHeight() const {
    return d->state.subTablesHeight;
}

void MyGrid::SetSubTablesHeight(int height) {
    d->state.subTablesHeight = std::max(height, PaneState::leastHeightBelow);
    d->Arrange();
}

SubTablesPane& MyGrid::SubTablesBelow() const {
    return *d->subTables;
}

QList<GridControl*> MyGrid::SubGrids() const {
    return d->subTables->Grids();
}

GridControl* MyGrid::GetCurrentSubGrid() const {
    return d->subTables->Current();
}

void MyGrid::CloseSubTables(const QString& pattern) {
    d->subTables->Close(pattern);
    d->subTablesClosed = !IsClosed();
    d->Arrange();
}

void MyGrid::RquerySub() {
    d->subTables->Requery();
}

// What is set for the table.

QString MyGrid::ColorizeRools() const {
    const ColourRules& rules = d->m_colourRules.Rules();
    const bool hasUsual = rules.empty() && DbTable() == u"qdfMain" && !IsClosed();
    return ColourRulesToText(hasUsual ? UsualColourRules(*d->grdMain) : rules);
}

void MyGrid::SetColorizeRools(const QString& rules) {
    const ColourRules wanted = ColourRulesFromText(rules);
    if (wanted == d->m_colourRules.Rules())
        return;
    d->m_colourRules = wanted;
    d->grdMain->Refresh();
    Step([&] { CDb::Instance().StoreSetting(DbTable() + u".ColorizeRools"_s, rules); });
}

QString MyGrid::Totals() const {
    return TotalsToText(d->m_totals);
}

void MyGrid::SetTotals(const QString& totals) {
    const TotalsLines wanted = TotalsFromText(totals);
    if (wanted == d->m_totals)
        return;
    d->m_totals = wanted;
    d->ShowTotalsOfAll();
    Step([&] { CDb::Instance().StoreSetting(DbTable() + u".Totals"_s, totals); });
}

QString MyGrid::GetTotalsLine(GridControl& grid, const QString& gridSql) const {
    return &grid == d->grdMain ? d->TotalsLine(gridSql) : d->subTables->TotalsLine(grid, gridSql);
}

QString MyGrid::ConditionalVisibility() const {
    return VisibilityRulesToText(d->m_visibilityRules);
}

void MyGrid::SetConditionalVisibility(const QString& rules) {
    d->m_visibilityRules = VisibilityRulesFromText(rules);
}

QString MyGrid::ToolbarFullString() const {
    return d->toolbarText;
}

int MyGrid::HeadLines() const {
    return d->grdMain->HeadLines();
}

void MyGrid::SetHeadLines(int lines) {
    d->grdMain->SetHeadLines(std::clamp(lines, 1, 10));
}

int MyGrid::GridRowHeight() const {
    return d->grdMain->RowHeight();
}

void MyGrid::SetGridRowHeight(int height) {
    d->grdMain->SetRowHeight(height);
}

bool MyGrid::AllowGrouping() const {
    return d->grdMain->Grouping();
}

void MyGrid::SetAllowGrouping(bool allow) {
    d->grdMain->SetGrouping(allow);
    CDb& db = CDb::Instance();
    Step([&] {
        db.StoreSetting(QString::number(db.UserID()) + u".AllowGrouping"_s,
                        allow ? u"1"_s : u"0"_s);
    });
}
