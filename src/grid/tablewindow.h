#pragma once

#include <QString>

class CallingForm;
class QWidget;

/// The options of a table window. The members from `returnField` on apply to pick lists.
struct TableWindow {
    QString dbTable = {};
    /// Used to find the table when `dbTable` names none.
    QString tableCaption = {};
    /// The filter rows to start with; see `FilterRow`.
    QString filtersFullString = {};
    /// Scrolls to the last column, to show a field that was just added.
    bool moveRightDown = false;
    /// `OpenTableWindow` returns only when the window is closed.
    bool modal = false;

    /// The field whose value is returned. When empty, it is picked by `returnFieldType`.
    QString returnField = {};
    int returnFieldType = 0;  ///< ADO type
    /// Separates several chosen values from each other and from the control's text. When empty,
    /// only one record can be chosen.
    QString multiselectDelimiter = {};
    QWidget* controlForChosen = nullptr;
    CallingForm* callingForm = nullptr;
    /// The form's field that receives the chosen record's `otherTableKey`.
    QString foreignKey = {};
    QString otherTableKey = {};
    /// The key of the present record. The list opens at it, so that Enter changes nothing.
    QString presentKey = {};
};

/// Lets the user choose one or several records and returns their values. When he chooses none, it
/// returns an empty text and changes nothing.
QString ChooseFromTable(const TableWindow& options);
