/*
 * Checks whether a sub-table can be linked to its main table, and words the advice when it can't.
 * `ReviewSubTable` turns the captions that the user chose into internal names, makes sure that the
 * table and both fields exist, and then compares the fields. It stops at the first obstacle, since
 * the later steps need the names found before them. When a one-to-many link lacks a foreign key,
 * the finding explains step by step how to make one.
 */
#include "db/schema/design/subtablereview.h"

#include "db/schema/columns.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"

using namespace Qt::StringLiterals;
using Input = DesignFinding::Input;

namespace {

QString CaptionOfTable(const QString& table) {
    return CDb::Instance().GetTableCaption(table, true);
}

/// The field dialog makes a foreign key along with the field that shows whom it names.
QString WayToForeignKey(const QString& subTable, const QString& mainTable) {
    // Both captions go into one `arg` call, which fills %1 and %2 in a single pass. With two
    // calls, a "%2" inside the first caption would be replaced as well.
    return u"Связь \"Один-ко-многим\" требует наличия поля внешнего ключа в таблице \"%1\": в нем "
           u"хранится, к какой записи таблицы \"%2\" относится каждая ее запись.\n\n"
           u"Если такое поле уже есть, выберите его в столбце \"Связанное поле\". Если нет, "
           u"создайте его:\n"
           u"1. В меню \"Таблицы\" откройте таблицу \"%1\".\n"
           u"2. Щелкните правой кнопкой мыши по заголовку столбца и выберите \"Добавить "
           u"поле...\".\n"
           u"3. Отметьте \"Вычисляемое\", затем \"Вывести поле из другой таблицы\". Выберите "
           u"таблицу \"%2\" и ее поле, например с именем.\n"
           u"4. Отметьте \"Создать поле внешнего ключа в таблице\" и нажмите \"OK\".\n"
           u"5. Вернитесь сюда и выберите таблицу \"%1\" еще раз."_s.arg(CaptionOfTable(subTable),
                                                                         CaptionOfTable(mainTable));
}

DesignFinding MissingLink(const QString& subTable, const QString& mainTable, bool isManyToMany) {
    if (!isManyToMany)
        return {Input::ForeignKey, WayToForeignKey(subTable, mainTable), u"Подчиненные таблицы"_s};
    return {Input::ForeignKey,
            u"Связь \"Многие-ко-многим\" требует наличия ключевого поля в таблице \"%1\"!\n"
            u"Ключевое поле должно называться \"ID\" и быть первым полем в таблице."_s.arg(
                CaptionOfTable(subTable)),
            u"Подчиненные таблицы"_s};
}

/// A table numbers its records itself, so its own key can't say to which other record they belong.
/// It can be what a field of the main table refers to.
bool LinksKeyToKey(const QString& subTable, const QString& bound, const QString& mainTable,
                   const QString& main) {
    // Example: `ID` of the sub-table bound to `ID` of the main table is such a link when the first
    // is a counter. Bound to a main field other than the key, the same counter passes.
    return GetFieldType(subTable, bound).counter && bound == KeyFieldOf(subTable) &&
           main == KeyFieldOf(mainTable);
}

}  // namespace

std::optional<DesignFinding> ReviewSubTable(const QString& table, const SubTableDefinition& sub) {
    CDb& db = CDb::Instance();
    const QString subTable = db.GetTableByCaption(sub.table);
    if (!TableExists(subTable))
        return DesignFinding{
            Input::OtherTable,
            u"Таблица \"%1\" не найдена. Выберите таблицу из списка."_s.arg(sub.table),
            u"Подчиненные таблицы"_s};
    const QString bound = db.GetFieldByCaptionOrField(subTable, sub.boundField);
    if (!FieldExistsInTable(subTable, bound))
        return MissingLink(subTable, table, sub.isManyToMany);
    const QString main = db.GetFieldByCaptionOrField(table, sub.mainTableField);
    if (!FieldExistsInTable(table, main))
        return DesignFinding{
            Input::OtherTableKey,
            u"Выберите поле главной таблицы, с которым связана таблица \"%1\". Как правило, это "
            u"ключевое поле \"ID\"."_s.arg(CaptionOfTable(subTable)),
            u"Подчиненные таблицы"_s};
    // Comes before the comparison of types, which two keys of the same type would pass although no
    // record could tell its owner. Many-to-many links are exempt, as `MissingLink` asks for just
    // that key there.
    if (!sub.isManyToMany && LinksKeyToKey(subTable, bound, table, main))
        return MissingLink(subTable, table, false);
    const QString boundType = GetUserFieldType(subTable, bound);
    const QString mainType = GetUserFieldType(table, main);
    if (boundType == mainType)
        return {};
    // A foreign key is advised only where a one-to-many link goes to the key of the main table. In
    // the other cases the user is told to change one of the two fields.
    const bool needsForeignKey = !sub.isManyToMany && main == KeyFieldOf(table);
    return DesignFinding{
        Input::ForeignKey,
        u"Связанное поле и поле главной таблицы должны быть одного типа! Поле '%1' имеет тип: %2, "
        u"а поле '%3' имеет тип: %4. Привязка подчиненных таблиц возможна только по полям одного "
        u"типа. "_s.arg(bound, boundType, main, mainType) +
            (needsForeignKey ? u"\n\n"_s + WayToForeignKey(subTable, table)
                             : u"Измените связанное поле или поле главной таблицы."_s),
        u"Несоответствие типов полей"_s};
}
