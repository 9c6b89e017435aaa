/*
 * Converts a user's menu between its stored text and a list of records, and names the six menus. A
 * text has one row for each record, with six fields separated by "|". The name of a row ties it to
 * its menu: "mnuFileItems2" belongs to "mnuFile".
 */
#include "commands/menurecords.h"

#include "util/text/numbers.h"

#include <QRegularExpression>
#include <QStringList>

using namespace Qt::StringLiterals;

MenuItemRecord MenuItemRecord::FromText(const QString& text) {
    const QStringList fields = text.split(u'|');
    // value() gives an empty string for a field that the row lacks, so short rows are read without
    // an error. Fields after the sixth are ignored.
    return {.name = fields.value(0),
            .visible = TextToBoolean(fields.value(1)),
            .enabled = TextToBoolean(fields.value(2)),
            .caption = fields.value(3),
            .command = fields.value(4),
            .parameter = fields.value(5)};
}

QString MenuItemRecord::ToText() const {
    // Nothing is escaped, so no field may contain "|" or a line break.
    return QStringList{
        name, visible ? u"1"_s : u"0"_s, enabled ? u"1"_s : u"0"_s, caption, command, parameter}
        .join(u'|');
}

QString MenuItemRecord::Title() const {
    // A name without "Items" comes back whole, which is how IsTitle recognises a title.
    return name.section(u"Items"_s, 0, 0);
}

bool MenuItemRecord::IsItemOf(const QString& title) const {
    // The number is not required, so an item that has not been numbered yet belongs to its menu
    // too.
    return name.startsWith(title + u"Items"_s);
}

MenuRecords MenuFromText(const QString& text) {
    static const QRegularExpression lineEnds(u"[\r\n]+"_s);
    // Older texts have "~" for a line end.
    const QStringList rows = text.contains(lineEnds) ? text.split(lineEnds, Qt::SkipEmptyParts)
                                                     : text.split(u'~', Qt::SkipEmptyParts);
    MenuRecords menu;
    for (const QString& row : rows)
        menu += MenuItemRecord::FromText(row);
    return menu;
}

QString MenuToText(const MenuRecords& menu) {
    QStringList rows;
    for (const MenuItemRecord& record : menu)
        rows += record.ToText();
    return rows.join(u"\r\n"_s);
}

const QList<MenuTitle>& MenuTitles() {
    // The order is that of the menu bar, and the last entry is the one whose caption LoadMenu
    // takes from the records. A new menu must therefore go before it.
    static const QList<MenuTitle> titles{
        {u"mnuFile"_s, u"&Файл"_s},      {u"mnuTables"_s, u"&Таблицы"_s},
        {u"mnuReports"_s, u"&Отчеты"_s}, {u"mnuService"_s, u"&Сервис"_s},
        {u"mnuHelp"_s, u"&Помощь"_s},    {u"mnuUserMenu"_s, u"&Дополнительно"_s},
    };
    return titles;
}
