#pragma once

#include "db/settings/fieldproperties.h"
#include "ui/controls/listbuttons.h"

#include <QWidget>

class NameBox;
class QBoxLayout;
class QCheckBox;
class QLayout;
class QRadioButton;

/// The part of the field dialog that gives a stored field values to choose from: typed one by one,
/// from a table, or from a query.
class ValueListPane : public QWidget {
    Q_OBJECT

public:
    explicit ValueListPane(const QString& table);

    void Show(const FieldProperties& properties);
    /// Leaves `properties` alone unless the user has changed something here, so values that were
    /// added to the list while the dialog was open are kept.
    void StoreIn(FieldProperties& properties) const;
    bool IsOn() const;

Q_SIGNALS:
    void Switched();

private:
    QLayout* MakeTable();
    QBoxLayout* MakeList();
    QBoxLayout* MakeOptions();
    void ConnectInputs();

    FieldProperties WithInputs(FieldProperties properties) const;
    void RefreshControls();
    void OfferTableFields();
    void AddValue();
    void EditValue();

    QCheckBox* chkLookups;
    QWidget* fraLookups;
    QRadioButton* optLookupsTable;
    NameBox* cboLookupsTable;
    QWidget* lblLookupsTableField;
    NameBox* cboLookupsTableField;
    QRadioButton* optLookups;
    ListBox* lstLookupsList;
    QAbstractButton* cmdLookupsListAdd;
    ListButtons m_listButtons;
    QCheckBox* chkAddIntoList;
    QCheckBox* chkDropDownList;
    QCheckBox* chkSortLookups;
    QCheckBox* chkMultipleCheck;

    /// The inputs as they were first shown.
    std::optional<FieldProperties> m_loaded;
};
