#include "ui/grid/gridparts.h"

#include "ui/windows/runlater.h"
#include "util/messages.h"

#include <QScopeGuard>
#include <QThread>

#include <utility>

using namespace Qt::StringLiterals;

namespace {

/// The events of a grid without a host.
GridEvents silent;

}  // namespace

GridParts::GridParts(GridControl& control)
    : grid(control),
      events(&silent),
      columns(*this),
      model(*this),
      cursor(*this),
      row(*this),
      cell(*this),
      marks(*this),
      painter(*this),
      keys(*this),
      drag(*this),
      view(*this),
      frame(*this),
      tips(*this) {
    m_letGo.setInterval(1000);
    QObject::connect(&m_letGo, &QTimer::timeout, &m_letGo, [this] { LetGo(); });
    columns.Clear();
}

GridParts::~GridParts() {
    model.Attach(nullptr);
}

void GridParts::SetEvents(GridEvents* host) {
    events = host ? host : &silent;
    m_toldInit = false;
}

void GridParts::Call(const Event& event) {
    ++m_handlers;
    const auto done = qScopeGuard([this] { --m_handlers; });
    event(*events);
}

bool GridParts::Tell(const Event& event) {
    if (events == &silent)
        return true;
    try {
        if (!std::exchange(m_toldInit, true))
            Call([this](GridEvents& host) { host.AfterInit(grid); });
        Call(event);
        return true;
    } catch (const std::exception& error) {
        Messages::Installed().ShowErrorMessage(grid.objectName(), error);
        return false;
    }
}

void GridParts::AskLooks(const Event& event) {
    try {
        Call(event);
    } catch (const std::exception&) {
        // The cell keeps its previous look.
    }
}

bool GridParts::Refuse(const DbError& error) {
    errorText = error.Text();
    bool shown = false;
    Tell([&](GridEvents& host) { host.Error(grid, error, shown); });
    if (!shown)
        Messages::Installed().ShowMessage(error.Text(), Messages::Icon::Critical);
    return false;
}

void GridParts::TellUnreadable(const DbError& error) {
    // All cells that are painted at the same time report the error once.
    if (std::exchange(m_unreadable, error))
        return;
    RunLater(&grid, [this] {
        const DbError told = *std::exchange(m_unreadable, {});
        Tell([&](GridEvents& host) { host.Unreadable(grid, told); });
    });
}

void GridParts::KeepForHandlers(std::shared_ptr<void> thing) {
    if (!thing)
        return;
    m_kept.push_back(std::move(thing));
    m_letGo.start();
}

void GridParts::LetGo() {
    // While a nested event loop runs, a handler has not returned yet, perhaps one outside the grid.
    if (m_handlers > 0 || QThread::currentThread()->loopLevel() > 1)
        return;
    m_letGo.stop();
    std::exchange(m_kept, {}).clear();
}

void GridParts::Changed(const GridColumn& column, int changes) {
    if (columns.IndexOf(column) < 0)
        return;
    if (changes & FieldChange)
        model.ColumnsChanged();
    if (changes & PlacesChange) {
        frame.PlaceColumns();
        cursor.ColumnsChanged();
    }
    if (changes & (HeadingChange | FooterChange))
        frame.LayOut();
    view.RepaintCells();
}

void GridParts::PressButton(GridColumn& column) {
    // The host may want to explain why the list can't be opened.
    if (column.CellButton() || column.Locked() || !column.Grid().AllowUpdate())
        Tell([&](GridEvents& host) { host.ButtonClick(column); });
    else
        cell.List().Open(column);
}
