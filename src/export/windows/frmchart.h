#pragma once

#include "db/queries/rowsource.h"
#include "export/writers/chartdata.h"
#include "ui/windows/appwindow.h"

class ListBox;
class MyGrid;
class QAbstractButton;
class QButtonGroup;

/// Draws the numbers of a table as a chart. It keeps the filters and the sort that the table had
/// when the window was opened, and follows changes of the records whenever the user comes back.
class frmChart : public AppWindow {
    Q_OBJECT

public:
    static void FormOpen(MyGrid& grid);

    const ChartData& Chart() const { return m_chart; }

private:
    /// Changes with every write to the database, by this user or another.
    using DataMark = std::pair<qint64, quint64>;
    static DataMark CurrentMark();

    frmChart(QWidget* owner, const RowSource& rows);

    QLayout* MakeFields();
    QLayout* MakeOptions();
    QLayout* MakeButtons();
    QString SettingKey(const QString& control) const;
    void LoadChartSettings();
    void SaveChartSettings() const;

    void BuildChart();
    void ApplyOptions();
    void Print();
    void ExportChartToExel();

    void Activate() override;
    void Unloading() override;

    RowSource m_rows;
    DataMark m_readAt;
    /// Those of `lstFields`, in its order.
    const std::vector<SourceColumn> m_columns;
    ChartData m_chart;

    QWidget* chrChart = nullptr;
    ListBox* lstFields = nullptr;
    QButtonGroup* optCharType = nullptr;
    QAbstractButton* chk3D = nullptr;
    QAbstractButton* chkShowTitle = nullptr;
    QAbstractButton* chkShowLegend = nullptr;
    QAbstractButton* chkRowLabels = nullptr;
    QPushButton* cmdExcel = nullptr;
    QPushButton* cmdPrint = nullptr;
};
