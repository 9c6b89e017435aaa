/*
 * Tests the rules of the menu editor without its window: what may be done with each row, and what
 * becomes of the records when rows are added, moved and deleted. MenuOf builds the menu from
 * stored text lines, and Letters turns the rules of a row into a short word, so that a whole table
 * of rows can be compared.
 */
#include "commands/editors/editedmenu.h"

#include "commands/commandtable.h"
#include "util/values_print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

EditedMenu MenuOf(const QStringList& rows) {
    MenuRecords records;
    for (const QString& row : rows)
        records += MenuItemRecord::FromText(row);
    return EditedMenu(records);
}

/// Returns a letter for each thing that is allowed: flags, name, command, add, separator, remove,
/// up, down.
QString Letters(const MenuRowRules& rules) {
    // The order must match the letters in fncasrud below. For example, flags, separator and
    // nothing else allowed gives fs.
    const bool allowed[] = {rules.canEditFlags, rules.canEditCaption,  rules.canEditCommand,
                            rules.canAddItem,   rules.canAddSeparator, rules.canDelete,
                            rules.canMoveUp,    rules.canMoveDown};
    QString letters;
    for (size_t i = 0; i < std::size(allowed); ++i) {
        if (allowed[i])
            letters += QLatin1Char("fncasrud"[i]);
    }
    return letters;
}

}  // namespace

TEST(EditedMenu, AllowsOnEachRowWhatItsMenuAllows) {
    const QList<std::pair<QString, QString>> cases{
        {u"mnuFile|1|1|Файл||"_s, u"f"_s},
        {u"mnuFileItems1|1|1|Выход|EndApp|"_s, u"fnc"_s},
        {u"mnuTables|1|1|Таблицы||"_s, u"fs"_s},
        {u"mnuTablesItems1|1|1|Пациенты|OpenTable|qdfMain"_s, u"fncsd"_s},
        {u"mnuTablesItems2|1|1|-||"_s, u"fnsru"_s},
        {u"mnuTablesItems3|1|1|Удалить таблицу...|DeleteTable|"_s, u"fncs"_s},
        {u"mnuHelp|1|1|Помощь||"_s, {}},
        {u"mnuHelpItems1|1|1|Справка|OpenHelp|"_s, {}},
        {u"mnuUserMenu|1|1|Дополнительно||"_s, u"fnas"_s},
        {u"mnuUserMenuItems1|1|1|Первый||"_s, u"fncasrd"_s},
        {u"mnuUserMenuItems2|1|1|Второй|DeleteTable|"_s, u"fncasru"_s},
    };
    QStringList rows;
    for (const auto& each : cases)
        rows += each.first;
    const EditedMenu menu = MenuOf(rows);
    for (int row = 0; row < cases.size(); ++row)
        EXPECT_EQ(Letters(menu.RulesOf(row)), cases[row].second) << rows[row].toStdString();
}

TEST(EditedMenu, KeepsUnshownItemsAndDeletesOnlyWhatMayGo) {
    InstallCommands({{u"Import"_s}});
    EditedMenu menu =
        MenuOf({u"mnuFile|1|1|Файл||"_s, u"mnuFileItems1|1|1|Импорт|Import|"_s,
                u"mnuTables|1|1|Таблицы||"_s, u"mnuTablesItems5|1|1|А|OpenTable|a"_s});
    // Rows count only what is shown. Импорт is left out, so the rows are 0 Файл, 1 Таблицы, 2 А,
    // and the separator becomes row 3 before it moves up to 2. Deleting all four rows then removes
    // the separator alone, and mnuTablesItems5 is renumbered to 1.
    EXPECT_EQ(menu.AddSeparator(1), 3);
    EXPECT_EQ(menu.Move(3, -1), 2);
    menu.Delete({0, 1, 2, 3});
    InstallCommands({});

    QStringList names;
    for (const MenuItemRecord& record : menu.Records())
        names += record.name;
    EXPECT_EQ(names.join(u' '), u"mnuFile mnuFileItems1 mnuTables mnuTablesItems1");
    EXPECT_EQ(menu.Records().last().caption, u"А");
}
