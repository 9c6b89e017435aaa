#pragma once

#include "reports/model/reportfieldlist.h"

#include <QGroupBox>

class ComboBox;
class ListBox;
class QCheckBox;
class QLabel;
class QPushButton;
class ReportFiltersPane;

/// The report designer's panel for fields, group, order, totals, charts and filters.
class ReportParamsPanel : public QGroupBox {
    Q_OBJECT

public:
    ReportParamsPanel();

    /// Fields that are hidden from the user are left out. `source` has no fields when the report's
    /// source can't be read, and the lists then show what was stored.
    void Show(const ReportDefinition& report, const ReportFieldList& source);
    /// Shows the ticks that a run has added.
    void ShowPreparedRun(const ReportDefinition& report);
    /// Takes in the filter being typed. Returns false when it was refused.
    [[nodiscard]] bool Commit();
    void ReadInto(ReportDefinition& report) const;

private:
    QLayout* MakeFields();
    QLayout* MakeGrouping();
    QLayout* MakeCharts();
    void UpdateControlStates();
    void HideGroupColumn();

    bool m_sqlHasOrder = false;

    ListBox* lstFields = nullptr;
    QPushButton* cmdCheckAllItems = nullptr;
    QPushButton* cmdUncheckAllItems = nullptr;
    QPushButton* cmdFieldsMoveUp = nullptr;
    QPushButton* cmdFieldsMoveDown = nullptr;
    QLabel* lblGroup = nullptr;
    ComboBox* cboGroup = nullptr;
    QCheckBox* chkGroupCount = nullptr;
    QLabel* lblSort = nullptr;
    ComboBox* cboSort = nullptr;
    QCheckBox* chkDesc = nullptr;
    QLabel* lblSubtotals = nullptr;
    ListBox* lstSubtotals = nullptr;
    ListBox* lstGrandTotals = nullptr;
    ListBox* lstChartFields = nullptr;
    QCheckBox* chkChartAtFirst = nullptr;
    QCheckBox* chkChartAtEnd = nullptr;
    QCheckBox* chkChartBySubtotals = nullptr;
    QCheckBox* chkPrintFilters = nullptr;
    ReportFiltersPane* m_filters = nullptr;
};
