#include "db/cdb.h"
#include "db/host.h"
#include "db/schema/views.h"
#include "db/serveranswers.h"
#include "db/tables/tables.h"
#include "grid/columns/columnstate.h"
#include "grid/gridwindow.h"
#include "grid/table/commands/gridcommands.h"
#include "grid/table/mygridparts.h"
#include "grid/toolbar/gridtoolbar.h"
#include "util/machine/regstore.h"
#include "util/messages.h"
#include "util/text/numbers.h"

using namespace Qt::StringLiterals;

// Opening reads what the table and its user have set into typed values, then the rows. Closing
// stores what the user has changed, and forgets the table but for its name.

void MyGrid::OpenGrid(const QString& filtersFullString) {
    CloseGrid();
    if (!CDb::Instance().IsOpen())
        return;
    const ReadBatch batch(CDb::Instance().Con());
    try {
        // While others hold the file locked, all settings would seem to be missing.
        const ReadLock lock(CDb::Instance().Con());
        const ServerAnswers answers;
        RefreshSettings();
        d->ReadIdentity();
        d->ApplyLooks();
        d->ReadToolbar();
        d->ReadRules();
        d->ReadPanes();
        answers.Require(u"Сервер не ответил. Нажмите F5."_s);
    } catch (const DbError& error) {
        // The next reload begins anew.
        d->m_table.settings = {};
        d->ShowReadError(error);
        d->EnableButton(u"Refresh"_s, true);
        return;
    }
    if (!filtersFullString.isEmpty())
        d->filters->ShowGiven(filtersFullString);
    // Not the user's choice for the table: it is not stored.
    if (ChooseMode() || !filtersFullString.isEmpty())
        d->Change(&PaneState::filterBar, FiltersCount() > 0);
    Refresh({.statusText = u"Обновление..."_s, .refreshTree = true});
}

void MyGrid::ApplySettings() {
    if (IsClosed() || !CommitPending())
        return;
    try {
        const ReadLock lock(CDb::Instance().Con());
        RefreshSettings();
        d->ReadIdentity();
        d->ApplyLooks();
        d->ReadToolbar();
        d->ReadRules();
    } catch (const DbError& error) {
        return d->ShowReadError(error);
    }
    d->state.tip = d->m_table.settings.IsOn(u"GridTipVisible"_s);
    SetGridTipText(d->m_table.settings.Value(u"GridTip"_s));
    d->SetUpLookups();
    SetAllowAddNewAndUpdatable();
    Refresh({.keepPoz = true, .refreshTree = true});
}

void MyGrid::Private::ReadIdentity() {
    TableIdentity& identity = m_table.identity;
    identity = {.name = identity.name, .baseTable = GetBaseTable(identity.name)};
    identity.type = GetDbObjectType(identity.name);
    if (identity.type == u"VIEW")
        identity.sql = GetViewDefinition(identity.name);

    owner.SetTableCaption(
        CDb::Instance().GetTableCaption(identity.name, true, &m_table.settings.All()));
    owner.SetTableDescription(m_table.settings.Value(u"TableDescription"_s));
    grdMain->SetTable(
        {.name = identity.name, .baseTable = identity.baseTable, .caption = m_table.caption});
    filters->Grid().SetTable({.name = identity.name, .caption = u"Фильтры"_s});
}

void MyGrid::Private::ReadToolbar() {
    toolbarText = BuildToolbar(*tbrMain, m_table.identity.name, CanRunToolbarButton);
    SetToolbar(toolbarText);
    for (const QString& key : {u"Add"_s, u"Edit"_s})
        if (m_editInForm && !HasGridWindow(key))
            tbrMain->findChild<QAction*>(key)->setVisible(false);
    // What the role closes stays closed when the rows can't be read.
    owner.SetEnable(true);
    const bool below = tbrMain->toolButtonStyle() == Qt::ToolButtonTextUnderIcon;
    tbrChoose->setToolButtonStyle(below ? Qt::ToolButtonTextUnderIcon
                                        : Qt::ToolButtonTextBesideIcon);
}

void MyGrid::Private::ReadRules() {
    const TableSettings& settings = m_table.settings;
    m_visibilityRules = GetVisibilityRules(settings);
    tree->SetLevels(settings.Value(u"TreeLevels"_s));
    CDb& db = CDb::Instance();
    if (!m_table.chooseMode)
        subTables->SetDefinitions(
            db.GetSubTables(db.UserID(), m_table.identity.name, &settings.All()));
}

void MyGrid::Private::ReadPanes() {
    const TableSettings& settings = m_table.settings;
    const auto isOn = [&](const QString& key, const QString& otherwise = {}) {
        return TextToLong(settings.UserValue(key, otherwise)) != 0;
    };
    const auto size = [&](const QString& key, int usual) {
        return int(TextToLong(settings.UserValue(key, QString::number(usual))));
    };
    const PaneState usual;
    // A pick list has one for those alone who have asked for it.
    state = {.tree = m_table.chooseMode ? TextToLong(settings.OwnValue(u"TreeVisible"_s)) != 0
                                        : isOn(u"TreeVisible"_s),
             .filterBar = isOn(u"FilterBarVisible"_s, FilterBarDefault()),
             .tip = settings.IsOn(u"GridTipVisible"_s),
             .rightPanel = isOn(u"RightPanelVisible"_s),
             .treeWidth =
                 int(TextToLong(GetRegSetting(TreeWidthName(), QString::number(usual.treeWidth)))),
             .filterBarHeight = size(u"FilterBarHeight"_s, usual.filterBarHeight),
             .tipWidth = size(u"GridTipWidth"_s, usual.tipWidth),
             .subTablesHeight = std::max(size(u"SubTablesHeight"_s, usual.subTablesHeight),
                                         PaneState::leastHeightBelow),
             .picturesWidth = size(u"PicturesTabWidth"_s, usual.picturesWidth),
             .rightPanelWidth = size(u"RightPanelWidth"_s, usual.rightPanelWidth)};
    tip->SetText(settings.Value(u"GridTip"_s));
    rightPanel->SetFields(state.rightPanel ? settings.UserValue(u"RightPanelFields"_s) : QString());
    filters->SetButtonsVisible(IsOnForUser(u"FilterButtonsVisible"_s));
    pictures->SetScaled(IsOnForUser(u"ScalePictures"_s));
    grdMain->SetGrouping(IsOnForUser(u"AllowGrouping"_s));
    filters->Open();
    Arrange();
}

void MyGrid::CloseGrid() {
    if (IsClosed() && Host::Installed().IsShuttingDown())
        return;
    // Each for itself: a row that is refused takes no other with it.
    const bool filtersSaved = d->filters->Commit();
    const bool rowsBelowSaved = d->subTables->Commit();
    const bool rowSaved = d->grdMain->Update();
    if (!rowSaved)
        d->grdMain->DiscardRow();
    SaveGridSettings();
    d->ForgetTable();
    if (!filtersSaved || !rowsBelowSaved || !rowSaved)
        Messages::Installed().ShowMessage(u"Изменения последней строки не сохранены."_s,
                                          Messages::Icon::Warning);
}

void MyGrid::Private::ForgetTable() {
    // A click during the shut-down must find nothing half closed.
    subTables->Close(u"*"_s);
    pictures->Clear();
    rightPanel->Clear();
    tree->Clear();
    filters->Close();
    ShowRows(nullptr);
    grdMain->ClearFields();
    PrepareUnboundGrid(*grdMain);
    ResetToolbarButtons(*tbrMain, CanRunToolbarButton);
    owner.SetEnable(false);

    captions->Clear();
    m_problem->hide();
    m_readAgain.stop();
    readTotals.stop();
    areTotalsSlow = false;
    m_table = {.identity = {.name = m_table.identity.name}, .chooseMode = m_table.chooseMode};
    m_colourRules = {};
    m_totals.clear();
    m_visibilityRules.clear();
    toolbarText.clear();
    SetToolbar({});
    updatable.reset();
    typed.reset();
    total = 0;
    sums.Clear();
    loadAfterFirstPaint = false;
    state = {};
    Arrange();
}

void MyGrid::SaveGridSettings() {
    if (IsClosed())
        return;
    d->SaveLayout();
    if (ChooseMode())
        SaveRegSetting(DbTable() + u".ChooseCol"_s, QString::number(d->grdMain->Col()));
    else
        d->filters->Save();
}

bool MyGrid::IsClosed() const {
    return !d->grdMain->DataSource();
}
