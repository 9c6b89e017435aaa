#include "commands/editors/toolbarcolumns.h"

#include "commands/commandtable.h"
#include "db/tables/tables.h"
#include "ui/looks/icons.h"
#include "util/files/paths.h"
#include "util/text/listedtexts.h"

using namespace Qt::StringLiterals;

namespace {

QStringList Commands() {
    QStringList commands =
        u"OpenFile|Запустить файл,OpenTable|Показать таблицу,"
        u"DocumentByTemplate|Документ по шаблону,NewDb,OpenDb,BackupDb,RestoreDb,"
        u"CompactDb,Import,CreateReplica,Synchronize,NewProgramExample,ChangeUser,EndApp,OpenTable,"
        u"AddTable,DeleteTable,OpenReport,AddReport,DeleteReport,SetMenu,OpenScanPath,Mailing,"
        u"FindDuplicates,DeDuplicate,BulkUpdate,RemindRools,OpenTemplatesFolder,"
        u"OpenDocumentsFolder,ShowGlobalConstants,Settings,OpenHelp,OpenSite,About,ShowTooth"_s
            .split(u',');
    commands.removeIf([](const QString& item) { return !CanRunCommand(item.section(u'|', 0, 0)); });
    return commands;
}

QStringList HotKeys() {
    QStringList keys;
    for (char letter = 'A'; letter <= 'Z'; ++letter)
        keys += u"Ctrl+"_s + QLatin1Char(letter);
    for (const QString& modifiers : {QString(), u"Ctrl+"_s, u"Shift+"_s, u"Ctrl+Shift+"_s}) {
        for (int number = 1; number <= 12; ++number)
            keys += modifiers + u'F' + QString::number(number);
    }
    return keys << u"Ctrl+Insert"_s << u"Shift+Insert"_s << u"Delete"_s << u"Shift+Delete"_s;
}

QString ParameterTip() {
    return u"Для команды \"Документ по шаблону\" - имя файла-шаблона из папки с шаблонами "
           u"документов. Пример:\nСчёт.xlsx\n\nДля команды \"Запустить файл\" - путь к "
           u"запускаемому файлу. Примеры:\n"
           u"/usr/bin/gnome-calculator\n/home/registry/backup.sh\n%1 /[qdfMain].[ID]"_s.arg(
               CombinePath(GetDataFolder(), u"script.sh"_s));
}

}  // namespace

QList<ListColumn> ToolbarColumns::All() {
    return {
        {.field = keyField,
         .caption = u"Внутреннее имя кнопки"_s,
         .width = 1650,
         .tip =
             u"Внутреннее имя кнопки - внутренний идентификатор кнопки на панели инструментов"_s},
        {.field = captionField, .caption = u"Подпись"_s, .width = 1100, .tip = captionsTip},
        {.field = tipField,
         .caption = u"Всплывающая подсказка"_s,
         .width = 2700,
         .tip = u"Всплывающая подсказка показывается на желтом фоне после небольшой задержки при "
                u"наведении указателя мыши на кнопку"_s},
        {.field = imageField,
         .caption = u"Картинка"_s,
         .width = 1600,
         .items = ToolbarImageKeys() << imageFileItem,
         .tip = u"Встроенная константа или путь к произвольному файлу .ICO"_s},
        {.field = u"Visible"_s,
         .caption = u"Показывать"_s,
         .width = 1300,
         .kind = ListColumn::Check,
         .tip = u"Видимость/невидимость кнопки на панели инструментов"_s},
        {.field = u"Enabled"_s,
         .caption = u"Доступен"_s,
         .width = 1100,
         .kind = ListColumn::Check,
         .tip = u"Доступность/недоступность кнопки на панели инструментов"_s},
        {.field = commandField,
         .caption = u"Команда"_s,
         .width = 1700,
         .items = Commands(),
         .tip = u"Команда, которая будет выполняться по нажатию кнопки"_s},
        {.field = parameterField,
         .caption = u"Параметр"_s,
         .width = 1300,
         .items = WithNamesInFront(
             GetTablesCollection({}, TableItem::CaptionAndName, {u"tblSettings"_s})),
         .tip = ParameterTip()},
        {.field = hotKeyField,
         .caption = u"Горячая клавиша"_s,
         .width = 1050,
         .items = HotKeys(),
         .tip = u"Клавиша на клавиатуре (или сочетание клавиш), по нажатию на которую будет "
                u"происходить нажатие кнопки панели инструментов и выполнение соответствующей "
                u"команды"_s},
    };
}
