#pragma once

#include "reports/model/reporterror.h"
#include "reports/model/sourcechange.h"
#include "ui/windows/appwindow.h"

#include <functional>

class ReportPanel;
class ReportParamsPanel;
class ReportSourcePanel;

/// The window in which a report is designed, stored and run.
class frmReport : public AppWindow {
    Q_OBJECT

public:
    /// Opens the report that is stored under `reportName`, such as "Report3", or a new one when the
    /// name is empty. A window that shows it already is raised.
    static void FormOpen(QWidget* owner, const QString& reportName);

private:
    frmReport(QWidget* owner, const QString& reportName, const ReportDefinition& report);

    bool IsNew() const { return m_reportName.isEmpty(); }
    QLayout* MakeButtons();
    void SetTabOrder();
    void ShowTitle(const QString& title);
    ReportDefinition Definition() const;

    void ReadStoredSource();
    void FollowSource();
    void Save();
    void Run(bool showSql);

    /// Shows what `work` throws, and puts the focus on the control at fault.
    void Handle(const QString& place, const std::function<void()>& work);
    void FocusCause(ReportError::Cause cause);

    bool KeyDown(QKeyEvent& event) override;
    void Unloading() override;

    const QString m_reportName;
    ReportSource m_source;

    ReportPanel* const picReport;
    ReportSourcePanel* const picSource;
    ReportParamsPanel* const picParams;
};
