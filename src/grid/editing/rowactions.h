#pragma once

#include "db/records/recorddeletion.h"

#include <QString>

#include <functional>

class GridControl;

// What the buttons do in any grid whose rows are edited in place, main grid or sub-table.

/// Opens a new row for typing. Returns false when no row can be added.
bool StartNewRow(GridControl& grid);
/// Opens the current cell for typing, or else the first one that can be edited.
void StartEditing(GridControl& grid);
/// Asks, then deletes the selected rows or else the current one, without the rows of their own
/// sub-tables. Returns true when they are deleted; the caller then reloads the grid.
bool DeleteSelectedRows(GridControl& grid);

/// Runs an operation on records, and shows why it was refused or failed. Returns true when it
/// succeeded. `place` names the operation in the error message.
bool RunRecordOperation(const QString& place, const std::function<void()>& operation);

/// Returns the deletion of these rows of the grid. Throws when the user may delete none of them.
RecordDeletion PrepareDeletion(const GridControl& grid, const QVariantList& bookmarks);
/// Asks whether to delete. "Нет" is preselected when more than one row would go, and when the
/// question comes again with `news`, since a second Enter may be on its way.
bool ConfirmDeletion(const QString& question, qsizetype rowCount, const QString& news = {});

/// Calls `ask`, which returns false when the user cancels, and calls it again while others have
/// linked other rows to the records during the question. `news` is then a paragraph that says so,
/// and else empty. Returns false when the user cancels.
bool AskWithLinks(const RecordDeletion& deletion,
                  const std::function<bool(const QString& news)>& ask);

/// Returns what the first columns show of the current record, by which people know it, in a
/// paragraph of its own.
QString FirstValues(const GridControl& grid);
/// When only one row is marked, makes it current, so that the user sees which record he deletes.
/// Returns false when the present row can't be left.
bool ShowSingleMark(GridControl& grid);

/// Returns the question before the selected rows or the current one are deleted. With `onlyLink`
/// the record itself stays, and `caption` names the link table.
QString BuildDeleteConfirmation(const GridControl& grid, bool onlyLink = false,
                                const QString& caption = {});
/// Returns a paragraph about the rows that stay and go on naming the deleted records, or an empty
/// text when there are none. Of hidden rows it only says that there are some.
QString BuildRemainingRowsWarning(const RecordDeletion& deletion,
                                  const std::vector<LinkedTable>& deletedWith);
/// Returns the question before the current row is copied, whichever rows are selected.
QString BuildDuplicateConfirmation(const GridControl& grid);
/// Returns what the status line says after a duplication.
QString BuildDuplicatedNotice(int copies);
/// Returns a paragraph about the rows on screen that a command on all rows leaves out, because the
/// filters no longer match them. Returns an empty text when there are none.
QString BuildKeptRowsText(qsizetype rows);
/// Returns the line that tells how many records a run over many has left out.
QString BuildSkippedText(int records);
