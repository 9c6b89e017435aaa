#include "ui/looks/icons.h"

#include "ui/looks/drawnicon.h"
#include "ui/looks/ownpictures.h"
#include "util/files/paths.h"

#include <QFileIconProvider>
#include <QGuiApplication>
#include <QPainter>
#include <QPalette>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

namespace {

struct ThemeIcon {
    QLatin1StringView key;
    QLatin1StringView themeName;
};

constexpr ThemeIcon toolbarIcons[] = {
    {"ADD"_L1, "list-add"_L1},
    {"EDIT"_L1, "document-edit"_L1},
    {"DUPLICATE"_L1, "edit-copy"_L1},
    {"DELETE"_L1, "edit-delete"_L1},
    {"DELETEALL"_L1, "edit-delete-shred"_L1},
    {"FILTERADD"_L1, "kt-add-filters"_L1},
    {"FILTERDELETE"_L1, "kt-remove-filters"_L1},
    {"FILTERSDELETE"_L1, "gnumeric-autofilter-delete"_L1},
    {"FILTERSCHECK"_L1, "edit-select-all"_L1},
    {"FILTERSUNCHECK"_L1, "edit-select-none"_L1},
    {"FILTERSLOAD"_L1, "document-open"_L1},
    {"FILTERSSAVE"_L1, "document-save"_L1},
    {"REFRESH"_L1, "view-refresh"_L1},
    {"SHOWTREE"_L1, "view-list-tree"_L1},
    {"SHOWFILTERS"_L1, "view-filter"_L1},
    {"SHOWSQL"_L1, "text-x-sql"_L1},
    {"FIND"_L1, "edit-find"_L1},
    {"PRINT"_L1, "document-print"_L1},
    {"PREVIEW"_L1, "document-print-preview"_L1},
    {"EXPORTTOWORD"_L1, "x-office-document"_L1},
    {"EXPORTTOEXCEL"_L1, "x-office-spreadsheet"_L1},
    {"NEWWORDDOC"_L1, "document-new-from-template"_L1},
    {"NEWEXCELDOC"_L1, "labplot-spreadsheet-new"_L1},
    {"EXPORTTOCSV"_L1, "text-csv"_L1},
    {"EXPORTTOHTML"_L1, "text-html"_L1},
    {"DOCUMENTSPACKET"_L1, "archive-insert"_L1},
    {"CHART"_L1, "office-chart-bar"_L1},
    {"FIELDADD"_L1, "edit-table-insert-column-right"_L1},
    {"FIELDDELETE"_L1, "edit-table-delete-column"_L1},
    {"FIELDPROP"_L1, "text-field"_L1},
    {"TABLEPROP"_L1, "configure"_L1},
    {"SETFIELDS"_L1, "object-columns"_L1},
    {"TRIGGERS"_L1, "run-build"_L1},
    {"MOVEFIRST"_L1, "go-first"_L1},
    {"MOVEPREVIOUS"_L1, "go-previous"_L1},
    {"MOVENEXT"_L1, "go-next"_L1},
    {"MOVELAST"_L1, "go-last"_L1},
    {"CHOOSE"_L1, "dialog-ok-apply"_L1},
    {"FOLDER"_L1, "folder"_L1},
    {"OPENFOLDER"_L1, "folder-open"_L1},
    {"TABLE"_L1, "table"_L1},
    {"VIEW"_L1, "view-list-details"_L1},
    {"SCRIPT"_L1, "dialog-scripts"_L1},
    {"OUTLOOK"_L1, "view-pim-mail"_L1},
    {"1C"_L1, "view-bank"_L1},
    {"TOOTH"_L1, {}},
    {"CONTRACT"_L1, "document-edit-sign"_L1},
    {"BILL"_L1, "view-financial-budget"_L1},
    {"FACTURA"_L1, "view-financial-category-income"_L1},
    {"TORG12"_L1, "package-x-generic"_L1},
    {"AKT"_L1, "approved"_L1},
    {"INVOICE"_L1, "view-financial-list"_L1},
    {"DOCUMENT"_L1, "view-pages-single"_L1},
    {"PAYMENT"_L1, "view-financial-account-cash"_L1},
    {"CARD8"_L1, "view-certificate"_L1},
};

/// The icons of the status bar, the tabs and the buttons beside input boxes.
constexpr ThemeIcon otherIcons[] = {
    {"Dead"_L1, "emblem-warning"_L1},
    {"LightOn"_L1, "games-hint"_L1},
    {"Wait"_L1, "clock"_L1},
    {"Tick"_L1, "checkmark"_L1},
    {"MainTab"_L1, "table"_L1},
    {"AddTab"_L1, "tab-new"_L1},
    {"SendEmail"_L1, "mail-message-new"_L1},
    {"Site"_L1, "internet-web-browser"_L1},
    {"FileOpen"_L1, "document-open"_L1},
    {"JaggedDocument"_L1, "document-scan"_L1},
    {"Phone"_L1, "call-start"_L1},
    {"Calendar"_L1, "view-calendar"_L1},
    {"Unbound"_L1, "remove-link"_L1},
    {"Settings"_L1, "configure"_L1},
    {"History"_L1, "view-history"_L1},
    {"MoveUp"_L1, "go-up"_L1},
    {"MoveDown"_L1, "go-down"_L1},
    {"Copy"_L1, "edit-copy"_L1},
    {"DeleteTable"_L1, "delete_table"_L1},
    {"TextType"_L1, "draw-text"_L1},
    {"NumberType"_L1, "format-number-percent"_L1},
    {"PictureType"_L1, "insert-image"_L1},
    {"Formula"_L1, "insert-math-expression"_L1},
};

QString ThemeNameOf(const QString& key) {
    const auto find = [&](const auto& icons) -> QString {
        for (const ThemeIcon& icon : icons) {
            if (key.compare(icon.key, Qt::CaseInsensitive) == 0)
                return icon.themeName;
        }
        return {};
    };
    const QString name = find(toolbarIcons);
    return name.isEmpty() ? find(otherIcons) : name;
}

/// Paints the theme's icon whenever it is needed. If Qt disabled the icon by itself, it would still
/// look enabled in a dark palette.
QIcon ThemePicture(const QString& name) {
    return DrawnIcon([name](QPainter& painter, const QRect& place) {
        const double scale = painter.device()->devicePixelRatioF();
        painter.drawPixmap(place, QIcon::fromTheme(name).pixmap(place.size(), scale));
    });
}

QIcon FileIcon(const QString& nameAndParameters) {
    const QString path = FindDataFile(nameAndParameters.section(u" /"_s, 0, 0).trimmed());
    if (path.isEmpty())
        return {};
    return path.endsWith(u".ico", Qt::CaseInsensitive) ? QIcon(path)
                                                       : QFileIconProvider().icon(QFileInfo(path));
}

}  // namespace

QIcon GetIcon(const QString& name) {
    if (const QString themeName = ThemeNameOf(name); !themeName.isEmpty())
        return ThemePicture(themeName);
    if (const QIcon own = OwnPicture(name); !own.isNull())
        return own;
    const QIcon file = FileIcon(name);
    return file.isNull() ? OwnPicture(u"UNDEFINED"_s) : file;
}

QStringList ToolbarImageKeys() {
    QStringList keys = {u"UNDEFINED"_s};
    for (const ThemeIcon& icon : toolbarIcons)
        keys += icon.key;
    return keys;
}

void ChooseIconTheme() {
    static const QStringList folders = QStandardPaths::locateAll(
        QStandardPaths::GenericDataLocation, u"icons"_s, QStandardPaths::LocateDirectory);
    QIcon::setThemeSearchPaths(folders);
    const bool dark = QGuiApplication::palette().color(QPalette::Window).lightness() < 128;
    QIcon::setThemeName(dark ? u"breeze-dark"_s : u"breeze"_s);
}
