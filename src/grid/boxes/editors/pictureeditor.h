#pragma once

#include "grid/boxes/editors/boxeditor.h"

class FieldPicture;

/// A picture. It is stored as soon as it is chosen or cleared, apart from the rest of the record.
class PictureEditor : public BoxEditor {
public:
    PictureEditor(const BoxField& field, BoxForm* form);

    QWidget& Control() const override;
    void Show(const QVariant& value) override;
    QVariant Value() const override;
    void SetEditable(bool editable) override;
    QList<QAbstractButton*> Buttons() const override;
    void SetBoxLayout(const BoxLayout& layout) override;

private:
    void Choose();
    void Clear();
    void EnableButtons();

    FieldPicture* const m_picture;
    QAbstractButton* const cmdPictureSet;
    QAbstractButton* const cmdPictureClear;
    QAbstractButton* const cmdPictureView;
    bool m_editable = false;
};
