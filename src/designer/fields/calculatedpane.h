#pragma once

#include "db/schema/design/fielddesign.h"

#include <QGroupBox>

class MemoBox;
class NameBox;
class QBoxLayout;
class QCheckBox;
class QLabel;
class QLayout;

/// The half of the field dialog for a calculated field: its formula, or the other table from which
/// it comes. Where an existing field comes from is shown, but can't be changed.
class CalculatedPane : public QGroupBox {
    Q_OBJECT

public:
    explicit CalculatedPane(const FieldDesign& field);

    /// Sets the field's kind too.
    void StoreIn(FieldDesign& field) const;

Q_SIGNALS:
    void SourceFieldChosen();

private:
    QBoxLayout* MakeFormula();
    QBoxLayout* MakeOtherTable();
    QLayout* MakeSource();
    QBoxLayout* MakeJoin();
    void Show(const FieldDesign& field);
    void ConnectInputs();

    ViewFieldSource Source() const;
    void RefreshControls();
    void OfferOtherTableFields();
    void ProposeJoin();
    void AskForNewForeignKey();

    QLabel* lblFormula;
    QLabel* lblFormulaTip;
    MemoBox* txtFormula;
    QCheckBox* chkOtherTable;
    QWidget* fraOtherTable;
    NameBox* cboOtherTable;
    NameBox* cboOtherTableField;
    NameBox* cboForeignKey;
    NameBox* cboOtherTableKey;
    QCheckBox* chkCreateForeignKey;
    QCheckBox* chkOtherTableFieldInput;

    const QString m_table;
    /// The formulas of a view that groups its rows are changed in its SQL.
    const bool m_isGrouped;
};
