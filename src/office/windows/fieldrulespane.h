#pragma once

#include "office/word/exportfieldrules.h"

#include <QWidget>

class GridColumn;
class ListEditor;
class QLabel;
struct GridStyle;

/// Edits the rules of a table's export to Word, those of one field at a time.
class FieldRulesPane : public QWidget {
    Q_OBJECT

public:
    FieldRulesPane(const QString& table, const ExportFieldRules& rules);

    /// Returns false, and keeps the field that is shown, when the open cell is refused.
    bool ShowFieldRules(const QString& field, const QString& caption);
    /// Takes in what is being typed. Returns false when it is refused, which the user was told.
    [[nodiscard]] bool Commit();
    /// Returns the rules of all fields.
    ExportFieldRules Rules() const;

private:
    void FillList(GridColumn& column);
    void FollowChange(GridColumn& column);
    void SetRuleParameterColumns();
    void ChooseColour();
    void PaintColour(int row, GridStyle& style) const;

    const QString m_table;
    /// The editor has the newer state of those of `m_field`.
    ExportFieldRules m_rules;
    QString m_field;
    QLabel* const lblFieldsRools;
    ListEditor* const m_editor;
};
