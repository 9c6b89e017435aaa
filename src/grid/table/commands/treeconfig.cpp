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

void Refuse(const QString& reason) {
    Messages::Installed().ShowMessage(reason, Messages::Icon::Critical);
}

}  // namespace

std::optional<TreeConfig> ReadTreeConfig(const QString& table, QString file) {
    if (file.isEmpty())
        file = ShowDialogOpen({.filter = u"Текстовые файлы (*.ini)|*.ini|Все файлы (*.*)|*.*"_s});
    if (file.isEmpty())
        return {};
    try {
        if (const QString levels = ReadLevels(file); IsTreeOf(table, levels))
            return TreeConfig{file, levels};
        Refuse(u"В файле нет настройки дерева для этой таблицы."_s);
    } catch (const FileError& error) {
        Refuse(QString::fromUtf8(error.what()));
    }
    return {};
}

void AddRecentTreeConfig(const QString& table, const QString& file) {
    AddRecentConfigFile(table + u".LastTreeConfigs"_s, file);
}

bool LoadTreeConfig(MyGrid& grid, const QString& file) {
    const QString table = grid.DbTable();
    const std::optional<TreeConfig> config = ReadTreeConfig(table, file);
    if (!config)
        return false;
    if (!CDb::Instance().UpdateDbSetting(table + u".TreeLevels"_s, config->levels)) {
        Refuse(u"Настройка дерева не сохранена."_s);
        return false;
    }
    Messages::Installed().ShowStatus(u"Загрузка..."_s, 0.4);
    grid.SetTreeLevels(config->levels);
    AddRecentTreeConfig(table, config->file);
    Messages::Installed().ShowStatus(u"Готово"_s);
    return true;
}
