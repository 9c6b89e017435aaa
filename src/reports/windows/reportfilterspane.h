#pragma once

#include "reports/model/reportfieldlist.h"

#include <QWidget>

class GridColumn;
class ListEditor;
class QLabel;
class QPushButton;

/// The filter rows of the report designer. For an SQL text with filter markers there is one row
/// for each marker, and the user only enters the values.
class ReportFiltersPane : public QWidget {
    Q_OBJECT

public:
    ReportFiltersPane();

    /// `source` has no fields when the report's source can't be read.
    void Show(const ReportDefinition& report, const ReportFieldList& source);
    /// Takes in the cell being typed. Returns false when it was refused, and the user knows why.
    [[nodiscard]] bool Commit();
    std::vector<FilterRow> Rows() const;

private:
    void SetUpColumns();
    void UpdateColumns();
    QStringList Captions() const;
    const ReportField* CurrentField() const;
    QStringList CurrentOperators() const;
    void FillList(GridColumn& column);
    void CompletePhrase(GridColumn& column, const QString& typed);
    void CompleteRow(const GridColumn& changed);

    ReportFieldList m_source;
    QString m_sourceName;
    bool m_hasMarkers = false;
    /// The field whose values the column "Value" offers. Reading them can take long.
    QString m_listedField;

    ListEditor* const m_list;
    QLabel* const lblFilters;
    QPushButton* const cmdFiltersAdd;
    QPushButton* const cmdFiltersDelete;
};
