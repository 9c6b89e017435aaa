/*
 * Shows the settings of a table's columns as an editable list and reads them back. Show turns each
 * setting into a row of texts, and Columns turns the rows into settings again, in the order of the
 * list. Check belongs before Columns, which takes unreadable texts without complaint. The colour
 * cells hold numbers that ChooseColour writes and StyleColourCell paints. Requests to load or save
 * are only passed on.
 */
#include "settings/columns/columnlistpanel.h"

#include "db/cdb.h"
#include "grid/dialogs/listeditor.h"
#include "ui/boxes/filedialogs.h"
#include "ui/controls/find.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/colours.h"
#include "ui/looks/icons.h"
#include "util/messages.h"

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// The cells of a row, in the order of `ListColumns`.
enum Cell { Order, Name, Caption, Width, Visible, Merge, BackColour, ForeColour };

constexpr int widest = 99999;

QList<ListColumn> ListColumns() {
    return {
        {.field = u"Order"_s,
         .caption = u"Позиция"_s,
         .width = 1050,
         .tip = u"Порядок следования поля, позиция среди других полей в таблице. Позицию также "
                u"можно менять интерактивно, посредством перетаскивания заголовков полей "
                u"таблицы"_s},
        {.field = u"Field"_s,
         .caption = u"Внутреннее имя"_s,
         .width = 2100,
         .tip = u"Внутренний идентификатор поля в таблице базы данных"_s},
        {.field = u"Caption"_s,
         .caption = u"Наименование"_s,
         .width = 2850,
         .tip = u"Удобочитаемое и содержательное наименование поля"_s},
        {.field = u"Width"_s,
         .caption = u"Ширина"_s,
         .width = 1050,
         .tip = u"Ширину поля также можно менять интерактивно прямо в таблице - при наведении "
                u"указателя мыши на границы заголовков полей. При двойном клике - наилучшая "
                u"ширина."_s},
        {.field = u"Visible"_s,
         .caption = u"Показывать"_s,
         .width = 1350,
         .kind = ListColumn::Check,
         .tip = u"Видимость/невидимость поля в таблице также можно менять интерактивно - из меню "
                u"по правому клику на заголовках полей"_s},
        {.field = u"Merge"_s,
         .caption = u"Объединять"_s,
         .width = 1350,
         .kind = ListColumn::Check,
         .tip = u"Объединение одинаковых значений в поле, когда таблица отсортирована по этому "
                u"полю, для наглядной группировки данных или отслеживания одинаковых значений"_s},
        {.field = u"BackColor"_s,
         .caption = u"Цвет фона"_s,
         .width = 1275,
         .tip = u"Постоянный цвет фона всего поля для наглядного выделения каких-то особо важных "
                u"полей среди других"_s},
        {.field = u"ForeColor"_s,
         .caption = u"Цвет шрифта"_s,
         .width = 1425,
         .tip = u"Постоянный цвет шрифта всего поля"_s},
    };
}

// An empty cell isn't a number and gives no value. This is how the list holds a column without a
// colour, and CellOf writes it the same way.
std::optional<qint64> NumberIn(const QString& text) {
    bool isNumber = false;
    const qint64 number = text.toLongLong(&isNumber);
    return isNumber ? std::optional(number) : std::nullopt;
}

QString CellOf(std::optional<qint64> number) {
    return number ? QString::number(*number) : QString();
}

QPushButton* MakePictureButton(const char* name, const QString& icon, const QString& tip) {
    auto* button = Named<QPushButton>(name, GetIcon(icon), QString());
    button->setToolTip(tip);
    // The button has no text, so the tip also names it for screen readers. With tab focus only, a
    // click leaves the focus where it was.
    button->setAccessibleName(tip);
    button->setFocusPolicy(Qt::TabFocus);
    return button;
}

}  // namespace

// The list is made before the layout, because MakeHead takes the move buttons from it. Adding it
// to the layout makes the panel its parent, which then deletes it.
ColumnListPanel::ColumnListPanel() : m_list(new ListEditor("grdFields", u"Поля"_s, ListColumns())) {
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->addLayout(MakeHead());
    rows->addWidget(m_list, 1);
    SetUpList();
}

QLayout* ColumnListPanel::MakeHead() {
    auto* head = new QHBoxLayout;
    head->addWidget(Named<QLabel>("lblFields", u"Список полей:"_s), 1);
    for (const auto move : {ListEditor::Button::MoveUp, ListEditor::Button::MoveDown}) {
        QPushButton* button = m_list->MakeButton(move);
        // The word goes in behind a prefix of three letters, in line with cmdFieldsLoad: a cmdUp
        // would become cmdFieldsUp.
        button->setObjectName(button->objectName().insert(3, u"Fields"_s));
        connect(button, &QPushButton::clicked, this, &ColumnListPanel::Renumber);
        head->addWidget(button);
    }
    QPushButton* load = MakePictureButton("cmdFieldsLoad", u"FiltersLoad"_s,
                                          u"Загрузить настройку полей из файла"_s);
    QPushButton* save = MakePictureButton("cmdFieldsSave", u"FiltersSave"_s,
                                          u"Сохранить настройку полей в файле"_s);
    connect(load, &QPushButton::clicked, this, &ColumnListPanel::LoadWanted);
    connect(save, &QPushButton::clicked, this, &ColumnListPanel::SaveWanted);
    head->addWidget(load);
    head->addWidget(save);
    return head;
}

void ColumnListPanel::SetUpList() {
    GridControl& grid = m_list->Grid();
    // Each row stands for one column of the table, so rows can be changed and moved but not added
    // or removed.
    grid.SetAllowAddNew(false);
    grid.SetAllowDelete(false);
    const auto lock = [&](Cell cell) {
        grid.Columns(cell).SetLocked(true);
        grid.Columns(cell).SetNotByHand(true);
    };
    lock(Order);
    lock(Name);
    // A caption is shared, while the dialog then shows what is one user's own.
    if (CDb::Instance().Multiuser())
        lock(Caption);
    for (const Cell cell : {Order, Width})
        grid.Columns(cell).SetAlignment(GridColumn::Alignment::Right);
    // A colour is picked with the button in its cell and shown by painting that cell, which the
    // two connections below take care of.
    for (const Cell cell : {BackColour, ForeColour}) {
        grid.Columns(cell).SetCellButton(QIcon());
        grid.Columns(cell).SetFetchStyle(true);
    }
    connect(m_list, &ListEditor::CellButtonClicked, this, &ColumnListPanel::ChooseColour);
    connect(m_list, &ListEditor::CellStyleWanted, this, &ColumnListPanel::StyleColourCell);
}

void ColumnListPanel::Show(const ColumnSettingList& columns) {
    TextRows rows;
    // The size is taken before the row is added, so the first row gets position 1. The flags
    // become "1" or "0", and Columns compares with "1".
    for (const ColumnSetting& column : columns)
        rows += {CellOf(rows.size() + 1),
                 column.field,
                 column.caption,
                 CellOf(column.width),
                 CellOf(column.visible),
                 CellOf(column.merge),
                 CellOf(column.backColour),
                 CellOf(column.foreColour)};
    m_list->SetRows(rows);
}

ColumnSettingList ColumnListPanel::Columns() const {
    ColumnSettingList columns;
    // The Order cell isn't read, as the place in the list counts. A width that isn't a number
    // would become 0 here, so Check has to look at the text first.
    for (const TextRow& row : m_list->Rows())
        columns.push_back({.field = row[Name],
                           .caption = row[Caption],
                           .width = row[Width].toInt(),
                           .visible = row[Visible] == u"1",
                           .merge = row[Merge] == u"1",
                           .backColour = NumberIn(row[BackColour]),
                           .foreColour = NumberIn(row[ForeColour])});
    return columns;
}

// Numbers all rows anew in the order it finds, without moving any. A call skipped because of a
// pending edit is therefore made up for by the next one.
void ColumnListPanel::Renumber() {
    if (m_list->Grid().HasPendingEdit())
        return;
    TextRows rows = m_list->Rows();
    for (int row = 0; row < rows.size(); ++row)
        rows[row][Order] = CellOf(row + 1);
    m_list->ReplaceRows(rows, m_list->CurrentRow());
}

bool ColumnListPanel::Check() {
    // Comes first, so that the cell being edited is checked too.
    if (!m_list->Commit())
        return false;
    const TextRows rows = m_list->Rows();
    for (int row = 0; row < rows.size(); ++row) {
        const TextRow& cells = rows[row];
        // A text that isn't a number counts as -1 and is refused along with the negative widths. 0
        // and 99999 pass, 100000 doesn't.
        if (const qint64 width = NumberIn(cells[Width]).value_or(-1); width < 0 || width > widest)
            return Refuse(row, Width,
                          u"Ширина поля \"%1\" должна быть целым числом от 0 до %2."_s.arg(
                              cells[Caption], CellOf(widest)));
        for (const Cell cell : {BackColour, ForeColour}) {
            // A blank cell means that the column has no colour of its own, and it passes.
            if (!cells[cell].trimmed().isEmpty() && !NumberIn(cells[cell]))
                return Refuse(row, cell,
                              u"Выберите цвет поля \"%1\" кнопкой в ячейке или очистите её."_s.arg(
                                  cells[Caption]));
        }
    }
    // Refuse returns false, so its result serves as the answer. A list without rows is refused
    // here too.
    return std::ranges::any_of(Columns(), &ColumnSetting::visible) ||
           Refuse(0, Visible, u"Нужно показывать хотя бы одно поле."_s);
}

// Puts the list on the cell in question before the message appears, so that the user can correct
// it right after. The constant result lets Check refuse and return in one statement.
bool ColumnListPanel::Refuse(int row, int cell, const QString& reason) {
    m_list->ReplaceRows(m_list->Rows(), row);
    m_list->Grid().SetCol(cell);
    m_list->setFocus();
    Messages::Installed().ShowMessage(reason, Messages::Icon::Warning);
    return false;
}

void ColumnListPanel::ChooseColour(GridColumn& column) {
    if (column.Locked())
        return;
    // Only a negative result counts as no choice, since 0 is a colour too.
    const int colour = ShowDialogColor({});
    // Only a written row is drawn with its colour.
    if (colour >= 0 && column.SetText(CellOf(colour)))
        m_list->Grid().Update();
}

void ColumnListPanel::StyleColourCell(const GridColumn& column, int row, GridStyle& style) const {
    // The row handed in is one less than the number that ValueAt takes.
    const QVariant cell = m_list->Grid().DataSource()->ValueAt(row + 1, column.ColIndex());
    // Text and background get the same colour, which hides the number and leaves a plain patch. A
    // cell without a number keeps the style it came with.
    if (const std::optional<qint64> colour = NumberIn(cell.toString()))
        style.backColor = style.foreColor = ToColor(*colour);
}
