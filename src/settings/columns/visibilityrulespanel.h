#pragma once

#include "db/settings/visibilityrule.h"

#include <QWidget>

#include <memory>

class CheckedList;
class GridColumn;
class ListEditor;
class QLabel;

/// The rules that show a table's fields by the values of the current record, behind a link that
/// folds them away.
class VisibilityRulesPanel : public QWidget {
    Q_OBJECT

public:
    explicit VisibilityRulesPanel(const QString& table);
    ~VisibilityRulesPanel() override;

    ListEditor& List() const { return *m_list; }
    /// Unfolds the panel when there are rules.
    void Show(const VisibilityRules& rules);
    VisibilityRules Rules() const;

private:
    QLayout* MakeHead();
    void SetUnfolded(bool unfolded);
    void ChooseShownFields(GridColumn& column);

    const QString m_table;
    QWidget* const picConditionalVisibility;
    QLabel* const lblConditionalVisibility;
    ListEditor* const m_list;
    const std::unique_ptr<CheckedList> m_tickList;
};
