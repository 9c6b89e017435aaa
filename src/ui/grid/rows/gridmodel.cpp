#include "ui/grid/rows/gridmodel.h"

#include "ui/grid/celltext.h"
#include "ui/grid/gridparts.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

GridModel::GridModel(GridParts& parts) : m_parts(parts) {}

void GridModel::Attach(std::shared_ptr<Recordset> rows) {
    if (m_rows) {
        m_rows->disconnect(this);
        m_parts.row.StopWatching(*m_rows);
        // The recordset may be in the middle of a call, so it must not be destroyed yet.
        m_parts.KeepForHandlers(m_rows);
    }
    m_rows = std::move(rows);
    if (m_rows) {
        m_parts.row.Watch(*m_rows);
        connect(m_rows.get(), &Recordset::CurrentRowChanged, this, &GridModel::MoveRow);
        connect(m_rows.get(), &Recordset::RowChanged, this, &GridModel::ShowRow);
        connect(m_rows.get(), &Recordset::RowAdded, this, &GridModel::AddRow);
        connect(m_rows.get(), &Recordset::RowDeleted, this, &GridModel::RemoveRow);
        connect(m_rows.get(), &Recordset::AllChanged, this, &GridModel::ShowOtherRows);
    }
    StartAnew();
}

void GridModel::StartAnew() {
    if (IsOpen() && m_parts.columns.IsEmptyState())
        m_parts.columns.MakeFrom(*m_rows);
    m_parts.columns.Link(IsOpen() ? m_rows.get() : nullptr);
    m_parts.cell.RemoveBox();
    beginResetModel();
    m_lines = WantedLines();
    endResetModel();
}

int GridModel::Records() const {
    return IsOpen() ? int(std::max<qint64>(m_rows->RecordCount(), 0)) : 0;
}

bool GridModel::HasEmptyLine() const {
    return IsOpen() && m_parts.settings.allowAddNew && m_rows->Updatable();
}

int GridModel::WantedLines() const {
    return Records() + int(m_parts.row.IsNew()) + int(HasEmptyLine());
}

int GridModel::EmptyLine() const {
    return HasEmptyLine() ? m_lines - 1 : -1;
}

int GridModel::CurrentLine() const {
    if (m_parts.row.IsNew())
        return Records();
    return IsOpen() ? int(std::max<qint64>(m_rows->AbsolutePosition(), 0)) - 1 : -1;
}

QVariant GridModel::Value(int line, int field) const {
    if (!IsOpen() || line < 0 || field < 0)
        return Values::Empty();
    try {
        const bool isNew = m_parts.row.IsNew() && line == Records();
        return isNew ? m_rows->Fields(field).Value() : m_rows->ValueAt(line + 1, field);
    } catch (const DbError& error) {
        // A row that can't be read is painted empty. A lock is temporary, but a damaged file has to
        // be reported, and so has a query that the user did not wait for.
        if (error.kind() == DbError::Kind::Damaged || error.kind() == DbError::Kind::Stopped ||
            error.kind() == DbError::Kind::Disconnected || error.kind() == DbError::Kind::Other)
            m_parts.TellUnreadable(error);
        return Values::Empty();
    }
}

QVariant GridModel::Bookmark(int line) const {
    return IsOpen() && line >= 0 ? m_rows->BookmarkAt(line + 1) : Values::Null();
}

void GridModel::Recount() {
    const int wanted = WantedLines();
    if (wanted > m_lines) {
        beginInsertRows({}, m_lines, wanted - 1);
        m_lines = wanted;
        endInsertRows();
    } else if (wanted < m_lines) {
        beginRemoveRows({}, wanted, m_lines - 1);
        m_lines = wanted;
        endRemoveRows();
    }
}

void GridModel::AddRow() {
    Recount();
    m_parts.view.RepaintCells();
}

void GridModel::ColumnsChanged() {
    const int wanted = m_parts.columns.Count();
    if (wanted > m_columns) {
        beginInsertColumns({}, m_columns, wanted - 1);
        m_columns = wanted;
        endInsertColumns();
    } else if (wanted < m_columns) {
        m_parts.cell.RemoveBox();
        beginRemoveColumns({}, wanted, m_columns - 1);
        m_columns = wanted;
        endRemoveColumns();
    }
    m_parts.columns.Link(IsOpen() ? m_rows.get() : nullptr);
}

void GridModel::MoveRow() {
    m_parts.row.Follow();
    Recount();
    m_parts.cursor.Follow();
}

void GridModel::ShowRow() {
    m_parts.row.Follow();
    // Other rows may show the same joined record.
    m_parts.view.RepaintCells();
}

void GridModel::RemoveRow(qint64 position) {
    const int line = int(position) - 1;
    if (line >= 0 && line < m_lines) {
        if (line == m_parts.cell.Line())
            m_parts.cell.RemoveBox();
        beginRemoveRows({}, line, line);
        --m_lines;
        endRemoveRows();
    }
    MoveRow();
}

void GridModel::ShowOtherRows() {
    StartAnew();
    m_parts.cursor.StartAnew(false);
}

int GridModel::rowCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : m_lines;
}

int GridModel::columnCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : m_columns;
}

QVariant GridModel::data(const QModelIndex& index, int role) const {
    const GridColumn& column = m_parts.columns[index.column()];
    // A screen reader would say "-1".
    if (role == Qt::AccessibleTextRole && column.Items().GetPresentation() == ValueItems::CheckBox)
        return IsTicked(Value(index.row(), GridColumns::FieldOf(column))) ? u"Да"_s : u"Нет"_s;
    if (role != Qt::DisplayRole && role != Qt::EditRole)
        return {};
    return m_parts.painter.Text(column, index.row());
}

QVariant GridModel::headerData(int section, Qt::Orientation orientation, int role) const {
    if (role != Qt::DisplayRole)
        return {};
    return orientation == Qt::Horizontal ? QVariant(m_parts.columns[section].Caption())
                                         : QVariant(section + 1);
}

Qt::ItemFlags GridModel::flags(const QModelIndex& index) const {
    // Whether a cell can be edited is decided when the user tries to open it.
    return QAbstractTableModel::flags(index) | Qt::ItemIsEditable;
}
