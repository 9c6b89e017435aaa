/*
 * Shows the picture field chosen by a tab for the row that the grid stands on, and lets the user
 * replace, clear or open it. ShowRecord builds the tabs once and ends in ShowSelected, which a tab
 * click, the retry timer, Clear and a finished change also run, so the picture and the buttons are
 * set in one place. Clear must be called when the table changes, because tabs are built only while
 * there are none.
 */
#include "grid/panes/picturespane.h"

#include "db/currenterror.h"
#include "db/records/rowsave.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/users/rights.h"
#include "grid/boxes/fieldpicture.h"
#include "ui/controls/find.h"
#include "ui/controls/tabstrip.h"
#include "ui/grid/gridcontrol.h"
#include "util/messages.h"

#include <QHBoxLayout>
#include <QPushButton>
#include <QTemporaryFile>
#include <QVBoxLayout>

#include <chrono>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

PicturesPane::PicturesPane(const OpenTable& table, GridControl& rows, QWidget* parent)
    : QWidget(parent),
      m_table(table),
      m_rows(rows),
      tbsPictures(Named<TabStrip>("tbsPictures")),
      m_picture(new FieldPicture),
      cmdPictureSet(Named<QPushButton>("cmdPictureSet", u"Назначить"_s)),
      cmdPictureClear(Named<QPushButton>("cmdPictureClear", u"Очистить"_s)),
      cmdPictureView(Named<QPushButton>("cmdPictureView", u"Просмотр"_s)) {
    cmdPictureView->setToolTip(u"Открыть картинку в другой программе"_s);
    auto* buttons = new QVBoxLayout;
    buttons->setSpacing(4);
    for (QPushButton* button : {cmdPictureSet, cmdPictureClear, cmdPictureView})
        buttons->addWidget(button);
    buttons->addStretch();
    auto* page = new QHBoxLayout;
    page->setSpacing(4);
    page->addWidget(m_picture, 1);
    page->addLayout(buttons);
    // This layout belongs to the pane, so m_picture, which was created without a parent, becomes
    // its child and is deleted with it.
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->setSpacing(0);
    all->addWidget(tbsPictures);
    all->addLayout(page, 1);

    connect(tbsPictures, &TabStrip::Clicked, this, &PicturesPane::ShowSelected);
    connect(cmdPictureSet, &QPushButton::clicked, this,
            [this] { ChangePicture(&FieldPicture::ChooseFieldPicture); });
    connect(cmdPictureClear, &QPushButton::clicked, this,
            [this] { ChangePicture(&FieldPicture::ClearFieldPicture); });
    connect(cmdPictureView, &QPushButton::clicked, m_picture, &FieldPicture::OpenFieldPicture);
    // It fires once per failed read. ShowSelected starts it again if the database is still locked,
    // so the attempts end by themselves when a read succeeds.
    m_readAgain.setSingleShot(true);
    m_readAgain.setInterval(2s);
    m_readAgain.callOnTimeout(this, &PicturesPane::ShowSelected);
}

// Defined here because the header only declares QTemporaryFile, and the unique_ptr needs the whole
// type to delete it.
PicturesPane::~PicturesPane() = default;

QStringList PicturesPane::PictureFields() const {
    const TableIdentity& table = m_table.identity;
    QStringList fields;
    for (const FieldShape& field : FieldsOf(table.name)) {
        if (field.type == Ado::LongVarBinary && IsPictureField(field.name) &&
            !IsFieldHidden(table.name, field.name))
            fields += field.name;
    }
    return fields;
}

// IsOpen comes first, so the fields of a table that isn't open are not looked up.
bool PicturesPane::HasPictures() const {
    return m_table.IsOpen() && !PictureFields().isEmpty();
}

void PicturesPane::MakeTabs() {
    const TableSettings& settings = m_table.settings;
    for (const QString& field : PictureFields()) {
        const QString caption = CDb::Instance().GetFieldCaption(
            m_table.identity.name, field,
            {.returnFieldIfNotFound = true, .tryPairTable = true, .settings = &settings.All()});
        tbsPictures->Add(field, caption).SetToolTip(settings.FieldValue(field, u"Description"_s));
    }
}

void PicturesPane::ShowRecord() {
    // The tabs stay from record to record, and with them the user's choice. For a table without
    // picture fields MakeTabs runs each time and adds nothing.
    if (tbsPictures->Tabs().isEmpty())
        MakeTabs();
    ShowSelected();
}

// An empty recordset is at Bof and Eof at once, so it fails here too. While a row is being added
// there is no record to read a picture from or write one to.
bool PicturesPane::StandsOnRecord() const {
    const std::shared_ptr<Recordset> rows = m_rows.DataSource();
    return RecordsetIsOpen(rows.get()) && !rows->Bof() && !rows->Eof() &&
           m_rows.GetAddState() == GridControl::NotAdding;
}

// A null field gives an empty array, just as a missing record does, so callers see both as "no
// picture".
QByteArray PicturesPane::Picture(const QString& field) const {
    if (!StandsOnRecord())
        return {};
    return m_rows.DataSource()->Fields(field).Value().toByteArray();
}

void PicturesPane::ShowSelected() {
    m_file.reset();
    // A retry that still waits was meant for what was shown before; this call reads anew in any
    // case.
    m_readAgain.stop();
    QByteArray picture;
    bool mayWrite = false;
    const StripTab* tab = tbsPictures->Selected();
    // If the read throws, the picture stays empty and mayWrite false, so all three buttons end up
    // disabled. If only the check of the rights throws, the picture is still shown but can't be
    // changed.
    try {
        if (tab && StandsOnRecord()) {
            picture = Picture(tab->objectName());
            mayWrite = MayWriteField({.table = m_table.identity.name}, *m_rows.DataSource(),
                                     tab->objectName(), false);
        }
    } catch (const DbError& error) {
        LogSkipped(error, std::source_location::current());
        // A lock passes by itself, so only then is it worth trying again. Other errors wait for
        // the next record or click.
        if (error.kind() == DbError::Kind::Locked)
            m_readAgain.start();
    }
    m_picture->ShowFieldPicture(picture);
    cmdPictureSet->setEnabled(mayWrite);
    // HasData is asked after ShowFieldPicture, since it must tell about the new picture and not
    // the one before.
    cmdPictureClear->setEnabled(mayWrite && m_picture->HasData());
    cmdPictureView->setEnabled(m_picture->HasData());
}

void PicturesPane::ChangePicture(bool (FieldPicture::*change)(const PictureField&)) {
    // The row is saved first, and StandsOnRecord then judges the state that the save has left.
    // When the save is refused, the picture isn't touched.
    if (!m_rows.Update() || !StandsOnRecord())
        return;
    try {
        const QString table = m_table.identity.name;
        const PictureField place{.table = table,
                                 .field = tbsPictures->Selected()->objectName(),
                                 .key = m_rows.DataSource()->Fields(KeyFieldOf(table)).Value()};
        // The change is given a table, a field and a key, not the grid's recordset. The row must
        // therefore be fetched again before ShowSelected reads the field from it.
        if ((m_picture->*change)(place) && m_rows.RefetchRow())
            ShowSelected();
    } catch (const std::exception& error) {
        Messages::Installed().ShowErrorMessage(u"PicturesPane.ChangePicture"_s, error);
    }
}

void PicturesPane::Clear() {
    // Keeps the removals from running ShowSelected through the tab strip's signal. The single call
    // at the end, with no tab left, empties the picture, disables the buttons and stops the timer.
    const QSignalBlocker notRead(tbsPictures);
    while (!tbsPictures->Tabs().isEmpty())
        tbsPictures->Remove(*tbsPictures->Tabs().last());
    ShowSelected();
}

QString PicturesPane::CurrentFile(const QString& field) {
    // A path returned earlier stops being valid here, even when this call then returns an empty
    // text. A failed read counts as no picture; only writing the file can throw.
    m_file.reset();
    // A field that is hidden from the user has no tab.
    const QByteArray picture = tbsPictures->Find(field)
                                   ? Quietly(QByteArray(), [&] { return Picture(field); })
                                   : QByteArray();
    if (picture.isEmpty())
        return {};
    m_file = SaveBlobToFile(picture);
    return m_file->fileName();
}

void PicturesPane::SetScaled(bool scaled) {
    m_picture->SetScaled(scaled);
}
