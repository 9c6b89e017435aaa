/*
 * Holds what dialogs that make documents from a grid's records have in common: reaching the grid,
 * asking for an output file, running the work of buttons and keeping the window's position. The
 * dialog remembers the grid together with the table it showed at opening, and Grid checks both
 * before each use. Work started by a button goes through Run, which turns exceptions into
 * messages. The free functions at the end find the grid's current record and can be used without a
 * dialog.
 */
#include "export/windows/documentdialog.h"

#include "grid/table/mygrid.h"
#include "grid/table/rowsourceof.h"
#include "ui/controls/find.h"
#include "ui/controls/value.h"
#include "ui/forms/dialogparts.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/formposition.h"
#include "util/files/fileerror.h"
#include "util/messages.h"

#include <QDialogButtonBox>
#include <QLineEdit>
#include <QPushButton>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace {

void TellTableClosed() {
    Messages::Installed().ShowMessage(u"Таблица закрыта. Откройте ее и повторите команду."_s,
                                      Messages::Icon::Warning);
}

}  // namespace

DocumentDialog::DocumentDialog(MyGrid& grid, const QString& positionKey)
    : AppWindow(grid.window()),
      m_grid(&grid),
      m_table(grid.DbTable()),
      m_positionKey(positionKey) {}

// The grid may be closed or switched to another table while the dialog is open. Null is returned
// then, so that no document is made from the wrong table; callers have to ask again each time and
// not keep the pointer.
MyGrid* DocumentDialog::Grid() const {
    return m_grid && !m_grid->IsClosed() && m_grid->DbTable() == m_table ? m_grid.get() : nullptr;
}

std::optional<RowSource> DocumentDialog::Rows() const {
    if (Grid())
        return RowSourceOf(*Grid());
    TellTableClosed();
    return {};
}

std::optional<SourceRecord> DocumentDialog::CurrentRecord() const {
    if (Grid())
        return RequireCurrentRecord(*Grid());
    TellTableClosed();
    return {};
}

// A FileError is reported here and then treated like an answer without a file: the result is
// empty, and the cursor returns to the box with its text selected for correction.
std::optional<OutputFile> DocumentDialog::AskForOutput(const QString& path, QLineEdit* box) {
    std::optional<OutputFile> file;
    try {
        file = OutputFile::Ask(path);
    } catch (const FileError& error) {
        Messages::Installed().ShowMessage(error.Text(), Messages::Icon::Warning);
    }
    if (!file)
        SetFocusSafe(box, {.selectAll = true});
    return file;
}

void DocumentDialog::ShowStoredFileNames() const {
    // The sub-tables are queried again only after the main grid was refreshed successfully.
    if (Grid() && Grid()->Refresh({.keepPoz = true, .keepSaved = true}))
        Grid()->RquerySub();
}

// Qt doesn't support exceptions that leave a slot, so they end here. The source of the error is
// composed from names: dialog "frmA" and handler "cmdOK" give "frmA.cmdOK_Click".
void DocumentDialog::Run(const QString& handler, const std::function<void()>& work) const {
    try {
        work();
    } catch (const std::exception& error) {
        Messages::Installed().ShowErrorMessage(u"%1.%2_Click"_s.arg(Name(), handler), error);
        // Work that was broken off may have left its progress in the status line, so the line is
        // reset.
        Messages::Installed().ShowStatus(u"Готово"_s);
    }
}

QWidget* DocumentDialog::MakeDialogButtons() {
    const DialogButtons buttons = MakeOkAndCancel(*this);
    cmdOK = buttons.ok;
    SetDefaultButton(cmdOK);
    connect(cmdOK, &QPushButton::clicked, this, [this] {
        // Run returns normally even when Accept throws, so a dialog that was hidden before the
        // failure is still unloaded below. One that is still visible stays open for another try.
        Run(u"cmdOK"_s, [this] { Accept(); });
        // `Accept` hides the dialog when the work begins.
        if (isHidden())
            Unload();
    });
    return buttons.box;
}

QAbstractButton* DocumentDialog::MakePictureButton(const char* name, const QString& icon,
                                                   const QString& tip, std::function<void()> work) {
    auto* button = Named<QToolButton>(name);
    button->setIcon(QIcon::fromTheme(icon));
    button->setToolTip(tip);
    button->setAccessibleName(tip);
    // The lambda copies the work, because the parameter is gone by the time of a click. The
    // button's object name serves as the handler's name in error messages.
    connect(button, &QToolButton::clicked, this, [=, this] { Run(button->objectName(), work); });
    return button;
}

void DocumentDialog::LoadPosition(int defaultWidth, int defaultHeight) {
    LoadFormPosition(
        *this,
        {.key = m_positionKey, .defaultWidth = defaultWidth, .defaultHeight = defaultHeight});
}

// The key is the same as in LoadPosition, so the saved position is found at the next opening.
void DocumentDialog::Unloading() {
    SaveFormPosition(*this, {.key = m_positionKey});
}

std::optional<SourceRecord> CurrentRecordOf(MyGrid& grid) {
    const std::optional<RowSource> rows = RowSourceOf(grid);
    // On the empty line the source would offer some other patient's record.
    const bool isOnRecord =
        grid.AbsolutePozition() > 0 && grid.MainGrid().GetAddState() == GridControl::NotAdding;
    // Current is called only when the grid stands on a record. A position of 0 or less, or a line
    // that is being added, gives an empty result.
    return rows && isOnRecord ? rows->Current() : std::nullopt;
}

std::optional<SourceRecord> RequireCurrentRecord(MyGrid& grid) {
    // Pending edits are stored first, so that the document gets the values on screen. When that
    // fails, the result is empty and the request to choose a record isn't shown.
    if (!grid.CommitPending())
        return {};
    std::optional<SourceRecord> record;
    try {
        record = CurrentRecordOf(grid);
    } catch (const DbError& error) {
        // Only a record that has vanished is handled here, with a warning and an early return that
        // avoids a second message. Other database errors go on to the caller.
        if (error.kind() != DbError::Kind::RowGone)
            throw;
        Messages::Installed().ShowMessage(error.Text(), Messages::Icon::Warning);
        return {};
    }
    if (!record)
        Messages::Installed().ShowMessage(
            u"Выберите в таблице запись, для которой нужно создать документ."_s,
            Messages::Icon::Warning);
    return record;
}
