#pragma once

#include <QWidget>

class ComboBox;
class MemoBox;
class QCheckBox;
class QFormLayout;
class QLineEdit;
struct TableProperties;

/// Edits the plain properties of a table: its caption, descriptions, font and way of editing. For a
/// view it also opens the SQL text.
class GeneralPanel : public QWidget {
public:
    explicit GeneralPanel(const QString& table);

    void Show(const TableProperties& properties);
    /// Puts the inputs into `properties`. An empty number leaves its property as it is.
    void Read(TableProperties& properties) const;
    /// Selects the text of the caption and gives it the focus.
    void FocusCaption();

private:
    QFormLayout* MakeLeftColumn();
    QFormLayout* MakeRightColumn();
    QLayout* MakeTypeRow();
    void EditViewSql(QWidget& button);

    const QString m_table;
    QLineEdit* const txtTableCaption;
    QLineEdit* const txtTableDescription;
    QCheckBox* const chkGridTipVisible;
    MemoBox* const txtGridTipText;
    ComboBox* const cboFontName;
    ComboBox* const cboFontSize;
    QLineEdit* const txtGridRowHeight;
    QLineEdit* const txtHeadLines;
    QCheckBox* const chkEditInForm;
    QCheckBox* const chkFloatingEditor;
};
