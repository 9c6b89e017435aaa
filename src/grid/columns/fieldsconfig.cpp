#include "grid/columns/fieldsconfig.h"

#include "grid/columns/columnstate.h"
#include "grid/columns/configfiles.h"
#include "ui/boxes/filedialogs.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/loadedwindows.h"
#include "util/files/fileerror.h"
#include "util/files/filereplacement.h"
#include "util/files/operations.h"
#include "util/files/paths.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

namespace {

struct Line {
    QStringView marker;
    QString GridLayout::*part;
};

constexpr Line layoutLines[] = {
    {u"GridColOrder:", &GridLayout::order},
    {u"GridColVisible:", &GridLayout::visible},
    {u"GridColWidth:", &GridLayout::widths},
    {u"GridColMerge:", &GridLayout::merge},
};

void Remember(const QString& table, const QString& path) {
    AddRecentConfigFile(table + u".LastFieldsConfigs"_s, path);
}

QString ChooseFile() {
    return ShowDialogOpen({.filter = u"Текстовые файлы (*.ini)|*.ini"_s});
}

/// Returns nothing, and shows why, unless the file holds a layout of this table.
std::optional<FieldsConfig> ReadConfig(const QString& path, const QString& table) {
    if (path.isEmpty())
        return {};
    try {
        const FieldsConfig config = FieldsConfig::FromText(ReadTextFile(path));
        if (config.table.isEmpty())
            throw FileError(u"В файле \"%1\" нет настройки полей."_s.arg(path));
        if (config.table != table)
            throw FileError(
                u"Эта конфигурация полей не для этой таблицы \"%1\", а для \"%2\"!"_s.arg(
                    table, config.table));
        return config;
    } catch (const FileError& error) {
        Messages::Installed().ShowMessage(error.Text(), Messages::Icon::Critical);
        return {};
    }
}

}  // namespace

FieldsConfig FieldsConfig::FromText(const QString& text) {
    const QStringList lines = text.split(u'\n');
    const auto read = [&](QStringView marker, QString& value) {
        for (const QString& line : lines) {
            if (line.startsWith(marker, Qt::CaseInsensitive)) {
                value = line.sliced(marker.size()).trimmed();
                return true;
            }
        }
        return false;
    };
    FieldsConfig config;
    bool hasLayout = false;
    for (const auto& [marker, part] : layoutLines)
        hasLayout |= read(marker, config.layout.*part);
    read(u"FieldsBackColors:", config.backColours);
    read(u"FieldsForeColors:", config.foreColours);
    const QString heading = lines.first().trimmed();
    if (hasLayout && heading.startsWith(u'[') && heading.endsWith(u']'))
        config.table = heading.sliced(1).chopped(1);
    return config;
}

QString FieldsConfig::ToText() const {
    QStringList lines = {u'[' + table + u']'};
    for (const auto& [marker, part] : layoutLines)
        if (!(layout.*part).isEmpty())
            lines += marker.toString() + layout.*part;
    return lines.join(u"\r\n");
}

std::optional<FieldsConfig> ChooseFieldsConfig(const QString& table) {
    return ReadConfig(ChooseFile(), table);
}

void SaveFieldsConfig(const FieldsConfig& config, const QString& caption) {
    const QString path = ShowDialogSave({.fileName = CleanFileName(caption) + u"_поля.ini"_s,
                                         .filter = u"Все файлы (*.*)|*.*"_s,
                                         .confirmOverwrite = false});
    if (path.isEmpty())
        return;
    try {
        const std::optional<OutputFile> output = OutputFile::Ask(path);
        if (!output)
            return;
        FileReplacement file(*output);
        file.Write(config.ToText().toUtf8());
        file.Commit();
        Remember(config.table, path);
    } catch (const FileError& error) {
        Messages::Installed().ShowMessage(error.Text(), Messages::Icon::Critical);
    }
}

void SaveFieldsConfig(const GridControl& grid, const QString& caption) {
    SaveFieldsConfig({grid.Table().name, GetGridLayout(grid)}, caption);
}

bool LoadFieldsConfig(GridControl& grid, QString path) {
    if (path.trimmed().isEmpty())
        path = ChooseFile();
    const std::optional<FieldsConfig> config = ReadConfig(path, grid.Table().name);
    if (!config)
        return false;
    CloseFormByName(u"frmSetFields"_s);
    if (!ApplyGridLayout(grid, config->layout))
        Messages::Installed().ShowMessage(
            u"Настройка полей загружена, но не сохранена в базе данных."_s,
            Messages::Icon::Warning);
    SetExtendRightColumn(grid, true);
    Remember(grid.Table().name, path);
    return true;
}
