#pragma once

#include <QList>
#include <QString>

/// One row of a user's menu: the title of one of the six menus ("mnuFile"), or an item of it
/// ("mnuFileItems1"). The number only makes the name unique; items stand in the order of rows.
struct MenuItemRecord {
    QString name;
    bool visible = true;
    bool enabled = true;
    /// "-" is a separator.
    QString caption = {};
    QString command = {};
    QString parameter = {};

    /// Reads one row: "mnuFileItems2|1|1|Открыть базу данных...|OpenDb|".
    static MenuItemRecord FromText(const QString& text);
    QString ToText() const;
    bool operator==(const MenuItemRecord&) const = default;

    /// Returns the name of the menu to which the row belongs: "mnuFile".
    QString Title() const;
    bool IsTitle() const { return name == Title(); }
    bool IsSeparator() const { return caption == u"-"; }
    bool IsItemOf(const QString& title) const;
    bool Runs(const QString& wanted) const {
        return command.compare(wanted, Qt::CaseInsensitive) == 0;
    }
};

/// The whole menu: each title is followed by its items.
using MenuRecords = QList<MenuItemRecord>;
MenuRecords MenuFromText(const QString& text);
QString MenuToText(const MenuRecords& menu);

struct MenuTitle {
    QString name;
    QString caption;
};
/// Returns the six menus from left to right. Users can rename only the last.
const QList<MenuTitle>& MenuTitles();
