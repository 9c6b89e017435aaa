#pragma once

#include <QString>
#include <QStringList>
#include <QVariant>

#include <optional>

class Recordset;

/// One column of a grid, or one field box of a record form, as the `db` library sees it.
struct ViewField {
    QString dataField;
    QString caption;
    QVariant value;      ///< The value in the current row.
    QVariant initValue;  ///< In a record form, the value as it was loaded.
    int type = 0;        ///< The ADO type.
    QVariant footer;     ///< The column's first total, unformatted.
};

/// A grid or a record form. Texts that refer to fields of the current record get their values from
/// it.
class RecordView {
public:
    virtual ~RecordView() = default;

    virtual QString DbTable() const = 0;
    virtual QString BaseDbTable() const = 0;
    /// Returns null while the view is closed.
    virtual Recordset* Rows() const = 0;
    virtual bool IsAddingRow() const = 0;
    /// Returns whether the view shows a record of its own, which does not depend on `Rows`.
    virtual bool HoldsRecord() const { return IsAddingRow(); }
    /// Returns whether a cell is open for typing.
    virtual bool IsEditing() const { return false; }
    /// Returns false for a grid that has never been opened and so has no columns.
    virtual bool HasFields() const = 0;
    /// Returns the data fields of a grid's columns in their order on screen.
    virtual QStringList DataFields() const { return {}; }
    /// Matches the data field exactly, never a caption.
    virtual std::optional<ViewField> FindField(const QString& dataField) const = 0;
    virtual std::optional<ViewField> FindFieldByCaption(const QString& caption) const = 0;
    /// Returns the current row of a table below this very record, where the view knows it.
    virtual const RecordView* SubRecord(const QString&) const { return nullptr; }
    /// Makes a hidden column visible.
    virtual void ShowField(const QString&) {}
};
