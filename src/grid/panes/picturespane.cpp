#include "grid/panes/picturespane.h"

#include "db/currenterror.h"
#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "ui/controls/find.h"
#include "ui/controls/tabstrip.h"
#include "ui/grid/gridcontrol.h"
#include "ui/menus/picturemenu.h"
#include "ui/services/shell.h"
#include "util/files/paths.h"

#include <QHBoxLayout>
#include <QMenu>
#include <QPushButton>
#include <QTemporaryFile>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

PicturesPane::PicturesPane(const OpenTable& table, GridControl& rows, QWidget* parent)
    : QWidget(parent),
      m_table(table),
      m_rows(rows),
      tbsPictures(Named<TabStrip>("tbsPictures")),
      picPicture(Named<PictureBox>("picPicture")),
      cmdPictureView(Named<QPushButton>("cmdPictureView", u"Просмотр"_s)) {
    cmdPictureView->setToolTip(u"Открыть картинку в другой программе"_s);
    auto* frame = new QFrame;
    frame->setFrameStyle(QFrame::StyledPanel | QFrame::Sunken);
    (new QVBoxLayout(frame))->addWidget(picPicture);
    frame->layout()->setContentsMargins(2, 2, 2, 2);
    auto* tabs = new QHBoxLayout;
    tabs->addWidget(tbsPictures, 1);
    tabs->addWidget(cmdPictureView);
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->setSpacing(0);
    all->addLayout(tabs);
    all->addWidget(frame, 1);

    connect(tbsPictures, &TabStrip::Clicked, this, &PicturesPane::ShowSelected);
    connect(cmdPictureView, &QPushButton::clicked, this, [this] {
        if (const StripTab* tab = tbsPictures->Selected())
            OpenFileInShell(CurrentFile(tab->objectName()));
    });
    auto* menu = Named<QMenu>("popPicture", this);
    FillPictureMenu(*menu);
    connect(menu, &QMenu::triggered, this,
            [this](const QAction* item) { DoPictureMenuCommand(*item, *picPicture); });
    picPicture->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(picPicture, &QWidget::customContextMenuRequested, this, [this, menu](QPoint place) {
        if (picPicture->HasPicture())
            menu->popup(picPicture->mapToGlobal(place));
    });
}

PicturesPane::~PicturesPane() {
    DropFile();
}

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
    if (tbsPictures->Tabs().isEmpty())
        MakeTabs();
    ShowSelected();
}

QByteArray PicturesPane::Picture(const QString& field) const {
    const std::shared_ptr<Recordset> rows = m_rows.DataSource();
    if (!rows)
        return {};
    return Quietly(QByteArray(), [&] { return rows->Fields(field).Value().toByteArray(); });
}

void PicturesPane::ShowSelected() {
    DropFile();
    const StripTab* tab = tbsPictures->Selected();
    const QByteArray picture = tab ? Picture(tab->objectName()) : QByteArray();
    if (picture.isEmpty() || !picPicture->ShowData(picture, m_fit))
        picPicture->Clear();
    cmdPictureView->setEnabled(!picture.isEmpty());
}

void PicturesPane::Clear() {
    const QSignalBlocker notRead(tbsPictures);
    while (!tbsPictures->Tabs().isEmpty())
        tbsPictures->Remove(*tbsPictures->Tabs().last());
    ShowSelected();
}

QString PicturesPane::CurrentFile(const QString& field) {
    DropFile();
    // What the user may not see has no tab.
    const QByteArray picture = tbsPictures->Find(field) ? Picture(field) : QByteArray();
    // Named like the other files that the program cleans up after a crash.
    QTemporaryFile file(GetDataFolder() + u"/temp_XXXXXX.jpg"_s);
    if (picture.isEmpty() || !file.open() || file.write(picture) != picture.size())
        return {};
    file.setAutoRemove(false);
    m_file = file.fileName();
    return m_file;
}

/// Pictures of patients don't stay about.
void PicturesPane::DropFile() {
    if (!m_file.isEmpty())
        QFile::remove(m_file);
    m_file.clear();
}

void PicturesPane::SetScaled(bool scaled) {
    m_fit = scaled ? PictureBox::Fit::Scaled : PictureBox::Fit::OwnSize;
    ShowSelected();
}
