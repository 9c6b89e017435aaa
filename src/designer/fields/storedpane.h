#pragma once

#include "db/schema/design/fielddesign.h"
#include "designer/fields/fieldtypeoffer.h"

#include <QGroupBox>

class ComboBox;
class QBoxLayout;
class QCheckBox;
class QLabel;
class ValueListPane;

/// The half of the field dialog for a stored field: its type and the rules for its values.
class StoredPane : public QGroupBox {
    Q_OBJECT

public:
    explicit StoredPane(const FieldDesign& field);

    /// Shows the properties that belong here, and leaves the type alone.
    void Show(const FieldProperties& properties);
    void StoreIn(FieldDesign& field) const;
    FieldTypeOffer Type() const;
    bool HasValueList() const;
    /// Enables the inputs that suit the type. A field that holds links can't have a value list.
    void RefreshControls(bool holdsLinks);
    /// Asks which other fields belong to the unique index of `field`, as the user has named it.
    void ChooseUniqueFields(const FieldDesign& field);

Q_SIGNALS:
    void TypeChosen();
    void ValueListSwitched();
    void UniqueIndexChosen();

private:
    QBoxLayout* MakeTypeRow();
    QBoxLayout* MakeDefaultRow();
    QBoxLayout* MakeFlagsRow();
    void OfferForType();

    ComboBox* cboType;
    QLabel* imgType;
    QLabel* lblEditMask;
    QLabel* lblEditMaskTip;
    ComboBox* cboEditMask;
    QLabel* lblDefaultValue;
    ComboBox* cboDefaultValue;
    QLabel* lblUnique;
    ComboBox* cboUnique;
    QCheckBox* chkRequired;
    QCheckBox* chkConfidential;
    ValueListPane* m_valueList;

    /// The key is required and unique by nature, and has no other properties.
    const bool m_isKey;
    QStringList m_uniqueFields;
};
