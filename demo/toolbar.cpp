#include "demo/toolbar.h"

#include "demo/templates.h"

#include <QStringList>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

struct Button {
    QStringView key;
    QStringView tip;
    QStringView hotKey = {};
    QStringView caption = {};
};

constexpr Button everydayButtons[] = {
    {u"Add", u"Добавить новую запись", u"Ctrl+N", u"Добавить"},
    {u"Duplicate", u"Дублировать", u"Ctrl+D"},
    {u"FilterAdd", u"Добавить фильтр", u"F7", u"Новый фильтр"},
    {u"FilterDelete", u"Удалить фильтр", u"Shift+F7", u"Удалить фильтр"},
    {u"ShowFilters", u"Показывать фильтры", u"F6"},
    {u"Print", u"Печать", u"Ctrl+P"},
    {u"Preview", u"Предварительный просмотр", u"Ctrl+Shift+P"},
};

/// They have captions in a table whose filters are filled in and wait to be switched on.
constexpr Button switchButtons[] = {
    {u"FiltersCheck", u"Включить все фильтры", u"F8", u"Включить"},
    {u"FiltersUncheck", u"Выключить все фильтры", u"Shift+F8", u"Выключить"},
};

/// One click would delete all records, or the filters that stand ready. The scroll bar and the
/// arrow keys do the work of the others.
constexpr Button hiddenButtons[] = {
    {u"DeleteAll", u"Удалить все"},     {u"FiltersDelete", u"Удалить все фильтры"},
    {u"MoveFirst", u"Первая запись"},   {u"MovePrevious", u"Предыдущая запись"},
    {u"MoveNext", u"Следующая запись"}, {u"MoveLast", u"Последняя запись"},
};

QString RecordOf(const Button& button, bool visible) {
    const QString tip = button.hotKey.isEmpty() ? button.tip.toString()
                                                : u"%1 (%2)"_s.arg(button.tip, button.hotKey);
    return u"%1|%2|%3||%4|1|||%5"_s.arg(button.key, button.caption, tip, visible ? u"1"_s : u"0"_s,
                                        button.hotKey);
}

}  // namespace

QString Demo::ToolbarText(const TablePlan& plan) {
    QStringList records;
    for (const Button& button : everydayButtons)
        records += RecordOf(button, true);
    const bool hasFiltersOff = !std::ranges::all_of(plan.filters, &FilterPlan::turnOn);
    for (Button button : switchButtons) {
        if (!hasFiltersOff)
            button.caption = {};
        records += RecordOf(button, true);
    }
    for (const Button& button : hiddenButtons)
        records += RecordOf(button, false);
    int number = 0;
    for (const DocumentPlan& document : DocumentsOf(plan))
        records += u"UDB%1|%2|%2 для текущей записи в %3|%4|1|1|DocumentByTemplate|%5|"_s.arg(
            QString::number(++number), document.caption, document.IsWord() ? u"Word"_s : u"Excel"_s,
            document.image, document.file);
    // Beside the captions of the filter switches a laptop has no room for another one.
    if (!PacketText(plan).isEmpty())
        records += RecordOf(
            {u"DocumentsPacket", u"Создание пакета документов", {}, hasFiltersOff ? u"" : u"Пакет"},
            true);
    return records.join(u'~');
}
