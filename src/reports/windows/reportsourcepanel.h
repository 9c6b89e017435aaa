#pragma once

#include "reports/model/reportdefinition.h"

#include <QGroupBox>

class MemoBox;
class NameBox;
class QLabel;
class QRadioButton;

/// The report designer's panel for the source: a table or view, or an SQL text.
class ReportSourcePanel : public QGroupBox {
    Q_OBJECT

public:
    ReportSourcePanel();

    void Show(const ReportDefinition& report);
    void ReadInto(ReportDefinition& report) const;
    /// Returns the box of the chosen kind of source.
    QWidget* SourceBox() const;

Q_SIGNALS:
    /// The user has chosen a table or view from the list.
    void ViewChosen();
    /// The user has left a box or switched the kind of source, which may be the same as before.
    void SourceEdited();

private:
    void MakeControls();
    void ShowSourceBox();
    bool eventFilter(QObject* watched, QEvent* event) override;

    QRadioButton* optSourceView = nullptr;
    QRadioButton* optSourceSql = nullptr;
    NameBox* cboView = nullptr;
    MemoBox* txtSql = nullptr;
    QLabel* lblSqlTip = nullptr;
};
