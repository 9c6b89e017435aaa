#include "grid/table/mygrid.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/tables/tables.h"
#include "grid/columns/columnstate.h"
#include "grid/gridwindow.h"
#include "grid/table/commands/gridcommands.h"
#include "grid/table/commands/toolbarmenu.h"
#include "grid/table/menus/gridmenus.h"
#include "grid/table/mygridparts.h"
#include "grid/toolbar/gridtoolbar.h"
#include "ui/controls/toolbar.h"
#include "ui/controls/value.h"
#include "ui/looks/icons.h"
#include "ui/windows/appwindow.h"
#include "ui/windows/heldinput.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QRegularExpression>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

MyGrid::Private::Private(MyGrid& grid) : TableGrid("grdMain", "lblError"), owner(grid) {
    readTotals.setSingleShot(true);
    readTotals.callOnTimeout([this] {
        // Behind a preview the rows are those of its pages.
        if (IsBehindWindow())
            return readTotals.start();
        Step([this] { ReadTotals(std::chrono::milliseconds::max()); });
    });
}

MyGrid::MyGrid(QWidget* parent) : QWidget(parent), d(std::make_unique<Private>(*this)) {
    AddGridButtons(*d->tbrMain, CanRunToolbarButton);
    AddToolbarButton(*d->tbrChoose, {.key = u"Choose"_s,
                                     .caption = u"Выбрать"_s,
                                     .tip = u"Выбрать запись (Enter)"_s,
                                     .picture = GetIcon(u"CHOOSE"_s)});
    d->tbrChoose->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    d->lblQuickSearch->setText(u"Поиск:"_s);

    auto* toolbar = new QWidget;
    auto* buttons = new QHBoxLayout(toolbar);
    buttons->setContentsMargins(4, 2, 4, 2);
    for (QWidget* control :
         std::initializer_list<QWidget*>{d->lblQuickSearch, d->txtQuickSearch, d->tbrChoose})
        buttons->addWidget(control);
    buttons->addWidget(d->tbrMain, 1);

    auto* rows = new QWidget;
    rows->setLayout(d->MakeLayout());
    d->panes = new PaneFrame({.toolbar = toolbar,
                              .filterBar = d->filters,
                              .tip = d->tip,
                              .tree = d->tree,
                              .caption = d->captions,
                              .grid = rows,
                              .subTables = d->subTables,
                              .pictures = d->pictures,
                              .rightPanel = d->rightPanel});
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->addWidget(d->panes);
    SetChooseMode(false);
    SetEnable(false);

    ConnectGridMenus(*this);
    if (const QString key = u"SetFields"_s; HasGridWindow(key))
        connect(d->rightPanel, &RightPanel::SetupWanted, this, [this, key] {
            OpenGridWindow(key,
                           {.owner = *this, .grid = MainGrid(), .page = u"lstRightPanelFields"_s});
        });
    connect(d->tbrMain, &QToolBar::actionTriggered, this,
            [this](QAction* button) { RunToolbarButton(*this, *button); });
    d->tbrMain->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(d->tbrMain, &QWidget::customContextMenuRequested, this, [this](QPoint point) {
        MakeToolbarMenu(*this).Show(*this, d->tbrMain->mapToGlobal(point));
    });
    connect(d->tbrChoose, &QToolBar::actionTriggered, this, &MyGrid::Choose);
    connect(d->txtQuickSearch, &QLineEdit::returnPressed, this, &MyGrid::Choose);
    connect(d->txtQuickSearch, &QLineEdit::textEdited, this, [this](const QString& text) {
        const int column = d->grdMain->Col();
        d->filters->SearchFor(text,
                              column < 0 ? QString() : d->grdMain->Columns(column).DataField());
    });
    connect(d->panes, &PaneFrame::Moved, this, [this](PaneBar bar) { d->SavePaneSize(bar); });
    connect(d->filters, &FilterBar::CommandWanted, this,
            [this](const QString& key) { RunToolbarButton(*this, key); });
    connect(d->filters, &FilterBar::Changed, this, [this] {
        if (!ChooseMode() && !IsOnForUser(u"AutoRefresh"_s))
            return;
        // A click at a row may have ended the filter.
        const bool isClick = HeldInput::WasClickIn(*d->grdMain);
        const QVariant row = d->grdMain->Bookmark();
        Refresh({.statusText = u"Обновление..."_s,
                 .refreshTree = CDb::Instance().BuildTreeAfterFilters()});
        if (isClick && d->grdMain->Bookmark() != row)
            HeldInput::ClickHasMissed();
    });
    connect(d->tree, &TreePane::BranchPicked, this, [this] {
        if (!CommitPending())
            return d->tree->Choose(d->m_table.query.branch);
        // A typed query gives way.
        if (SqlVisible())
            d->filters->SetSql(GetViewSql());
        Refresh({.statusText = ActiveFilters() > 0
                                   ? u"Фильтруем по ветке дерева (с учетом фильтров) ..."_s
                                   : u"Фильтруем по ветке дерева..."_s});
    });
    connect(d->subTables, &SubTablesPane::RecordsChanged, this,
            [this] { Refresh({.keepPoz = true, .afterSave = true}); });
    connect(d->subTables, &SubTablesPane::WindowWanted, this,
            [this](const QString& key, GridControl& grid) {
                if (!CommitPending())
                    return;
                // A button would lose the focus: it is disabled while the rows are read again.
                grid.setFocus();
                OpenGridWindow(key, GridWindowCall::AtCurrentColumn(*this, grid));
            });
    connect(d->tip, &GridTip::Closed, this, [this] {
        SetGridTipVisible(false);
        // The tip belongs to the table: it is closed for all its users.
        Step([&] { CDb::Instance().StoreSetting(DbTable() + u".GridTipVisible"_s, u"0"_s); });
    });
}

MyGrid::~MyGrid() = default;

// The table.

QString MyGrid::DbTable() const {
    return d->m_table.identity.name;
}

void MyGrid::SetDbTable(const QString& table) {
    d->m_table.identity = {.name = table.isEmpty() ? u"qdfMain"_s : table};
}

QString MyGrid::BaseDbTable() const {
    return d->m_table.identity.baseTable;
}

QString MyGrid::TableType() const {
    if (d->m_table.identity.type.isEmpty())
        d->m_table.identity.type = GetDbObjectType(DbTable());
    return d->m_table.identity.type;
}

QString MyGrid::ViewSql() const {
    return d->m_table.identity.sql;
}

QString MyGrid::TableCaption() const {
    return d->captions->Caption();
}

void MyGrid::SetTableCaption(const QString& caption) {
    d->m_table.caption = caption;
    d->captions->SetCaption(caption);
}

QString MyGrid::TableTypeCaption() const {
    return d->captions->TypeCaption();
}

void MyGrid::SetTableTypeCaption(const QString& caption) {
    d->captions->SetTypeCaption(caption);
}

QString MyGrid::TableDescription() const {
    return d->captions->Description();
}

void MyGrid::SetTableDescription(const QString& description) {
    d->captions->SetDescription(description);
}

const OpenTable& MyGrid::Table() const {
    return d->m_table;
}

const SettingsList& MyGrid::Settings() const {
    return d->m_table.settings.All();
}

void MyGrid::RefreshSettings() {
    d->m_table.settings = TableSettings(DbTable());
}

// Choosing.

bool MyGrid::ChooseMode() const {
    return d->m_table.chooseMode;
}

void MyGrid::SetChooseMode(bool on) {
    d->m_table.chooseMode = on;
    for (QWidget* control :
         std::initializer_list<QWidget*>{d->lblQuickSearch, d->txtQuickSearch, d->tbrChoose})
        control->setVisible(on);
}

void MyGrid::Choose() {
    // With nothing to choose the focus stays in the search box: in the grid, the next letters would
    // start a new record.
    if (!CommitPending() || AbsolutePozition() == 0 || !ShowsOwnRecords())
        return;
    SetFocusSafe(d->grdMain);
    window()->hide();
}

bool MyGrid::Enable() const {
    return !IsClosed() && d->grdMain->isEnabledTo(this);
}

void MyGrid::SetEnable(bool enable) {
    for (QAction* button : d->tbrMain->actions())
        button->setEnabled(enable && d->IsButtonOn(button->objectName()));
    EnableToolbarButtons(*d->tbrChoose, enable && ShowsOwnRecords());
    d->grdMain->setEnabled(enable);
    d->filters->setEnabled(enable);
}

// Where it is.

QString MyGrid::ActiveControlName() const {
    const QWidget* focused = QApplication::focusWidget();
    if (!focused || !isAncestorOf(focused))
        return {};
    // A grid as a whole: what has the focus inside it has no name that others know.
    for (const QWidget* control = focused; control != this; control = control->parentWidget()) {
        if (qobject_cast<const GridControl*>(control))
            return control->objectName();
    }
    return focused->objectName();
}

QWidget* MyGrid::ParentForm() const {
    return window();
}

int MyGrid::MainTab() const {
    static const QRegularExpression numbered(u"^mgrd(\\d+)$"_s);
    return numbered.match(objectName()).captured(1).toInt();
}

QList<RecordView*> MyGrid::Views() const {
    return QList<RecordView*>{&d->m_view} + d->subTables->Views();
}

bool MyGrid::PreviewKey(QKeyEvent& event) {
    return RunGridKey(*this, event);
}

void MyGrid::keyReleaseEvent(QKeyEvent* event) {
    const int key = event->key();
    if (key == Qt::Key_Shift || key == Qt::Key_Control || key == Qt::Key_Alt) {
        d->ApplyAddedLevels();
        d->subTables->ApplyAddedLevels();
    }
    QWidget::keyReleaseEvent(event);
}
