#include "grid/cells/reopening.h"

#include "db/currenterror.h"
#include "db/rows/navigation.h"
#include "db/statements.h"
#include "sql/text/clauses.h"
#include "ui/grid/gridcontrol.h"
#include "util/messages.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Where the user stands, to be found again among other rows.
class GridPlace {
public:
    explicit GridPlace(const GridControl& grid)
        : m_record(grid.Bookmark()),
          m_line(grid.Row()),
          m_col(grid.Col()),
          m_leftCol(grid.LeftCol()) {}

    /// False when the record is gone.
    bool ReturnTo(GridControl& grid) const {
        const bool found = grid.SetBookmark(m_record);
        if (found && m_line >= 0)
            grid.Scroll(0, grid.Row() - m_line);
        if (m_col >= 0 && m_col < grid.ColumnCount())
            grid.SetCol(m_col);
        if (m_leftCol >= 0 && m_leftCol < grid.ColumnCount())
            grid.SetLeftCol(m_leftCol);
        return found;
    }

private:
    QVariant m_record;
    int m_line;
    int m_col;
    int m_leftCol;
};

}  // namespace

bool ReopenRecordset(GridControl& grid, const QString& sql, bool keepPlace) {
    if (!grid.Update())
        return false;
    auto rows = std::make_shared<Recordset>();
    if (!OpenRecordset(*rows, sql)) {
        // A field of the sort may be gone.
        SelectClauses unsorted = SplitSelectClauses(sql);
        unsorted.orderBy.clear();
        if (!OpenRecordset(*rows, unsorted.ToText())) {
            const CurrentError reason = CurrentError::Last();
            grid.SetDataSource(nullptr);
            CurrentError::Last() = reason;
            return false;
        }
    }
    const GridPlace place(grid);
    const HoldEvents hold(grid);
    if (!grid.SetDataSource(rows))
        return false;
    if (keepPlace)
        place.ReturnTo(grid);
    return true;
}

bool RequeryGrid(GridControl& grid, const QString& statusText) {
    const std::shared_ptr<Recordset> rows = grid.DataSource();
    if (!rows || !grid.Update())
        return false;
    Messages& messages = Messages::Installed();
    if (!statusText.isEmpty())
        messages.ShowStatus(statusText);
    const bool done = Guarded(false, [&] {
        const GridPlace place(grid);
        const qint64 position = rows->AbsolutePosition();
        const HoldEvents hold(grid);
        rows->Requery();
        if (!place.ReturnTo(grid) && CountRecords(rows.get()) > 0)
            rows->SetAbsolutePosition(std::clamp<qint64>(position, 1, rows->RecordCount()));
        return true;
    });
    if (!statusText.isEmpty())
        messages.ShowStatus(u"Готово"_s);
    return done;
}
