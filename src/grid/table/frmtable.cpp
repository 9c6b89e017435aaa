#include "grid/table/frmtable.h"

#include "db/cdb.h"
#include "db/host.h"
#include "db/tables/tables.h"
#include "grid/columns/columnlookup.h"
#include "grid/table/mygrid.h"
#include "grid/table/takechoice.h"
#include "ui/controls/find.h"
#include "ui/controls/value.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/fonts.h"
#include "ui/looks/twips.h"
#include "ui/windows/formposition.h"
#include "ui/windows/loadedwindows.h"
#include "ui/windows/runlater.h"
#include "ui/windows/screenroom.h"
#include "util/messages.h"
#include "util/text/quote.h"

#include <QApplication>
#include <QKeyEvent>
#include <QRandomGenerator>
#include <QToolBar>
#include <QVBoxLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// The same records may have been changed in the window that closes.
void RefreshTablesOf(QWidget& window) {
    for (MyGrid* grid : window.findChildren<MyGrid*>()) {
        RunLater(grid, [grid] {
            if (grid->isVisible() && !grid->IsClosed() && !grid->HasPendingEdit() &&
                !QApplication::activeModalWidget())
                grid->RefreshIfWritten();
        });
    }
}

}  // namespace

frmTable::frmTable(QWidget* owner, const TableWindow& options, bool chooseMode)
    : AppWindow(owner), mgrdMain(Named<MyGrid>("mgrdMain")) {
    SetTableCaption(options.tableCaption);
    auto* rows = new QVBoxLayout(this);
    const int margin = ToPixels(90);
    rows->setContentsMargins(margin, margin, margin, margin);
    rows->addWidget(mgrdMain);

    mgrdMain->SetDbTable(options.dbTable);
    mgrdMain->SetChooseMode(chooseMode);
    mgrdMain->OpenGrid(options.filtersFullString);
    if (!options.presentKey.isEmpty() && mgrdMain->KeyField() == options.otherTableKey)
        mgrdMain->GoToRecord(options.presentKey);
    // An import is shown in the order of its file.
    if (options.dbTable == u"_TmpImport") {
        for (GridColumn* column : mgrdMain->MainGrid().ColumnsInOrder())
            column->SetHeadSort(false);
    }
    Place();
    if (options.moveRightDown)
        ShowNewColumn();
    if (!chooseMode)
        SetFocusSafe(&mgrdMain->MainGrid());
}

void frmTable::SetTableCaption(const QString& caption) {
    setWindowTitle(u"Таблица "_s + QuoteValue(caption, u'"'));
}

/// As the user left it, else wide enough for its columns and its toolbar.
void frmTable::Place() {
    constexpr int frame = 900;  // with record selectors and scroll bar
    // The toolbar has just got its buttons. In a pick list it shares its row with the search box.
    const QToolBar& toolbar = mgrdMain->MainToolbar();
    toolbar.layout()->activate();
    const int toolbarRow = toolbar.parentWidget()->sizeHint().width();
    const int width =
        frame + std::max(int(GetVisibleColumnsWidth(mgrdMain->MainGrid()) * TextScale()),
                         ToTwips(toolbarRow));
    const QSize room = ToTwips(RoomOnScreen(*screen()).size());
    // Below this the panes above and below the rows would have no row of their own.
    constexpr int useful = 8400;
    LoadFormPosition(
        *this, {.key = windowTitle(),
                .defaultWidth = std::min(width, room.width() * 9 / 10),
                .defaultHeight = std::max(int(useful * TextScale()), room.height() * 65 / 100)});
}

/// The window that was opened before stays in sight.
void frmTable::ShowNewColumn() {
    const int step = ToPixels(420);
    move(pos() + QPoint(step, step));
    GridControl& grid = mgrdMain->MainGrid();
    GridColumn& last = grid.Columns(grid.ColumnCount() - 1);
    last.SetWidth(1600);
    if (grid.ColumnCount() > 10)
        grid.SetLeftCol(last.ColIndex());
}

bool frmTable::AboutToClose() {
    // The end of the program waits for nobody: closing the grid tells what is lost.
    return Host::Installed().IsShuttingDown() || mgrdMain->CommitPending();
}

void frmTable::Unloading() {
    SaveFormPosition(*this, {.key = windowTitle()});
    mgrdMain->CloseGrid();
    Messages::Installed().ShowStatus(u"Готово"_s);
    if (!mgrdMain->ChooseMode() && parentWidget())
        RefreshTablesOf(*parentWidget());
}

bool frmTable::KeyDown(QKeyEvent& event) {
    const bool isEnter = event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
    const bool chooses = isEnter && !(event.modifiers() & ~Qt::KeypadModifier) &&
                         mgrdMain->ChooseMode() && mgrdMain->ActiveControlName() == u"grdMain" &&
                         !mgrdMain->MainGrid().EditActive();
    if (chooses)
        mgrdMain->Choose();
    return chooses;
}

void frmTable::keyPressEvent(QKeyEvent* event) {
    const int key = event->key();
    const bool isSearching = mgrdMain->ActiveControlName() == u"txtQuickSearch";
    // No control wanted it: nothing is being typed.
    if (key == Qt::Key_Escape && mgrdMain->ChooseMode())
        Unload();
    else if (key == Qt::Key_Down && isSearching)
        mgrdMain->MoveNext();
    else if (key == Qt::Key_Up && isSearching)
        mgrdMain->MovePrevious();
    else
        AppWindow::keyPressEvent(event);
}

namespace {

/// With the name and the caption of a table that is there. Without a name there is none.
TableWindow WithTable(TableWindow options) {
    CDb& db = CDb::Instance();
    if (options.tableCaption.isEmpty())
        options.tableCaption = db.GetTableCaption(options.dbTable, true);
    if (TableExists(options.dbTable))
        return options;
    if (!options.dbTable.isEmpty())
        Messages::Installed().ShowStatus(
            u"Таблица "_s + QuoteValue(options.dbTable, u'"') + u" в базе данных не найдена!"_s, 4);
    options.dbTable = db.GetTableByCaption(options.tableCaption);
    Messages::Installed().ShowStatus(u"Готово"_s);
    return options;
}

frmTable* MakeWindow(const TableWindow& wanted, bool chooseMode) {
    if (!CDb::Instance().DatabaseIsOpen())
        return nullptr;
    const TableWindow options = WithTable(wanted);
    if (options.dbTable.isEmpty())
        return nullptr;
    Messages::Installed().ShowStatus(u"Загрузка..."_s);
    QWidget* owner =
        wanted.modal || chooseMode ? QApplication::activeWindow() : FindWindow(u"frmMain"_s);
    auto* window = new frmTable(owner, options, chooseMode);
    Messages::Installed().ShowStatus(u"Готово"_s);
    return window;
}

/// Now and then, so that nobody wonders for long.
void TellWhyReadOnly(const MyGrid& grid) {
    if (grid.IsClosed() || grid.RecordsetUpdatable() || grid.EditInForm() ||
        QRandomGenerator::global()->bounded(10) != 0)
        return;
    Messages::Installed().ShowNotice(
        u"Таблица "_s + QuoteValue(grid.DbTable(), u'"') +
            u" необновляемая, так как содержит вычисляемые поля с подзапросом SELECT"_s,
        4);
}

}  // namespace

frmTable* OpenTableWindow(const TableWindow& options) {
    frmTable* window = MakeWindow(options, false);
    if (!window)
        return nullptr;
    if (options.modal) {
        window->OpenModal();
        return nullptr;
    }
    window->Open();
    TellWhyReadOnly(window->Grid());
    return window;
}

QString ChooseFromTable(const TableWindow& options) {
    frmTable* window = MakeWindow(options, true);
    // Closed without a choice, its grid is gone.
    if (!window || !window->OpenModal())
        return {};
    const QString value = TakeChoice(window->Grid(), options);
    window->Unload();
    return value;
}
