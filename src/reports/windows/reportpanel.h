/*
 * Declares the group box that edits a report's heading data and its look. Show loads a report into
 * it, and ReadInto puts the edited values into one.
 */
#pragma once

#include "reports/model/reportdefinition.h"

#include <QGroupBox>

class ComboBox;
class QLabel;
class QLineEdit;
class QPushButton;

/// The report designer's first panel: title, output, styles and template.
class ReportPanel : public QGroupBox {
    Q_OBJECT

public:
    ReportPanel();

    void Show(const ReportDefinition& report);
    void ReadInto(ReportDefinition& report) const;

private:
    void MakeControls();
    void UpdateControlStates();
    void ChooseTemplateFile();
    void OpenTemplateFile();
    void EditStyles();
    void EditHtml();

    // Kept here because no control holds these two texts; empty when the report has none of its
    // own.
    QString m_styles;
    QString m_html;

    QLineEdit* txtReportTitle = nullptr;
    ComboBox* cboOutIn = nullptr;
    QPushButton* cmdStyles = nullptr;
    QLabel* lblTemplate = nullptr;
    QLabel* lblTemplateTip = nullptr;
    QLineEdit* txtTemplate = nullptr;
    QPushButton* cmdChooseTemplateFile = nullptr;
    QPushButton* cmdOpenTemplate = nullptr;
    QPushButton* cmdHtml = nullptr;
};
