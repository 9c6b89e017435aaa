#pragma once

#include "db/schema/design/fielddesign.h"
#include "designer/fields/fieldplace.h"
#include "ui/windows/appwindow.h"

class CalculatedPane;
class ComboBox;
class QCheckBox;
class QLabel;
class QLayout;
class QLineEdit;
class QRadioButton;
class StoredPane;

/// Adds a field to a table or view, or changes one. Users other than administrators can only look.
/// It stays open with its inputs until the field is saved or the user cancels.
class frmAddField : public AppWindow {
    Q_OBJECT

public:
    /// Opens the dialog for a field of the grid's table, or for a new one when `field` is empty. It
    /// takes the place of one that is open.
    static void FormOpen(const GridWindowCall& call, const QString& field);

private:
    frmAddField(QWidget* owner, const FieldPlace& place, const FieldDesign& field);
    QLayout* MakeNames();
    QLayout* MakeLooks();
    QLayout* MakeKinds();
    void LoadFieldProperties();
    void ShowLooks(const FieldProperties& properties);
    void ConnectInputs();

    /// Returns `field` with what the user has entered.
    FieldDesign WithInputs(FieldDesign field) const;
    void RefreshControlsByType();
    void OfferFormats();
    void SetDefaultFieldName();
    void ChangeType();
    void ChangeKind();
    /// Names a new field after the field of the other table, unless the user has named it.
    void ChangeSource();

    void Save();
    void GoTo(DesignFinding::Input input);

    bool eventFilter(QObject* watched, QEvent* event) override;
    void Unloading() override;

    QLineEdit* txtField;
    QLineEdit* txtFieldCaption;
    QLabel* lblOrder;
    QLineEdit* txtOrder;
    QLineEdit* txtDescription;
    QLabel* lblFormat;
    QLabel* lblFormatTip;
    ComboBox* cboFormat;
    QLabel* lblLinkButton;
    ComboBox* cboLinkButton;
    QCheckBox* chkWrapText;
    QRadioButton* optTypeStored;
    QRadioButton* optTypeCalc;
    StoredPane* m_stored;
    CalculatedPane* m_calculated;

    FieldPlace m_place;
    const FieldDesign m_loaded;
    QString m_loadedPosition;
    /// The properties of an existing field were cleared for another type.
    bool m_isReset = false;
    QString m_nameFromSource;
};

/// Returns the rows "FieldAdd" and "FieldProp" for toolbars and menus.
GridWindow AddFieldWindow();
GridWindow FieldPropertiesWindow();
