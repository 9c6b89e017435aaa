/*
 * Edits the levels of a tree, one row for each, with a field, a sort direction and a source of
 * data. Levels enter and leave the list as text: SetLevels writes the text form into the rows,
 * Levels parses it back, and LoadFile feeds a configuration read from a file through SetLevels.
 * The list of fields is refilled whenever a cell opens, and a changed cell triggers the filling of
 * the row's remaining gaps.
 */
#include "designer/tables/treelevelspanel.h"

#include "grid/cells/valuelists.h"
#include "grid/menus/columnitems.h"
#include "grid/table/commands/treeconfig.h"
#include "ui/forms/columndefaults.h"
#include "ui/grid/gridcontrol.h"
#include "util/messages.h"
#include "util/values/adotype.h"

#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

const QString levelField = u"Field"_s;
const QString sortField = u"SortDir"_s;
const QString sourceField = u"DataFrom"_s;

QList<ListColumn> LevelColumns() {
    return {
        {.field = levelField,
         .caption = u"Поле"_s,
         .width = 2100,
         .onlyListed = true,
         .tip = u"Поля таблицы (уровни веток дерева), по уникальным значениям которых будут "
                u"строиться ветки дерева данного уровня. Уровней может быть несколько"_s},
        {.field = sortField,
         .caption = u"Сортировка веток"_s,
         .width = 1950,
         .items = {u"Ascending|По возрастанию"_s, u"Descending|По убыванию"_s},
         .onlyListed = true,
         .tip = u"Направление сортировки данных: \"По возрастанию\" (Ascending) или \"По "
                u"убыванию\" (Descending)"_s},
        {.field = sourceField,
         .caption = u"Брать данные из"_s,
         .width = 1800,
         .items = {u"FromTable|Таблицы"_s, u"FromReferenceBook|Справочника"_s},
         .onlyListed = true,
         .tip = u"Данные для заполнения дерева можно брать из самой таблицы (по умолчанию) - в "
                u"этом случае ветки строятся только по имеющимся в таблице данным; или из "
                u"справочника (если для поля определен справочник или явные значения в свойствах "
                u"поля)"_s},
    };
}

}  // namespace

TreeLevelsPanel::TreeLevelsPanel(const EditedTable& table)
    : ListPanel(u"Tree"_s,
                {u"Дерево"_s, u"Поля, по которым строить дерево:"_s,
                 u"Иерархическое представление данных таблицы в виде дерева по заданным полям. "
                 u"Каждый уровень веток дерева привязан к какому-либо полю таблицы (хранимому или "
                 u"вычисляемому). Ветки заполняются уникальными значениями"_s},
                LevelColumns()),
      m_table(table) {
    AddButton(ListEditor::Button::Add);
    AddButton(ListEditor::Button::Delete);
    connect(AddButton(u"Load"_s, u"FiltersLoad"_s, u"Загрузить настройку дерева из файла"_s),
            &QPushButton::clicked, this, &TreeLevelsPanel::LoadFile);
    connect(AddButton(u"Save"_s, u"FiltersSave"_s, u"Сохранить настройку дерева в файле"_s),
            &QPushButton::clicked, this, [this] {
                // The notice depends on the result, so nothing is announced when no file was
                // written.
                if (List().SaveGridToFile(u"Tree.ini"_s))
                    Messages::Installed().ShowNotice(u"Сохранено"_s, 2);
            });
    OfferColumnMenu(List().Grid(), {.enabled = false});
    connect(&List(), &ListEditor::CellOpening, this, &TreeLevelsPanel::FillFields);
    connect(&List(), &ListEditor::CellChanged, this, &TreeLevelsPanel::FillEmptyCells);
}

// The list of fields is filled first, because the rows bring field names and the column needs its
// items to show captions for them.
void TreeLevelsPanel::SetLevels(const TreeLevels& levels) {
    FillFields();
    List().SetText(TreeLevelsToText(levels));
}

TreeLevels TreeLevelsPanel::Levels() const {
    // The rows are joined with a carriage return into one text, so the parser that reads stored
    // levels serves here too.
    return TreeLevelsFromText(TextRowsToText(List().Rows(), u"\r"_s));
}

void TreeLevelsPanel::FillFields() {
    QStringList items;
    // The columns are asked for anew on each call, and the constructor ties this method to
    // CellOpening, so the choice follows what EditedTable reports at that moment.
    for (const EditedTable::Column& column : m_table.Columns()) {
        // Binary columns are left out, as their contents can't serve as the captions of branches.
        // An item is the field and its caption around a bar: field "City" with caption "Town"
        // gives "City|Town", of which the cell keeps "City".
        if (column.type != Ado::LongVarBinary)
            items += column.field + u'|' + column.caption;
    }
    FillColumnValueItemsWithDisplay(Column(levelField), items);
}

void TreeLevelsPanel::FillEmptyCells() {
    // The defaults have to come before the test below, which takes a filled sort direction as the
    // sign that the row is in use.
    FillEmptyColumnDefaults(List().Grid(), {&Column(sortField), &Column(sourceField)});
    if (Cell(levelField).isEmpty() && !Cell(sortField).isEmpty()) {
        // A negative current row stands for a row that isn't among the stored ones yet, so it is
        // numbered after them. With three rows, -1 becomes 3 and gives "Уровень 4", while current
        // row 1 gives "Уровень 2".
        const int row = List().CurrentRow() < 0 ? int(List().Rows().size()) : List().CurrentRow();
        Column(levelField).SetValue(u"Уровень %1"_s.arg(row + 1));
    }
}

void TreeLevelsPanel::LoadFile() {
    // Without a configuration the rows, the list of recent files and the status all stay as they
    // are.
    if (const std::optional<TreeConfig> config = ReadTreeConfig(m_table.Name())) {
        SetLevels(TreeLevelsFromText(config->levels));
        AddRecentTreeConfig(m_table.Name(), config->file);
        Messages::Installed().ShowNotice(u"Загружено"_s, 2);
    }
}
