/*
 * Runs Qt's dialogs for files, folders and colours and returns the choice as a path or a number.
 * Open and save share ChooseFile, which sets up the dialog and handles the focus; they and the
 * folder dialog then meet in Run, which executes it and reads the result. Run stores the folder in
 * lastFolder, where StartFolder finds it for the next dialog. Native dialogs are turned off, since
 * the columns are arranged through widgets that only Qt's own dialog has.
 */
#include "ui/boxes/filedialogs.h"

#include "ui/boxes/thumbnails.h"
#include "ui/looks/colours.h"
#include "ui/windows/pointer.h"
#include "util/files/paths.h"

#include <QApplication>
#include <QColorDialog>
#include <QFileDialog>
#include <QHeaderView>
#include <QPointer>
#include <QRegularExpression>
#include <QTreeView>

using namespace Qt::StringLiterals;

namespace {

QString lastFolder;

/// Converts "text|mask;mask|…" to Qt's form "text (mask mask)". Masks that the text contains
/// already are not repeated.
QStringList NameFilters(const QString& filter) {
    // Matches a bracket with a "*" at the end of the text, so "Images (*.png)|*.png;*.jpg" becomes
    // "Images (*.png *.jpg)".
    static const QRegularExpression toldMasks(u"\\s*\\([^()]*\\*[^()]*\\)\\s*$"_s);
    QStringList filters;
    const QStringList parts = filter.split(u'|');
    // A last text without a mask is ignored, and an empty filter gives an empty list.
    for (qsizetype i = 0; i + 1 < parts.size(); i += 2) {
        // Qt takes "*.*" literally and would hide names without a dot.
        const QString masks = QString(parts[i + 1]).replace(u';', u' ').replace(u"*.*"_s, u"*"_s);
        filters += u"%1 (%2)"_s.arg(QString(parts[i]).remove(toldMasks), masks.simplified());
    }
    return filters;
}

QString StartFolder(const QString& wanted) {
    // A folder can have been deleted or renamed since it was stored, so each is tested before use.
    for (const QString& folder : {FromStoredPath(wanted), lastFolder}) {
        if (!folder.isEmpty() && QDir(folder).exists())
            return folder;
    }
    return GetDataFolder();
}

/// Shows sizes and dates completely and leaves the other space to the names.
void ArrangeColumns(QFileDialog& dialog) {
    // The name is that of the list inside Qt's dialog. If no such widget is found, the dialog
    // keeps its usual columns.
    auto* files = dialog.findChild<QTreeView*>(u"treeView"_s);
    if (!files)
        return;
    files->header()->setStretchLastSection(false);
    files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    // Must follow the call for all columns, which would otherwise reset the first one.
    files->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    // Hides the column with the kind of file, which its name shows already.
    files->hideColumn(2);
}

/// Returns the chosen path, or an empty text when the user cancelled.
QString Run(QFileDialog& dialog) {
    ArrangeColumns(dialog);
    const PointerOverBox pointer;
    if (dialog.exec() != QDialog::Accepted)
        return {};
    // A cancelled dialog doesn't get here, so it leaves the remembered folder as it was.
    lastFolder = dialog.directory().path();
    return dialog.selectedFiles().value(0);
}

QString ChooseFile(const FileDialog& wanted, QFileDialog::AcceptMode mode) {
    // The control can be destroyed while the dialog runs its event loop. QPointer then becomes
    // null, and the focus isn't set.
    const QPointer<QWidget> focusControl = wanted.focusControl;
    if (focusControl)
        focusControl->setFocus();
    QFileDialog dialog(QApplication::activeWindow(), wanted.title);
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    dialog.setOption(QFileDialog::DontConfirmOverwrite, !wanted.confirmOverwrite);
    dialog.setAcceptMode(mode);
    dialog.setFileMode(mode == QFileDialog::AcceptOpen ? QFileDialog::ExistingFile
                                                       : QFileDialog::AnyFile);
    if (const QStringList filters = NameFilters(wanted.filter); !filters.isEmpty()) {
        dialog.setNameFilters(filters);
        // filterIndex 1 selects filters[0]. An index outside the list falls back to the first
        // filter.
        dialog.selectNameFilter(filters.value(wanted.filterIndex - 1, filters[0]));
    }
    const QString file = FromStoredPath(wanted.fileName);
    // A folder in the file name takes precedence over the initial folder.
    dialog.setDirectory(
        StartFolder(HasFolderPart(file) ? GetFolderOfPath(file) : wanted.initialFolder));
    // A path that is itself a folder only sets where to start and isn't entered as a file name.
    if (!QFileInfo(file).isDir())
        dialog.selectFile(GetFileNameOfPath(file, true));
    if (wanted.thumbnails)
        ShowThumbnails(dialog);
    const QString path = Run(dialog);
    if (focusControl)
        focusControl->setFocus();
    return path;
}

}  // namespace

QString ShowDialogOpen(const FileDialog& dialog) {
    return ChooseFile(dialog, QFileDialog::AcceptOpen);
}

QString ShowDialogSave(const FileDialog& dialog) {
    return ChooseFile(dialog, QFileDialog::AcceptSave);
}

QString BrowseForFolder(const QString& title) {
    QFileDialog dialog(QApplication::activeWindow(), title, StartFolder({}));
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    // Qt heeds this option only together with the Directory mode set below.
    dialog.setOption(QFileDialog::ShowDirsOnly);
    dialog.setFileMode(QFileDialog::Directory);
    return Run(dialog);
}

int ShowDialogColor(const QString& title) {
    const PointerOverBox pointer;
    const QColor color = QColorDialog::getColor(Qt::white, QApplication::activeWindow(), title,
                                                QColorDialog::DontUseNativeDialog);
    // getColor returns an invalid colour when the user cancels.
    return color.isValid() ? ToColorNumber(color) : -1;
}
