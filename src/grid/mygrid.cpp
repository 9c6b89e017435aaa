/*
 * Shows the rows of one table in a grid, with caption, description and count above them and an
 * error line between. `OpenGrid` closes what was open and runs `Private::Open` inside `Read`,
 * which turns a `DbError` into the text of `lblError`; `Refresh` runs `Private::Reload` the same
 * way. Both fetch through `ReadRows`, which takes its SQL from `query`, so `Open` fills `query`
 * before it reads. The grid reports back through `GridEvents`, which `Private` implements.
 */
#include "grid/mygrid.h"

#include "data/dberror.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/fields.h"
#include "db/navigation.h"
#include "db/rights.h"
#include "db/statements.h"
#include "db/tables.h"
#include "grid/columns/fieldcolumns.h"
#include "grid/gridrecordview.h"
#include "grid/tableidentity.h"
#include "grid/tablesettings.h"
#include "grid/viewquery.h"
#include "ui/controls/find.h"
#include "ui/fonts.h"
#include "ui/grid/gridcontrol.h"
#include "ui/tags.h"
#include "util/messages.h"
#include "util/text/numbers.h"
#include "util/values/value.h"

#include <QApplication>
#include <QLabel>
#include <QVBoxLayout>

#include <functional>

using namespace Qt::StringLiterals;

struct MyGrid::Private : GridEvents {
    /// Tells in the grid why it failed. False then.
    bool Read(const QString& statusText, const std::function<void()>& work);
    void Open();
    void Reload(const GridReload& reload);
    std::shared_ptr<Recordset> ReadRows();
    void Count();
    void ShowPlace();
    void ShowError(const DbError& error);

    void RowColChange(GridControl&, const QVariant&, int) override { ShowPlace(); }
    void Unreadable(GridControl&, const DbError& error) override { ShowError(error); }
    void FormatText(GridColumn& column, QString& text, const QVariant& bookmark) override;

    TableIdentity table{.table = u"qdfMain"_s};
    ViewQuery query;
    // Set by `Count` and zero while closed. `ShowPlace` compares it with the rows shown to tell
    // whether a filter is at work.
    int total = 0;

    QLabel* txtTableCaption = Named<QLabel>("txtTableCaption");
    QLabel* txtTableDescription = Named<QLabel>("txtTableDescription");
    QLabel* txtTotalCount = Named<QLabel>("txtTotalCount");
    QLabel* lblError = Named<QLabel>("lblError");
    GridControl* grdMain = Named<GridControl>("grdMain");
    // Must stay below `table` and `grdMain`: members are initialized in the order of their
    // declaration, and this one takes both.
    GridRecordView view{table, *grdMain};
};

namespace {

/// The user's sort, without what the table has no more.
ViewQuery QueryOf(const TableSettings& settings) {
    ViewQuery query{.table = settings.Table()};
    // The first field is the key only if its name ends in "ID". "OrderID" would do; with "Code"
    // the key stays empty, and `Reload` then ignores `goToId`.
    const QStringList fields = GetTableFieldNames(query.table);
    if (!fields.isEmpty() && fields.first().endsWith(u"ID"))
        query.key = fields.first();
    query.sort = SortFromText(settings.UserValue(u"GridSort"_s));
    // When no field names come back, the whole sort is dropped, and the rows are read without one.
    std::erase_if(query.sort, [&](const SortField& each) { return !fields.contains(each.field); });
    return query;
}

QFont FontOf(const TableSettings& settings) {
    const QString name = settings.Value(u"FontName"_s);
    const double points = TextToDouble(settings.Value(u"FontSize"_s));
    // A size of zero or less counts as not set and gives 8.25 points.
    return MakeFont(name.isEmpty() ? u"MS Sans Serif"_s : name, points > 0 ? points : 8.25);
}

/// Begins at the first column. A text at the right edge takes what room there is; numbers and dates
/// don't.
void ShowColumns(GridControl& grid) {
    QList<GridColumn*> columns = grid.ColumnsInOrder();
    // Hidden columns go first, or the current cell could land on one, and the last column might
    // not be the one at the right edge.
    erase_if(columns, [](const GridColumn* column) { return !column->Visible(); });
    if (columns.isEmpty())
        return;
    grid.SetCol(columns.first()->ColIndex());
    grid.SetLeftCol(columns.first()->ColIndex());
    // The type comes from the open rows, so the data source must be set before this function runs.
    grid.SetExtendRightColumn(
        Ado::IsText(GetFieldTypeInRecordset(grid.DataSource().get(), columns.last()->DataField())));
}

/// One blank column across the whole width.
void ShowEmpty(GridControl& grid) {
    grid.SetDataSource(nullptr);
    grid.ClearFields();
    grid.Columns(1).SetVisible(false);
    grid.SetExtendRightColumn(true);
}

}  // namespace

MyGrid::MyGrid(QWidget* parent) : QWidget(parent), d(std::make_unique<Private>()) {
    // These texts come from settings and error messages. Without this, `QLabel` would guess the
    // format and could render a text with tags in it as markup.
    for (QLabel* text : {d->txtTableCaption, d->txtTableDescription, d->txtTotalCount, d->lblError})
        text->setTextFormat(Qt::PlainText);
    QFont bold = font();
    bold.setBold(true);
    d->txtTableCaption->setFont(bold);
    d->txtTableDescription->setForegroundRole(QPalette::PlaceholderText);
    // The width of the text is ignored, so a long description can't widen the window. It gets what
    // the caption and the count leave over.
    d->txtTableDescription->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    d->lblError->setWordWrap(true);
    d->lblError->setMargin(6);
    d->lblError->setAutoFillBackground(true);
    d->lblError->setBackgroundRole(QPalette::ToolTipBase);
    d->lblError->setForegroundRole(QPalette::ToolTipText);
    d->lblError->setTextInteractionFlags(Qt::TextSelectableByMouse);
    d->lblError->hide();

    ShowEmpty(*d->grdMain);
    // The grid gets a plain pointer to `Private`; the destructor takes it back.
    d->grdMain->SetEvents(d.get());
    d->grdMain->SetAllowUpdate(false);

    auto* captions = new QHBoxLayout;
    captions->setContentsMargins(6, 3, 6, 3);
    captions->setSpacing(12);
    captions->addWidget(d->txtTableCaption);
    captions->addWidget(d->txtTableDescription, 1);
    captions->addWidget(d->txtTotalCount);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addLayout(captions);
    rows->addWidget(d->lblError);
    rows->addWidget(d->grdMain, 1);
}

MyGrid::~MyGrid() {
    // `d` is destroyed before `QWidget` deletes its children. Without this the grid would outlive
    // the object it reports to.
    d->grdMain->SetEvents(nullptr);
}

QString MyGrid::DbTable() const {
    return d->table.table;
}

// Only notes the name. `query` still holds the old table, so until the next `OpenGrid` a `Refresh`
// of an open grid goes on reading that one.
void MyGrid::SetDbTable(const QString& table) {
    d->table.table = table;
}

QString MyGrid::BaseDbTable() const {
    return d->table.baseTable;
}

QString MyGrid::TableCaption() const {
    return d->txtTableCaption->text();
}

void MyGrid::SetTableCaption(const QString& caption) {
    d->txtTableCaption->setText(caption);
}

// Opening and closing.

void MyGrid::OpenGrid() {
    // Comes before everything else, so that a pending row of the old table is written or reported
    // even when the database is closed.
    CloseGrid();
    ShowEmpty(*d->grdMain);
    if (!CDb::Instance().IsOpen())
        return;
    // A failure may come after the rows were set but before their columns were. `ShowEmpty` then
    // takes the source away again, so `IsClosed` is true and `Refresh` will try a full opening.
    if (d->Read(u"Обновление..."_s, [this] { d->Open(); }))
        SetEnable(true);
    else
        // Columns that were not set up may show what the user may not see.
        ShowEmpty(*d->grdMain);
}

// The text of `lblError` is the result. Work can fail in two ways, by throwing a `DbError` or by
// the grid calling `Unreadable`, and both end in `ShowError`. So the label is cleared before the
// work and tested after it.
bool MyGrid::Private::Read(const QString& statusText, const std::function<void()>& work) {
    Messages& messages = Messages::Installed();
    if (!statusText.isEmpty())
        messages.ShowStatus(statusText);
    lblError->clear();
    try {
        work();
    } catch (const DbError& error) {
        ShowError(error);
    }
    lblError->setHidden(lblError->text().isEmpty());
    // Shown after a failure too, so the status line doesn't stay at the text of the work.
    messages.ShowStatus(u"Готово"_s);
    return lblError->isHidden();
}

void MyGrid::Private::ShowError(const DbError& error) {
    lblError->setText(u"Не удаётся прочитать таблицу: "_s + error.Text());
    lblError->show();
}

void MyGrid::Private::Open() {
    const TableSettings settings(table.table);
    txtTableCaption->setText(CDb::Instance().GetTableCaption(table.table, true, &settings.All()));
    txtTableDescription->setText(settings.Value(u"TableDescription"_s));
    grdMain->SetFont(FontOf(settings));
    table.baseTable = GetBaseTable(table.table);
    // `ReadRows` and `Count` use `query`, so it has to be set before both.
    query = QueryOf(settings);

    SetTagValue(grdMain, u"DbTable"_s, table.table);
    SetTagValue(grdMain, u"BaseDbTable"_s, table.baseTable);
    // Lives to the end of the function, across the new source, the columns and the count. `Count`
    // calls `ShowPlace` itself and needs no event for it.
    const HoldEvents hold(*grdMain);
    grdMain->SetDataSource(ReadRows());
    {
        const Reading reading(CDb::Instance().Con());
        LoadGridSettings(*grdMain, settings);
    }
    ShowSort(*grdMain, query.sort);
    // Comes after the settings are loaded, because it picks the first and last of the columns that
    // are visible by then.
    ShowColumns(*grdMain);
    Count();
}

std::shared_ptr<Recordset> MyGrid::Private::ReadRows() {
    // Asked for at each read instead of being kept from the opening, so a refresh uses the rules
    // as they are then.
    query.recordRules = GetRecordsPermissionWhere(query.table);
    auto rows = std::make_shared<Recordset>();
    Require(OpenRecordset(*rows, query.Sql()));
    return rows;
}

void MyGrid::CloseGrid() {
    // Fails when a pending row can't be written. Discarding that row lets the second call through,
    // and the user is told of the loss.
    if (!d->grdMain->SetDataSource(nullptr)) {
        d->grdMain->DiscardRow();
        d->grdMain->SetDataSource(nullptr);
        Messages::Installed().ShowMessage(u"Изменения последней строки не сохранены."_s,
                                          Messages::Icon::Warning);
    }
    d->lblError->hide();
    for (QLabel* text : {d->txtTableCaption, d->txtTableDescription, d->txtTotalCount})
        text->clear();
    // `table.table` stays, so `OpenGrid` can show the same table again.
    d->table.baseTable.clear();
    d->total = 0;
}

bool MyGrid::IsClosed() const {
    return !d->grdMain->DataSource();
}

bool MyGrid::Enable() const {
    // `isEnabledTo` looks no higher than this widget, so a disabled window around it doesn't
    // count.
    return !IsClosed() && d->grdMain->isEnabledTo(this);
}

void MyGrid::SetEnable(bool enable) {
    d->grdMain->setEnabled(enable);
}

// Reloading.

bool MyGrid::Refresh(const GridReload& reload) {
    if (!CDb::Instance().IsOpen())
        return false;
    // A closed grid is opened in full, and `reload` has no effect: there is no place to keep yet.
    if (IsClosed()) {
        OpenGrid();
        return !IsClosed();
    }
    // `Update` writes the pending row. When it is refused, the rows are not read, and the user's
    // changes stay in the grid.
    return d->grdMain->Update() && d->Read(reload.statusText, [&] { d->Reload(reload); });
}

void MyGrid::Private::Reload(const GridReload& reload) {
    // Either the caller or the general setting is enough to keep the place.
    const bool keepsPlace = reload.keepPoz || CDb::Instance().KeepPoz();
    const QVariant place = keepsPlace ? grdMain->Bookmark() : Values::Null();
    const int line = grdMain->Row();
    // Read before the grid is touched: if this throws, the old rows stay on screen with the error
    // above them.
    const std::shared_ptr<Recordset> rows = ReadRows();

    const HoldEvents hold(*grdMain);
    grdMain->SetDataSource(rows);
    // A record asked for by key wins over the old place; zero means that none was asked for.
    if (reload.goToId != 0 && !query.key.isEmpty()) {
        FindRecordByKey(rows.get(), query.key, reload.goToId);
    } else if (grdMain->SetBookmark(place) && line >= 0) {
        grdMain->Scroll(0, grdMain->Row() - line);
    }
    Count();
}

void MyGrid::Private::Count() {
    const int shown = CountRecords(grdMain->DataSource().get());
    // If the table can't be counted, the rows shown stand in for the total, and the text then
    // speaks of no filter.
    total = CDb::Instance().CountTotal(query.table).value_or(shown);
    ShowPlace();
}

void MyGrid::Private::ShowPlace() {
    Recordset* rows = view.Rows();
    if (!rows)
        return;
    const int place = RecordsetPosition(rows, &view);
    const int shown = CountRecords(rows);
    // At the third of 20 rows in a table of 50 this gives "3/20 (отфильтровано)  всего 50", and
    // with all rows shown "3/50".
    txtTotalCount->setText(
        shown < total ? u"%1/%2 (отфильтровано)  всего %3"_s.arg(place).arg(shown).arg(total)
                      : u"%1/%2"_s.arg(place).arg(shown));
}

int MyGrid::RecordCount() const {
    return CountRecords(d->view.Rows());
}

int MyGrid::TotalCount() const {
    return d->total;
}

int MyGrid::AbsolutePozition() const {
    return RecordsetPosition(d->view.Rows(), &d->view);
}

std::shared_ptr<Recordset> MyGrid::MainRecordset() const {
    return d->grdMain->DataSource();
}

GridControl& MyGrid::MainGrid() const {
    return *d->grdMain;
}

void MyGrid::RowColChange() {
    d->ShowPlace();
}

bool MyGrid::HasPendingEdit() const {
    return d->grdMain->HasPendingEdit();
}

QString MyGrid::ActiveControlName() const {
    return d->grdMain->isAncestorOf(QApplication::focusWidget()) ? d->grdMain->objectName()
                                                                 : QString();
}

QList<RecordView*> MyGrid::Views() const {
    return {&d->view};
}

// Replaces the text by five asterisks except in the current cell. Column and row must both match,
// so the other cells of the current row are masked as well.
void MyGrid::Private::FormatText(GridColumn& column, QString& text, const QVariant& bookmark) {
    const bool isCurrent = column.ColIndex() == grdMain->Col() && bookmark == grdMain->Bookmark();
    if (!isCurrent)
        text = u"*****"_s;
}

// Sub-tables: there are none yet.

QString MyGrid::SubTables() const {
    return {};
}

QList<GridControl*> MyGrid::SubGrids() const {
    return {};
}

GridControl* MyGrid::GetCurrentSubGrid() const {
    return nullptr;
}

void MyGrid::CloseSubTables(const QString&) {}

void MyGrid::RquerySub() {}
