#pragma once

#include "grid/boxes/boxlabels.h"
#include "grid/boxes/editors/boxeditor.h"

struct MyBox::Private {
    BoxSource source;
    BoxField field;
    BoxLayout layout;
    Type type = Text;
    std::unique_ptr<BoxEditor> editor;
    BoxCaption* lblCaption = nullptr;
    /// Null until a description is shown.
    QLabel* txtDescription = nullptr;

    /// Returns whether another text of a list would replace the present one.
    bool HasList() const { return editable && !field.lookup.IsEmpty() && !field.lookup.multiple; }

    bool editable = false;
    QVariant initValue;
    /// What the editor gave right after loading. It may lack detail that `initValue` has.
    QVariant loaded;
    /// The default that the box has put in by itself.
    QVariant proposed;
    bool isFirstClick = true;       ///< None since the focus came or a text was chosen.
    bool selectsOnRelease = false;  ///< The pressed button has only removed the selection.
    bool selectsWord = false;       ///< A double click has selected a word of a text to replace.
    /// The values that were last checked and warned of, so that no message is repeated.
    QVariant lastChecked;
    QVariant lastWarned;
};
