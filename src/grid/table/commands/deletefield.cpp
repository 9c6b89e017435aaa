#include "grid/table/commands/deletefield.h"

#include "db/exclusiveuse.h"
#include "db/host.h"
#include "db/schema/views.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "grid/table/mygrid.h"
#include "sql/fieldtypes.h"
#include "ui/boxes/messagebox.h"
#include "ui/windows/loadedwindows.h"
#include "util/messages.h"
#include "util/text/quote.h"

using namespace Qt::StringLiterals;

namespace {

QString Bracketed(const QString& caption) {
    return u" (\""_s + caption + u"\")"_s;
}

QString LinkWarning(const QString& table, const QString& field) {
    if (!field.endsWith(u"ID", Qt::CaseInsensitive))
        return {};
    const bool isKey = field.size() == 2 || GetTableFieldNames(table).value(1) == field;
    return isKey ? u"ВНИМАНИЕ! Удаление ключевого поля может привести к потере связи у записей в "
                   "подчиненных таблицах с данной таблицей!\n\n"_s
                 : u"ВНИМАНИЕ! Удаление поля-внешнего ключа может привести к потере связей между "
                   "записями в зависимых таблицах!\n\n"_s;
}

/// What else happens to a field that is stored in the table behind the one that the user sees.
QString Consequences(const QString& table, const QString& baseTable, const QString& caption,
                     const QString& field) {
    const QString dataIsLost = u"\nВсе данные в этом поле во всех записях будут уничтожены."_s;
    if (baseTable == table)
        return dataIsLost;
    QString text;
    if (FieldExistsInTable(table, field))
        text += u"\nПоле также будет удалено из зависимого представления "_s + table +
                Bracketed(caption) + u'.';
    if (const QStringList others = GetViewsUsingTable(baseTable, field, table); !others.isEmpty())
        text += u"\nПоле также будет удалено из других зависимых представлений: "_s +
                others.join(u", ") + u'.';
    return text + dataIsLost + u" Продолжить?"_s;
}

}  // namespace

QString BuildFieldDeleteQuestion(const QString& table, const QString& field) {
    const QString caption = CDb::Instance().GetTableCaption(table, true);
    const QString fieldCaption = CaptionOf(table, field);
    QString question = LinkWarning(table, field) + u"Удалить поле "_s + field;
    if (fieldCaption != field)
        question += Bracketed(fieldCaption);
    if (IsCalcField(field))
        return question + u" из таблицы "_s + table + Bracketed(caption) + u'?';
    const QString baseTable = GetBaseTable(table);
    return question + u" из физической таблицы "_s + baseTable + Bracketed(caption) + u'?' +
           Consequences(table, baseTable, caption, field);
}

void DeleteFieldCommand(MyGrid& grid, const QString& field, const FieldDeletion& deleteField) {
    Host& host = Host::Installed();
    if (!host.CommitAllGrids() ||
        !HasExclusiveUse(u"изменения структуры БД"_s, u"Изменение структуры"_s))
        return;
    const QString table = grid.DbTable();
    const QString caption = CaptionOf(table, field);
    const bool isLink = field.endsWith(u"ID");
    if (MsgBox({.text = BuildFieldDeleteQuestion(table, field),
                .title = u"Подтверждение удаления поля"_s,
                .icon = isLink ? QMessageBox::Critical : QMessageBox::Question,
                .buttons = QMessageBox::Yes | QMessageBox::No}) != QMessageBox::Yes)
        return;

    Messages& messages = Messages::Installed();
    messages.ShowStatus(u"Закрываем таблицу..."_s, 0.1);
    grid.CloseGrid();
    host.CloseGridsShowingTable(GetBaseTable(table));
    CloseFormByName(u"frmSetFields"_s);
    deleteField(table, field);
    grid.OpenGrid();
    host.OpenCurrentGrid();
    if (!FieldExistsInTable(table, field))
        messages.ShowMessage(u"Поле "_s + QuoteValue(caption, u'"') + u" успешно удалено."_s,
                             Messages::Icon::Information, u"Удаление поля"_s);
}
