#pragma once

#include "ui/windows/appwindow.h"

#include <functional>
#include <optional>

class GridColumn;
class ListEditor;
class QLayout;

/// A list of names and values to edit, and how its window looks.
struct PropertyList {
    QString formCaption;
    QString tabCaption;
    /// Rows of a name, "|" and a value.
    QString fullString;
    /// What the button "По умолчанию" shows. A list that has one keeps its existing names.
    QString defaultString = {};
    /// Also names the columns after the tab and lets the user size the rows.
    bool recordSelectors = false;
    /// Explains the list above it.
    QString tip = {};
    /// A list with a label has buttons to add, delete and move rows, and to load and save a file.
    QString label = {};
    QString fileName = {};
    /// Stores a list that was loaded from a file, at once. Returns whether it was stored.
    std::function<bool(const QString& text)> storeLoaded = {};
};

/// The editor of a list of names and values: the layout of a record form, the global constants.
class frmProperties : public AppWindow {
    Q_OBJECT

public:
    /// Returns the edited list, its rows joined by "~", or nothing when the user cancels.
    static std::optional<QString> FormOpen(QWidget* owner, const PropertyList& list);

protected:
    void Unloading() override;

private:
    frmProperties(QWidget* owner, const PropertyList& list);

    QLayout* MakeListButtons();
    QWidget* MakeDialogButtons();
    void SetUpGrid();
    void FollowRow();
    void ChooseColour(GridColumn& column);
    void LoadList();
    QString Text() const;

    const PropertyList m_list;
    ListEditor* const m_editor;
};
