/*
 * Shows a picture with buttons to set, clear and view it. Unlike a text, the picture is not
 * collected with the record's other values: Choose() and Clear() pass the table, field and record
 * key to FieldPicture and tell the form once it reports success. Because this needs a stored
 * record, Choose() first saves a new one. EnableButtons() runs after each step that can change the
 * picture or the right to edit it.
 */
#include "grid/boxes/editors/pictureeditor.h"

#include "db/settings/tablesettings.h"
#include "grid/boxes/boxform.h"
#include "grid/boxes/fieldpicture.h"
#include "ui/controls/find.h"
#include "ui/looks/icons.h"
#include "ui/looks/twips.h"
#include "util/values/value.h"

#include <QToolButton>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QAbstractButton* MakeButton(const char* name, const QString& icon, const QString& tip) {
    auto* button = Named<QToolButton>(name);
    button->setIcon(GetIcon(icon));
    button->setToolTip(tip);
    button->setAccessibleName(tip);
    button->setAutoRaise(true);
    return button;
}

}  // namespace

PictureEditor::PictureEditor(const BoxField& field, BoxForm* form)
    : BoxEditor(field, form),
      m_picture(new FieldPicture),
      cmdPictureSet(MakeButton("cmdPictureSet", u"FileOpen"_s, u"Назначить"_s)),
      cmdPictureClear(MakeButton("cmdPictureClear", u"DELETE"_s, u"Очистить"_s)),
      cmdPictureView(MakeButton("cmdPictureView", u"PREVIEW"_s, u"Просмотр"_s)) {
    m_picture->SetScaled(IsOnForUser(u"ScalePictures"_s));
    connect(cmdPictureSet, &QAbstractButton::clicked, this, &PictureEditor::Choose);
    connect(cmdPictureClear, &QAbstractButton::clicked, this, &PictureEditor::Clear);
    connect(cmdPictureView, &QAbstractButton::clicked, m_picture, &FieldPicture::OpenFieldPicture);
    // Without this policy a right click would not raise the signal that opens the chooser menu.
    cmdPictureSet->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(cmdPictureSet, &QWidget::customContextMenuRequested, this,
            [this] { ShowPictureChooserMenu(m_field.table, *cmdPictureSet); });
}

QWidget& PictureEditor::Control() const {
    return *m_picture;
}

QList<QAbstractButton*> PictureEditor::Buttons() const {
    return {cmdPictureSet, cmdPictureClear, cmdPictureView};
}

void PictureEditor::Show(const QVariant& value) {
    m_picture->ShowFieldPicture(value.toByteArray());
    EnableButtons();
}

QVariant PictureEditor::Value() const {
    // The bytes are stored by Choose() and Clear(), so there is nothing here for the form to save.
    return Values::Null();
}

void PictureEditor::SetEditable(bool editable) {
    m_editable = editable;
    EnableButtons();
}

void PictureEditor::SetBoxLayout(const BoxLayout& layout) {
    // A height of zero or less means that none is set, and the default of BoxLayout is used. The
    // picture is also never lower than an ordinary control: 300 twips with a control height of 400
    // gives 400.
    const int twips = layout.pictureControlHeight > 0 ? layout.pictureControlHeight
                                                      : BoxLayout().pictureControlHeight;
    m_picture->setFixedHeight(ToPixels(std::max(twips, layout.controlHeight)));
}

void PictureEditor::Choose() {
    // A picture needs a record to be stored in. A save with nothing to write adds none.
    if (m_form->AddNewMode() && (!m_form->Apply() || m_form->AddNewMode()))
        return;
    // The key is read only now, because a new record has just been saved above. When the call
    // returns false, the form is not told of a change.
    if (m_picture->ChooseFieldPicture({m_field.table, m_field.name, m_form->Key()}))
        m_form->PictureStored();
    EnableButtons();
}

void PictureEditor::Clear() {
    if (m_picture->ClearFieldPicture({m_field.table, m_field.name, m_form->Key()}))
        m_form->PictureStored();
    EnableButtons();
}

void PictureEditor::EnableButtons() {
    cmdPictureSet->setEnabled(m_editable);
    // In a new record there is no stored picture to clear. Setting stays possible there, because
    // Choose() saves the record first, and viewing needs only a picture, not the right to edit.
    cmdPictureClear->setEnabled(m_editable && m_picture->HasData() && !m_form->AddNewMode());
    cmdPictureView->setEnabled(m_picture->HasData());
}
