/*
 * Brings the menus of tables and reports in line with the database. GetTables and GetReports
 * collect what exists, and Review then takes the items of one menu out of the records, drops, adds
 * and renames them, and puts them back numbered anew. A ListingMenu holds what differs between the
 * two menus, so both go through the same steps. Items are matched by their command and parameter,
 * not by caption or name.
 */
#include "commands/listedobjects.h"

#include "db/cdb.h"
#include "db/rows/formstate.h"
#include "db/tables/tables.h"
#include "util/text/patterns.h"
#include "util/values/compare.h"

#include <algorithm>
#include <iterator>

using namespace Qt::StringLiterals;

namespace {

// The title is also the prefix of the names of the items: "mnuTables" gives "mnuTablesItems1".
struct ListingMenu {
    QString title;
    /// Opens one of those that it lists, which the parameter names.
    QString open;
    // Its command marks where the end of the menu begins, see FindEnd.
    MenuItemRecord add;
    MenuItemRecord remove;
};

// The name becomes the parameter of the menu item and is what items are matched by. The caption is
// only shown.
struct ListedObject {
    QString name;
    QString caption;
};

/// A caption that fits into one field of a menu's text.
QString AsField(const QString& caption) {
    // A "|" would shift the fields of MenuItemRecord::FromText, and a line break would split the
    // row in MenuFromText. "Sales|North" becomes "Sales North".
    return caption.simplified().replace(u'|', u' ');
}

/// By caption, a table before its view; those that the program keeps for itself come last.
bool IsTableBefore(const ListedObject& left, const ListedObject& right) {
    static const QStringList last{u"Users"_s, u"UpdatesHistory"_s};
    // The first three characters are the prefix, so "tblUsers" is looked up as "Users". Ordinary
    // names get -1 and sort before 0 and 1.
    const auto place = [](const ListedObject& table) { return last.indexOf(table.name.mid(3)); };
    if (place(left) != place(right))
        return place(left) < place(right);
    const int captions = Values::compareText(left.caption, right.caption);
    // With equal captions the greater name comes first: "tblOrders" stands before "qdfOrders".
    // AddItem relies on this, as it looks for the item of the table when it adds the view.
    return captions ? captions < 0 : left.name > right.name;
}

QList<ListedObject> GetTables() {
    QList<ListedObject> tables;
    for (const QString& name : GetTablesList()) {
        if (name != u"tblSettings")
            tables += {name, AsField(CDb::Instance().GetTableCaption(name, true))};
    }
    std::ranges::sort(tables, IsTableBefore);
    return tables;
}

QList<ListedObject> GetReports() {
    QList<ListedObject> reports;
    for (const auto& [name, definition] : CDb::Instance().Settings()) {
        if (!IsLike(name, u"Report[1-9]*"))
            continue;
        const QString title = AsField(GetXmlTagValue(definition, u"txtReportTitle"_s));
        reports += {name, title.isEmpty() ? name : title};
    }
    // Sorted by number, not by text, so that "Report10" follows "Report9".
    std::ranges::sort(reports, {},
                      [](const ListedObject& report) { return report.name.mid(6).toInt(); });
    return reports;
}

/// Of items that open the same, a shown one stays.
void RemoveDoubles(MenuRecords& items, const ListingMenu& menu) {
    const MenuRecords before = items;
    items.clear();
    for (const MenuItemRecord& item : before) {
        // Only items that open a listed object are compared. Separators and other commands may
        // repeat.
        const auto same = std::ranges::find_if(items, [&](const MenuItemRecord& other) {
            return item.Runs(menu.open) && other.Runs(menu.open) &&
                   other.parameter == item.parameter;
        });
        if (same == items.end())
            items += item;
        else if (!same->visible)
            *same = item;
    }
}

auto FindItem(MenuRecords& items, const ListingMenu& menu, const QString& name) {
    return std::ranges::find_if(items, [&](const MenuItemRecord& item) {
        return item.Runs(menu.open) && item.parameter == name;
    });
}

/// The end of the menu begins with the command that adds one, and the separator above it.
MenuRecords::iterator FindEnd(MenuRecords& items, const ListingMenu& menu) {
    // Without an add command this stays items.end(), which Review takes as a sign that the
    // commands are missing. If there are several, the last one counts.
    auto end = items.end();
    for (auto item = items.begin(); item != items.end(); ++item) {
        if (item->Runs(menu.add.command))
            end = item;
    }
    const bool hasSeparator =
        end != items.end() && end != items.begin() && std::prev(end)->caption == u"-";
    return hasSeparator ? std::prev(end) : end;
}

void AddItem(MenuRecords& items, const ListingMenu& menu, const ListedObject& object) {
    auto place = FindEnd(items, menu);
    // A view takes the place of its table when both have one caption.
    const auto table = FindItem(items, menu, PairName(object.name));
    if (object.name.startsWith(u"qdf") && table != items.end()) {
        // Only an equal caption hides the table; with different captions both stay visible. This
        // happens just when the view is added, so a user who shows the table again later keeps it.
        table->visible &= table->caption != object.caption;
        place = std::next(table);
    }
    // The name has no number yet. Review numbers all items at the end.
    items.insert(place, {.name = menu.title + u"Items"_s,
                         .caption = object.caption,
                         .command = menu.open,
                         .parameter = object.name});
}

bool Review(MenuRecords& records, const ListingMenu& menu, const QList<ListedObject>& objects,
            bool administrator) {
    MenuRecords items;
    std::ranges::copy_if(records, std::back_inserter(items),
                         [&](const MenuItemRecord& record) { return record.IsItemOf(menu.title); });
    // The items are taken out here and inserted again below. Rows of other menus keep their order.
    records.removeIf([&](const MenuItemRecord& record) { return record.IsItemOf(menu.title); });

    const MenuRecords before = items;
    // Only items that open an object which no longer exists are dropped. Separators and items with
    // other commands stay.
    items.removeIf([&](const MenuItemRecord& item) {
        return item.Runs(menu.open) &&
               std::ranges::find(objects, item.parameter, &ListedObject::name) == objects.end();
    });
    RemoveDoubles(items, menu);
    for (const ListedObject& object : objects) {
        const auto item = FindItem(items, menu, object.name);
        if (item == items.end())
            AddItem(items, menu, object);
        else
            item->caption = object.caption;
    }
    // Compared before the commands are restored and the items numbered, so that neither counts as
    // a change.
    const bool changed = items != before;

    if (FindEnd(items, menu) == items.end()) {
        items += {.name = {}, .caption = u"-"_s};
        // Each command is copied, because the menu descriptions are shared and constant. Only
        // commands added here get their state from `administrator`; existing ones keep theirs.
        for (MenuItemRecord command : {menu.add, menu.remove}) {
            command.enabled = administrator;
            items += command;
        }
    }
    const auto title = std::ranges::find(records, menu.title, &MenuItemRecord::name);
    // The items go right below their title: with the title in row 4 the first one gets row 5.
    // Without a title they go to the end of the records.
    qsizetype place = title == records.end() ? records.size() : title - records.begin() + 1;
    for (int number = 1; MenuItemRecord & item : items) {
        item.name = menu.title + u"Items"_s + QString::number(number++);
        records.insert(place++, item);
    }
    return changed;
}

}  // namespace

bool ReviewListedObjects(MenuRecords& menu, bool administrator) {
    static const ListingMenu tablesMenu{
        .title = u"mnuTables"_s,
        .open = u"OpenTable"_s,
        .add = {.name = {}, .caption = u"Добавить таблицу..."_s, .command = u"AddTable"_s},
        .remove = {.name = {}, .caption = u"Удалить таблицу..."_s, .command = u"DeleteTable"_s}};
    static const ListingMenu reportsMenu{
        .title = u"mnuReports"_s,
        .open = u"OpenReport"_s,
        .add = {.name = {}, .caption = u"Добавить отчет..."_s, .command = u"AddReport"_s},
        .remove = {.name = {}, .caption = u"Удалить отчет..."_s, .command = u"DeleteReport"_s}};

    // The main window makes its menu before it opens a database.
    if (!CDb::Instance().IsOpen())
        return false;
    // Tables are read first, since an empty list of them stops the update. An empty list of
    // reports does not: their items are then removed.
    const QList<ListedObject> tables = GetTables();
    // They could not be read: nobody's items are taken for lost.
    if (tables.isEmpty() || CDb::Instance().Settings().Count() == 0)
        return false;
    // Both reviews run before the results are joined. With the calls inside "||", a change in the
    // tables would skip the reports.
    const bool tablesChanged = Review(menu, tablesMenu, tables, administrator);
    const bool reportsChanged = Review(menu, reportsMenu, GetReports(), administrator);
    return tablesChanged || reportsChanged;
}
