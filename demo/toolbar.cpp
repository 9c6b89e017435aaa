/*
 * Builds the toolbar of a table as text: records joined by "~", with fields parted by "|". The
 * fixed buttons come first, shown and then hidden, followed by one button for each document of the
 * table and, where there are several, one for the packet. Nothing is escaped, so captions, tips
 * and file names must not contain either separator.
 */
#include "demo/toolbar.h"

#include "demo/templates.h"

#include <QStringList>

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
    {u"Edit", u"Изменить", {}, u"Изменить"},
    {u"Duplicate", u"Дублировать", u"Ctrl+D"},
    {u"FilterAdd", u"Добавить фильтр", u"F7"},
    {u"FilterDelete", u"Удалить фильтр", u"Shift+F7"},
    {u"FiltersCheck", u"Включить все фильтры", u"F8"},
    {u"FiltersUncheck", u"Выключить все фильтры", u"Shift+F8"},
    {u"ShowFilters", u"Показывать фильтры", u"F6"},
    {u"Find", u"Найти (Ctrl+F)", {}, u"Найти"},
    {u"Print", u"Печать", u"Ctrl+P", u"Печать"},
    {u"Preview", u"Предварительный просмотр", u"Ctrl+Shift+P"},
};

/// One click on the first two would delete all records, or the filters that stand ready. What
/// designs fields and tables is in the menu of a heading too. The scroll bar and the arrow keys do
/// the work of the others.
constexpr Button hiddenButtons[] = {
    {u"DeleteAll", u"Удалить все"},
    {u"FiltersDelete", u"Удалить все фильтры"},
    {u"FieldAdd", u"Добавить поле в таблицу"},
    {u"FieldProp", u"Свойства поля"},
    {u"TableProp", u"Свойства таблицы"},
    {u"SetFields", u"Настройка полей"},
    {u"MoveFirst", u"Первая запись"},
    {u"MovePrevious", u"Предыдущая запись"},
    {u"MoveNext", u"Следующая запись"},
    {u"MoveLast", u"Последняя запись"},
};

QString RecordOf(const Button& button, bool visible) {
    // The hot key goes both into the tip and into the last field. "Add" becomes
    // "Add|Добавить|Добавить новую запись (Ctrl+N)||1|1|||Ctrl+N".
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
    // Leaving these out would not hide them, since a button that the text doesn't name stays as
    // designed.
    for (const Button& button : hiddenButtons)
        records += RecordOf(button, false);
    // Numbers start anew for each table. The second document of qdfExams becomes "UDB2|Счёт|Счёт
    // для текущей записи в Excel|BILL|1|1|DocumentByTemplate|Счёт за осмотр.xlsx|".
    int number = 0;
    for (const DocumentPlan& document : DocumentsOf(plan))
        records += u"UDB%1|%2|%2 для текущей записи в %3|%4|1|1|DocumentByTemplate|%5|"_s.arg(
            QString::number(++number), document.caption, document.IsWord() ? u"Word"_s : u"Excel"_s,
            document.image, document.file);
    // The packet text is empty for fewer than two documents, which keeps this button away from
    // such tables.
    if (!PacketText(plan).isEmpty())
        records +=
            RecordOf({u"DocumentsPacket", u"Создание пакета документов", {}, u"Пакет"}, true);
    return records.join(u'~');
}
