#pragma once

#include <QString>
#include <QStringList>
#include <QVariant>

#include <optional>

class Recordset;

/// One column of a grid, or one field box of a record form, as this room sees it.
struct ViewField {
    QString dataField;
    QString caption;
    QVariant value;      ///< in the current row
    QVariant initValue;  ///< in a record form: as it was when the record was loaded
    int type = 0;        ///< ADO type
    QVariant footer;     ///< the first total under the column, unformatted
};

/// What shows a table: a grid or a record form. Texts that name fields of "the current record"
/// get their values here.
class RecordView {
public:
    virtual ~RecordView() = default;

    virtual QString DbTable() const = 0;
    virtual QString BaseDbTable() const = 0;
    /// The rows behind it; nothing when it is closed.
    virtual Recordset* Rows() const = 0;
    virtual bool IsAddingRow() const = 0;
    /// A cell is open.
    virtual bool IsEditing() const { return false; }
    /// Columns were made: a grid before its first opening has none.
    virtual bool HasFields() const = 0;
    /// The data fields of a grid's columns, in the order on screen.
    virtual QStringList DataFields() const { return {}; }
    /// By data field, exactly.
    virtual std::optional<ViewField> FindField(const QString& dataField) const = 0;
    virtual std::optional<ViewField> FindFieldByCaption(const QString& caption) const = 0;
    /// Makes a hidden column visible.
    virtual void ShowField(const QString&) {}
};
