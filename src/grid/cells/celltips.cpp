#include "grid/cells/celltips.h"

#include "db/settings/formulalabel.h"
#include "db/users/rights.h"
#include "sql/fieldtypes.h"
#include "ui/looks/tags.h"
#include "util/text/patterns.h"

using namespace Qt::StringLiterals;

namespace {

struct KnownField {
    QString field;
    QString tip;
    /// Only under these captions: elsewhere the field means something else.
    QStringList captions = {u"*"_s};
};

/// Fields that mean the same in every table, and the columns of a filter bar.
const std::vector<KnownField>& KnownFields() {
    static const std::vector<KnownField> fields = {
        {u"ID"_s, u"Уникальный неизменяемый код записи"_s},
        {u"OrderNumber"_s, u"Номер порядковый"_s},
        {u"Ordinal"_s, u"Номер порядковый"_s},
        {u"Favorites"_s,
         u"Отмеченные с позитивной оценкой записи (по какому-то признаку или произвольно) для "
         "каких-то последующих целей (например, фильтрация избранных записей, экспорт и какая-то "
         "работа с ними)"_s,
         {u"Избранное"_s}},
        {u"Dead"_s,
         u"Отмеченные с негативной оценкой записи, неинтересное, устарелое, подлежащее удалению"_s,
         {u"Мертвое"_s, u"Неинтересное"_s}},
        {u"AddTime"_s, u"Дата и время создания записи"_s},
        {u"UserName"_s, u"UserName - имя пользователя, логин входа в программу"_s},
        {u"Remind"_s,
         u"Если отмечено, произойдет напоминание по данной записи в назначенное время (или по "
         "другому условию). В настройках напоминаний должно быть правило, учитывающее данное "
         "поле"_s},
        {u"TurnOn"_s, u"Включение/выключение конкретного фильтра"_s},
        {u"Conj"_s,
         u"Логическая связь для нескольких фильтров, по умолчанию - это 'И' (and), но можно "
         u"выбрать "
         "'ИЛИ' (or)"_s},
        {u"Field"_s, u"Наименование поля, по которому будет осуществляться фильтрация данных"_s},
        {u"Op"_s,
         u"Условие для фильтра, как правило, это = (равно), <> (не равно), > (больше), < (меньше), "
         "'Содержит', 'Начинается с', LIKE и другие операторы. Возможные операторы зависят от типа "
         "поля."_s},
        {u"Value"_s,
         u"Значение, по которому будут фильтроваться данные. Как правило, какое-то существующее "
         "значение в таблице. Для нескольких значений используется точка с запятой (аналог 'ИЛИ'), "
         "например \"Город  =  Москва;Санкт-Петербург\""_s},
    };
    return fields;
}

QString CalculatedTip(const GridColumn& column) {
    const QString tip = column.DataField() + u" - вычисляемое поле"_s;
    const QString otherTable = column.Join().table;
    if (!otherTable.isEmpty())
        return tip + u" из таблицы "_s + otherTable;
    const QString formula = GetTagValue(&column, u"Formula"_s);
    return formula.isEmpty() || formula.size() >= 50 ? tip : tip + u" с формулой "_s + formula;
}

/// Empty when nothing is known of it.
QString FieldTip(const GridColumn& column) {
    const QString field = column.DataField();
    const QString caption = column.Caption();
    const QString description = GetTagValue(&column, u"Description"_s).trimmed();
    if (!description.isEmpty())
        return description;
    for (const KnownField& known : KnownFields()) {
        if (known.field == field && IsLikeAny(caption, true, known.captions))
            return known.tip;
    }
    if (field == u"Dead" && IsLike(caption, u"Отключен*", true) &&
        IsLike(column.Grid().Table().name, u"???Users", true))
        return u"Отключенные пользователи не смогут авторизоваться и войти в программу"_s;
    if (IsLike(field, u"[A-Z]*[a-z]ID", true))
        return field + u" (поле внешнего ключа)"_s;
    if (IsCalcField(field))
        return CalculatedTip(column);
    const bool isTold = field.isEmpty() || caption == field || !IsAdministrator();
    return isTold ? QString() : u"Внутреннее имя поля: "_s + field;
}

}  // namespace

void SetGridCellTip(const GridColumn& column, GridControl::Place place, QString& text) {
    if (place == GridControl::Place::Header) {
        const QString tip = FieldTip(column);
        if (!tip.isEmpty())
            text = tip;
        if (column.Confidential())
            text = (text + u" (конфиденциальное)"_s).trimmed();
    } else if (place == GridControl::Place::Footer) {
        const QString operation = GetTagValue(&column, u"GroupOperation"_s).trimmed();
        const QString shown = FormulaBehindLabel(operation) ? u"По формуле"_s : operation;
        // `text` holds the totals when they are wider than their column.
        text = (shown + u'\n' + text).trimmed();
        text.replace(u'\r', u'\n');
    }
}
