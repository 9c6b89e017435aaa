#pragma once

#include "grid/dialogs/listeditor.h"

#include <QGroupBox>

class QPushButton;
class QVBoxLayout;

/// A framed list of a table's set-up, with a line of text and a row of small buttons above it.
class ListPanel : public QGroupBox {
    Q_OBJECT

public:
    /// Lets the user look at the rows, but not change them.
    void SetReadOnly();

protected:
    struct Texts {
        QString title;
        QString label;
        QString tip = {};
    };

    /// `name` is one word, after which the controls are named: "Totals" gives "grdTotals" and
    /// "cmdTotalsAdd".
    ListPanel(const QString& name, const Texts& texts, const QList<ListColumn>& columns);

    ListEditor& List() const { return *m_list; }
    GridColumn& Column(const QString& field) const { return m_list->Column(field); }
    /// Returns the value in the current row.
    QString Cell(const QString& field) const;
    /// Returns whether the cursor stands in that column of a list that may be changed.
    bool IsEditing(const QString& field) const;

    QPushButton* AddButton(ListEditor::Button button);
    QPushButton* AddButton(const QString& name, const QString& icon, const QString& tip);
    /// Adds the buttons that move a row up and down.
    void AddMoveButtons();
    void AddTopRow(QWidget* row);

private:
    QPushButton* Place(QPushButton* button, const QString& name, const QString& icon,
                       const QString& tip);

    const QString m_name;
    QVBoxLayout* const m_rows;
    QWidget* const m_buttons;
    ListEditor* const m_list;
};
