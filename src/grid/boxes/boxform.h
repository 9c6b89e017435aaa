#pragma once

#include "grid/boxes/callingform.h"

#include <QVariant>

class RecordView;

/// What a field box needs of the record form that holds it.
class BoxForm : public CallingForm {
public:
    /// Returns the record as the boxes hold it now. Defaults and list formulas read from it.
    virtual const RecordView& View() const = 0;
    virtual bool AddNewMode() const = 0;
    /// Returns the key of the record, or null while it is being added.
    virtual QVariant Key() const = 0;
    /// Returns whether the user may write this record: by his role, by its rules and by the way the
    /// form was opened.
    virtual bool MayWrite() const = 0;

    /// Checks the required fields and saves the record, as the Apply button does. Returns false
    /// when it was not saved; the user has been shown why.
    [[nodiscard]] virtual bool Apply() = 0;
    /// A box has stored a picture by itself, so the grid behind the form is out of date.
    virtual void PictureStored() = 0;
};
