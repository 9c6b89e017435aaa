#include "grid/table/commands/treeconfig.h"

#include "db/settings/treelevels.h"
#include "db/tables/fields.h"
#include "grid/columns/configfiles.h"
#include "grid/table/mygrid.h"
#include "ui/boxes/filedialogs.h"
#include "util/files/fileerror.h"
#include "util/files/operations.h"
#include "util/text/parts.h"
#include "util/text/trim.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Behind the name of the section, when it has one.
QString ReadLevels(const QString& file) {
    return TrimAll(GetTextAfter(ReadTextFile(file), u"]", {.whole = true}));
}

/// Any other text file would take the tree away from everybody.
bool IsTreeOf(const QString& table, const QString& levels) {
    return std::ranges::any_of(TreeLevelsFromText(levels), [&](const TreeLevel& level) {
        return FieldExistsInTable(table, level.field);
    });
}

}  // namespace

bool LoadTreeConfig(MyGrid& grid, QString file) {
    if (file.isEmpty())
        file = ShowDialogOpen({.filter = u"Текстовые файлы (*.ini)|*.ini|Все файлы (*.*)|*.*"_s});
    if (file.isEmpty())
        return false;
    Messages& messages = Messages::Installed();
    messages.ShowStatus(u"Загрузка..."_s, 0.4);
    const auto refuse = [&](const QString& reason) {
        messages.ShowMessage(reason, Messages::Icon::Critical);
        messages.ShowStatus(u"Готово"_s);
        return false;
    };
    QString levels;
    try {
        levels = ReadLevels(file);
    } catch (const FileError& error) {
        return refuse(QString::fromUtf8(error.what()));
    }
    const QString table = grid.DbTable();
    if (!IsTreeOf(table, levels))
        return refuse(u"В файле нет настройки дерева для этой таблицы."_s);
    if (!CDb::Instance().UpdateDbSetting(table + u".TreeLevels"_s, levels))
        return refuse(u"Настройка дерева не сохранена."_s);
    grid.SetTreeLevels(levels);
    AddRecentConfigFile(table + u".LastTreeConfigs"_s, file);
    messages.ShowStatus(u"Готово"_s);
    return true;
}
