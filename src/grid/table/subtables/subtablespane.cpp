#include "grid/table/subtables/subtablespane.h"

#include "db/cdb.h"
#include "db/dictionary.h"
#include "db/settings/subtabledefinition.h"
#include "db/tables/tables.h"
#include "grid/table/subtables/subtablepage.h"
#include "ui/controls/find.h"
#include "ui/controls/tabstrip.h"
#include "ui/controls/value.h"
#include "ui/windows/loadedwindows.h"
#include "util/text/patterns.h"
#include "util/text/quote.h"

#include <QStackedWidget>
#include <QVBoxLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

struct SubTablesPane::Private {
    Private(SubTablesPane& pane, const TableGrid& above) : pane(&pane), above(above) {}

    void MakeTabs();
    void AddTab(const SubTableDefinition& definition, const QString& subTable,
                const SettingsList& names);
    StripTab& TabOf(const SubTablePage& page) const;
    SubTablePage* Selected() const;
    SubTablePage* PageOf(const GridControl& grid) const;
    void NameTabs();
    void ShowSelected();

    SubTablesPane* const pane;
    const TableGrid& above;
    QString text;
    std::vector<SubTableDefinition> definitions;
    /// In the order of their tabs.
    QList<SubTablePage*> subTables;
    /// Found again when the tabs are made anew.
    QString lastSelected;

    TabStrip* tbsSub = Named<TabStrip>("tbsSub");
    QStackedWidget* pages = Named<QStackedWidget>("picSubGrids");
};

SubTablesPane::SubTablesPane(const TableGrid& above, QWidget* parent)
    : QWidget(parent), d(std::make_unique<Private>(*this, above)) {
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->setSpacing(0);
    all->addWidget(d->tbsSub);
    all->addWidget(d->pages, 1);
    connect(d->tbsSub, &TabStrip::Clicked, this, [this] { d->ShowSelected(); });
}

SubTablesPane::~SubTablesPane() = default;

QString SubTablesPane::Definitions() const {
    return d->text;
}

void SubTablesPane::SetDefinitions(const QString& definitions) {
    Close(u"*"_s);
    d->text = definitions.trimmed();
    d->definitions = SubTableDefinition::FromText(d->text);
    // Without a field of the main table there is nothing to show them for.
    std::erase_if(d->definitions, [](const auto& each) { return each.mainTableField.isEmpty(); });
}

bool SubTablesPane::HasTables() const {
    return !d->definitions.empty();
}

void SubTablesPane::Close(const QString& pattern) {
    if (const StripTab* selected = d->tbsSub->Selected())
        d->lastSelected = selected->objectName();
    for (SubTablePage* page : std::exchange(d->subTables, {})) {
        page->Close(IsLike(page->DbTable(), pattern, true));
        d->tbsSub->Remove(*d->tbsSub->Tabs().first());
        d->pages->removeWidget(page);
        // What lies on it is found by name no more.
        page->setParent(nullptr);
        DestroyWhenIdle(page);
    }
    d->text.clear();
    d->definitions.clear();
}

// The tabs.

void SubTablesPane::Private::MakeTabs() {
    CDb& db = CDb::Instance();
    QStringList subTables;
    QStringList names;
    for (const SubTableDefinition& each : definitions) {
        subTables += db.GetTableByCaption(each.table);
        for (const QString& table : {subTables.last(), PairName(subTables.last())})
            names +=
                {QuoteValue(table + u".Caption"_s), QuoteValue(table + u".TableDescription"_s)};
    }
    SettingsList settings;
    TableToDictionary(
        settings, u"SELECT SettingName, SettingValue FROM tblSettings WHERE SettingName IN ("_s +
                      names.join(u", ") + u')');
    for (size_t i = 0; i < definitions.size(); ++i)
        AddTab(definitions[i], subTables[qsizetype(i)], settings);
    if (StripTab* last = tbsSub->Find(lastSelected)) {
        const QSignalBlocker notRead(tbsSub);
        tbsSub->Select(*last);
    }
}

void SubTablesPane::Private::AddTab(const SubTableDefinition& definition, const QString& subTable,
                                    const SettingsList& settings) {
    const QString caption = subTable.isEmpty()
                                ? definition.table
                                : CDb::Instance().GetTableCaption(subTable, true, &settings);
    auto* page = new SubTablePage(definition, subTable, caption, above);
    subTables += page;
    pages->addWidget(page);
    // Made last, it would be reached last.
    QWidget::setTabOrder(tbsSub, page);
    StripTab& tab = tbsSub->Add(subTable.isEmpty() ? definition.table : subTable, caption);
    if (!IsSameBaseTable(subTable, above.DbTable())) {
        const QString description = u".TableDescription"_s;
        const QString own = settings.Value(subTable + description);
        tab.SetToolTip(own.isEmpty() ? settings.Value(PairName(subTable) + description) : own);
    }
    connect(page, &SubTablePage::PlaceChanged, tbsSub, [this] { NameTabs(); });
    connect(page, &SubTablePage::RecordsChanged, pane, &SubTablesPane::RecordsChanged);
    connect(page, &SubTablePage::WindowWanted, pane, &SubTablesPane::WindowWanted);
    connect(&page->Grid(), &QWidget::customContextMenuRequested, pane,
            [this, page](QPoint point) { Q_EMIT pane->MenuWanted(page->Grid(), point); });
}

StripTab& SubTablesPane::Private::TabOf(const SubTablePage& page) const {
    return *tbsSub->Tabs()[subTables.indexOf(&page)];
}

SubTablePage* SubTablesPane::Private::Selected() const {
    return subTables.value(tbsSub->currentIndex());
}

SubTablePage* SubTablesPane::Private::PageOf(const GridControl& grid) const {
    const auto found = std::ranges::find_if(
        subTables, [&](const SubTablePage* page) { return &page->Grid() == &grid; });
    return found == subTables.end() ? nullptr : *found;
}

/// The one that is looked at tells where its user is.
void SubTablesPane::Private::NameTabs() {
    for (const SubTablePage* page : std::as_const(subTables)) {
        const QString place = page == Selected() ? page->Place() : QString();
        const QString caption =
            place.isEmpty() ? page->Caption() : u"%1 (%2)"_s.arg(page->Caption(), place);
        // A strip lays all its tabs out when one is named.
        if (TabOf(*page).Caption() != caption)
            TabOf(*page).SetCaption(caption);
    }
}

/// Another tab was chosen.
void SubTablesPane::Private::ShowSelected() {
    if (!pane->Commit())
        return;
    SubTablePage* page = Selected();
    if (!page || !above.Grid().DataSource())
        return;
    pages->setCurrentWidget(page);
    if (!page->IsRead())
        page->ShowRecord();
    NameTabs();
}

TabStrip& SubTablesPane::Tabs() const {
    return *d->tbsSub;
}

void SubTablesPane::Select(const QString& table) {
    if (StripTab* tab = d->tbsSub->Find(table))
        d->tbsSub->Select(*tab);
}

// The rows.

void SubTablesPane::ShowRecord() {
    if (d->subTables.isEmpty() && HasTables())
        d->MakeTabs();
    SubTablePage* selected = d->Selected();
    if (!selected)
        return;
    for (SubTablePage* page : std::as_const(d->subTables)) {
        if (page != selected)
            page->Forget();
    }
    d->pages->setCurrentWidget(selected);
    selected->ShowRecord();
}

void SubTablesPane::SetUpAllColumns() {
    if (d->subTables.isEmpty())
        ShowRecord();
    for (SubTablePage* page : std::as_const(d->subTables)) {
        if (!page->Grid().HasDataColumns())
            page->ShowRecord();
    }
}

void SubTablesPane::Requery() {
    if (SubTablePage* selected = d->Selected())
        selected->ShowRecord();
}

void SubTablesPane::RebuildToolbars() {
    for (SubTablePage* page : std::as_const(d->subTables))
        page->RebuildToolbar();
}

void SubTablesPane::Sort(GridControl& grid, const QString& gridSort) {
    if (SubTablePage* page = d->PageOf(grid))
        page->SortBy(SortFromText(gridSort));
}

std::optional<ParentRecord> SubTablesPane::ParentOf(const GridControl& grid) const {
    const SubTablePage* page = d->PageOf(grid);
    return page ? page->Parent() : std::nullopt;
}

void SubTablesPane::ApplyAddedLevels() {
    if (SubTablePage* selected = d->Selected())
        selected->ApplyAddedLevels();
}

bool SubTablesPane::Commit() {
    for (SubTablePage* page : QList(d->subTables)) {
        if (page->Commit())
            continue;
        if (d->subTables.contains(page)) {
            const QSignalBlocker notRead(d->tbsSub);
            d->tbsSub->Select(d->TabOf(*page));
            d->pages->setCurrentWidget(page);
            SetFocusSafe(&page->Grid());
        }
        return false;
    }
    return true;
}

bool SubTablesPane::HasPendingEdit() const {
    return std::ranges::any_of(Grids(), &GridControl::HasPendingEdit);
}

// Who looks for one of them.

QList<GridControl*> SubTablesPane::Grids() const {
    QList<GridControl*> grids;
    for (const SubTablePage* page : std::as_const(d->subTables))
        grids += &page->Grid();
    return grids;
}

QList<RecordView*> SubTablesPane::Views() const {
    QList<RecordView*> views;
    for (SubTablePage* page : std::as_const(d->subTables))
        views += &page->View();
    return views;
}

GridControl* SubTablesPane::Current() const {
    const SubTablePage* selected = d->Selected();
    return selected ? &selected->Grid() : nullptr;
}

GridControl* SubTablesPane::Find(const QString& table) const {
    const auto found = std::ranges::find(d->subTables, table, &SubTablePage::DbTable);
    return found == d->subTables.end() ? nullptr : &(*found)->Grid();
}

QString SubTablesPane::TotalsLine(GridControl& grid, const QString& gridSql) const {
    const SubTablePage* page = d->PageOf(grid);
    return page ? page->TotalsLine(gridSql) : QString();
}

QString SubTablesPane::CaptionOf(const GridControl& grid) const {
    const SubTablePage* page = d->PageOf(grid);
    return page ? page->Caption() : QString();
}
