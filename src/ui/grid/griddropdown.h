#pragma once

#include "ui/grid/cellpopup.h"
#include "ui/grid/gridcontrol.h"

/// The list of many columns that opens under a cell. One serves all grids of a window, which attach
/// it to their columns. It shows a recordset of its own; choosing a row writes the value of its
/// `DataField` into the cell.
///
/// Its columns and events are those of the grid inside, `List`.
class GridDropDown : public QObject, public CellPopup {
    Q_OBJECT

public:
    explicit GridDropDown(QObject* parent = nullptr);
    ~GridDropDown() override;

    GridControl& List() { return *m_list; }
    std::shared_ptr<Recordset> DataSource() const { return m_list->DataSource(); }
    void SetDataSource(std::shared_ptr<Recordset> rows) { m_list->SetDataSource(std::move(rows)); }
    /// Empty: the first visible column, for both.
    QString DataField() const;
    void SetDataField(const QString& field) { m_dataField = field; }
    /// The column that is matched while typing.
    QString ListField() const;
    void SetListField(const QString& field) { m_listField = field; }

    bool IsOpen() const { return m_popup.isVisible(); }
    /// Of the chosen row, or Null.
    QVariant Bookmark() const { return m_list->Bookmark(); }
    QVariant Value() const override;
    QString Text() const override;

    // For the cells.
    QWidget& Window() override { return m_popup; }
    QSize WantedSize() const override { return m_list->sizeHint(); }
    bool Find(const QString& text, bool beginning) override;
    void MoveBy(int lines) override;
    bool HasChoice() const override;
    void TellShown();
    void TellChosen(GridColumn& cell);

private:
    QFrame m_popup;
    GridControl* m_list;
    QString m_dataField;
    QString m_listField;
};
