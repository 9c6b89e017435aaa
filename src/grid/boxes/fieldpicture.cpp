/*
 * Shows a picture field, stores or clears its picture and hands a temporary copy to another
 * program. A choice runs from the file dialog through the checks of size and content to `Store`,
 * which saves first and shows the new bytes only then. `m_data` holds the bytes that rescaling and
 * opening work from. `m_file` is made from them at the first opening and dropped whenever a
 * picture is shown anew. The menu at the end writes the settings that the file dialog starts with.
 */
#include "grid/boxes/fieldpicture.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/records/saverecord.h"
#include "db/settings/tablesettings.h"
#include "ui/boxes/filedialogs.h"
#include "ui/controls/find.h"
#include "ui/menus/menuarray.h"
#include "ui/menus/picturemenu.h"
#include "ui/services/shell.h"
#include "util/files/fileerror.h"
#include "util/files/paths.h"
#include "util/messages.h"
#include "util/values/value.h"

#include <QFileInfo>
#include <QMenu>
#include <QTemporaryFile>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

constexpr qint64 megabyte = 1024 * 1024;
// From this size on the user is asked first: 1048576 * 3 / 2 = 1572864 bytes. The multiplication
// must come first, since 3 / 2 alone is 1 in whole numbers.
constexpr qint64 largePicture = megabyte * 3 / 2;
constexpr qint64 largestPicture = 50 * megabyte;

void Refuse(const QString& reason) {
    Messages::Installed().ShowMessage(reason, Messages::Icon::Warning, u"Выбор картинки"_s);
}

/// Returns the bytes of a picture file, or none when the file is refused or the user declines.
QByteArray ReadPictureFile(const QString& path) {
    const QFileInfo info(path);
    // Judged by the size on disk, before the whole file is read into memory. A missing file has
    // size 0, passes here and is refused when it is opened.
    if (info.size() > largestPicture) {
        Refuse(
            u"Файл \"%1\" слишком велик (%2 Мб). В базе данных можно сохранить картинку "
            u"размером до %3 Мб."_s.arg(info.fileName(), QString::number(info.size() / megabyte),
                                        QString::number(largestPicture / megabyte)));
        return {};
    }
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) {
        Refuse(u"Не удалось прочитать файл \"%1\"."_s.arg(path));
        return {};
    }
    const QByteArray data = file.readAll();
    // A temporary box tries whether the bytes can be shown, so that the visible picture stays as
    // it is when they can't.
    if (!PictureBox().ShowData(data)) {
        Refuse(u"Файл \"%1\" не является картинкой или поврежден."_s.arg(info.fileName()));
        return {};
    }
    const QString question =
        u"Размер картинки довольно большой. Картинки желательно назначать относительно небольшого "
        u"размера (до мегабайта, но лучше не более 200-300 Кб). Рекомендуется уменьшить ее в "
        u"размере перед сохранением в БД. Все равно продолжить?"_s;
    // The question appears only from the limit on. Declining gives the same empty array as a
    // refusal, which the caller takes as nothing chosen.
    const bool isWanted = data.size() < largePicture ||
                          Messages::Installed().AskYesNo(question, u"Большая картинка"_s);
    return isWanted ? data : QByteArray();
}

}  // namespace

// Adding the picture box to the layout makes it a child of the frame, which deletes it.
FieldPicture::FieldPicture(QWidget* parent)
    : QFrame(parent), picPicture(Named<PictureBox>("picPicture")) {
    setFrameStyle(QFrame::StyledPanel | QFrame::Sunken);
    (new QVBoxLayout(this))->addWidget(picPicture);
    layout()->setContentsMargins(2, 2, 2, 2);

    auto* menu = Named<QMenu>("popPicture", this);
    FillPictureMenu(*menu);
    connect(menu, &QMenu::triggered, this,
            [this](const QAction* item) { DoPictureMenuCommand(*item, *picPicture); });
    // Without this policy Qt would not emit the signal that opens the menu.
    picPicture->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(picPicture, &QWidget::customContextMenuRequested, this, [this, menu](QPoint place) {
        if (picPicture->HasPicture())
            menu->popup(picPicture->mapToGlobal(place));
    });
}

// Defined here because the `unique_ptr` can delete a QTemporaryFile only where that type is
// complete.
FieldPicture::~FieldPicture() = default;

void FieldPicture::SetScaled(bool scaled) {
    m_fit = scaled ? PictureBox::Fit::Scaled : PictureBox::Fit::OwnSize;
    // The fit reaches the box together with the data, so the same bytes are shown again. This
    // drops the temporary copy too.
    ShowFieldPicture(m_data);
}

void FieldPicture::ShowFieldPicture(const QByteArray& data) {
    // The copy belongs to the previous bytes. Without the reset, the next opening would show the
    // old picture.
    m_file.reset();
    m_data = data;
    // Bytes that can't be shown leave the box empty but stay in `m_data`, so clearing them still
    // asks first.
    if (data.isEmpty() || !picPicture->ShowData(data, m_fit))
        picPicture->Clear();
}

bool FieldPicture::ChooseFieldPicture(const PictureField& place) {
    // `ShowPictureChooserMenu` stores settings under the same names, including the spelling
    // "Tumbnails". A change of a name must be made in both places.
    const TableSettings settings(place.table);
    const QString path = ShowDialogOpen(
        {.title = u"Выбор картинки"_s,
         .filter = u"Файлы картинок (*.jpg)|*.jpg;*.jpeg;*.png;*.bmp;*.gif|Все файлы (*.*)|*.*"_s,
         .initialFolder = settings.Value(u"PicturesFolder"_s),
         .thumbnails = settings.IsOn(u"Tumbnails"_s)});
    // A cancelled dialog, a refused file and a declined question all end as empty bytes, so the
    // record is left alone.
    const QByteArray data = path.isEmpty() ? QByteArray() : ReadPictureFile(path);
    if (data.isEmpty())
        return false;
    Messages::Installed().ShowStatus(u"Сохраняем картинку в базе данных..."_s);
    const bool isStored = Store(place, data);
    // Also shown after a failed save, which `Store` has already reported.
    Messages::Installed().ShowStatus(u"Готово"_s);
    return isStored;
}

bool FieldPicture::ClearFieldPicture(const PictureField& place) {
    // With no data held there is nothing to confirm, but the null is still written.
    if (HasData() && !Messages::Installed().AskYesNo(u"Очистить картинку?"_s, u"Подтверждение"_s))
        return false;
    return Store(place, {});
}

// Saves before it shows: an exception leaves `m_data` and the box as they were. Empty bytes are
// saved as null, not as an empty value.
bool FieldPicture::Store(const PictureField& place, const QByteArray& data) {
    try {
        // Without a key the save would add a record.
        if (!Values::HasValue(place.key))
            throw DbError::RowGone();
        SaveRecord(place.table, place.key,
                   {{place.field, data.isEmpty() ? Values::Null() : QVariant(data)}});
    } catch (const std::exception& error) {
        Messages::Installed().ShowErrorMessage(u"FieldPicture.Store"_s, error);
        return false;
    }
    ShowFieldPicture(data);
    return true;
}

void FieldPicture::OpenFieldPicture() {
    Messages& messages = Messages::Installed();
    try {
        // The file is kept in a member because its object deletes it, while the other program may
        // still need it after this call. Opening the same picture again uses the same file.
        if (!m_file)
            m_file = SaveBlobToFile(m_data);
        messages.ShowStatus(u"Открываем картинку зарегистрированным приложением..."_s);
        OpenFileInShell(m_file->fileName());
    } catch (const std::exception& error) {
        messages.ShowErrorMessage(u"OpenFieldPicture"_s, error);
    }
}

std::unique_ptr<QTemporaryFile> SaveBlobToFile(const QByteArray& data) {
    // Named like the other files that the program cleans up after a crash.
    auto file = std::make_unique<QTemporaryFile>(GetDataFolder() + u"/temp_XXXXXX.jpg"_s);
    // A write may be buffered, so only the flush tells whether the bytes went out. On a throw the
    // file object is destroyed and takes the partial file with it.
    if (!file->open() || file->write(data) != data.size() || !file->flush())
        throw FileError(u"Не удалось записать картинку в папку \"%1\""_s.arg(GetDataFolder()));
    return file;
}

void ShowPictureChooserMenu(const QString& table, QWidget& button) {
    auto* menu = Named<QMenu>("popCommon", &button);
    // Each call makes a new menu. Without this they would pile up on the button.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const QAction* folder = AddMenuArrayItem(*menu, {.caption = u"Задать начальную папку..."_s});
    const QAction* thumbnails =
        AddMenuArrayItem(*menu, {.caption = u"Открывать в режиме эскизов"_s,
                                 .checked = TableSettings(table).IsOn(u"Tumbnails"_s)});
    // The table name is captured by value, since `popup` returns at once and the reference may be
    // gone when an item is chosen.
    QObject::connect(folder, &QAction::triggered, &button, [table] {
        if (const QString path = BrowseForFolder(u"Выберите папку"_s); !path.isEmpty())
            Step([&] { CDb::Instance().StoreSetting(table + u".PicturesFolder"_s, path); });
    });
    QObject::connect(thumbnails, &QAction::triggered, &button, [table](bool on) {
        Step([&] { CDb::Instance().StoreSetting(table + u".Tumbnails"_s, on ? u"1"_s : u"0"_s); });
    });
    menu->popup(button.mapToGlobal(button.rect().bottomLeft()));
}
