/*
 * Shows tblMain in an editable grid, with switches for its settings and a running log of its
 * events beside it. GridPage opens the recordset, gives it to the grid, sets up the columns and
 * only then attaches GridHost as the receiver of events. GridHost writes events to the log and
 * also takes part: it refuses a row without a name, colours rows and sorts on a heading click. The
 * switches and number boxes call the grid's setters directly and do not pass through the host.
 */
#include "data/connection.h"
#include "gallery.h"
#include "ui/controls/combobox.h"
#include "ui/controls/find.h"
#include "ui/grid/griddropdown.h"
#include "ui/grid/print/gridprint.h"
#include "util/values/date.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QListWidget>
#include <QPushButton>
#include <QSpinBox>

#include <functional>

using namespace Qt::StringLiterals;

namespace {

/// Colours the rows as an administrator's rules would, sorts by a click on a heading, and writes
/// down what the grid tells.
class GridHost : public GridEvents {
public:
    // Keeps references only, so the grid and the log must outlive the host.
    GridHost(GridControl& grid, QListWidget& log) : m_grid(grid), m_log(log) {}

    // The flag stays as the grid passed it, here and in BeforeColUpdate. Of the handlers in this
    // class, BeforeUpdate is the one that refuses something.
    void BeforeColEdit(GridColumn& column, QChar, bool&) override {
        Tell(u"BeforeColEdit"_s, column);
    }
    void ColEdit(GridColumn& column) override { Tell(u"ColEdit"_s, column); }
    void NewRow(GridControl&) override { Tell(u"NewRow"_s); }
    void ComboSelect(GridColumn& column) override { Tell(u"ComboSelect"_s, column); }
    void BeforeColUpdate(GridColumn& column, const QVariant&, bool&) override {
        Tell(u"BeforeColUpdate"_s, column);
    }
    void AfterColUpdate(GridColumn& column) override { Tell(u"AfterColUpdate"_s, column); }
    void AfterColEdit(GridColumn& column) override { Tell(u"AfterColEdit"_s, column); }
    void BeforeUpdate(GridControl&, bool& cancel) override {
        Tell(u"BeforeUpdate"_s);
        GridColumn& name = *m_grid.FindColumn(u"FIO"_s);
        // Assigned in both cases, so whatever value came in is overwritten. A name made of spaces
        // is not empty and passes. On refusal the cursor goes to the column that has to be filled.
        cancel = name.Text().isEmpty();
        if (cancel)
            m_grid.SetCol(name.ColIndex());
    }
    void AfterUpdate(GridControl&) override { Tell(u"AfterUpdate"_s); }
    void RowColChange(GridControl&, const QVariant&, int) override { Tell(u"RowColChange"_s); }
    void ButtonClick(GridColumn& column) override { Tell(u"ButtonClick"_s, column); }
    void HeadClick(GridColumn& column) override;
    void GroupColMove(GridControl&) override { Tell(u"GroupColMove"_s); }

    void FetchRowStyle(GridControl&, const QVariant& bookmark, GridStyle& style) override {
        const std::shared_ptr<Recordset> rows = m_grid.DataSource();
        // The grid asks for styles row by row, so the clone is kept between calls and made anew
        // only when the grid has got another recordset.
        if (!m_clone || m_cloned != rows) {
            m_cloned = rows;
            m_clone = rows->Clone();
        }
        // Moving the clone leaves the current row of the grid's own recordset where it is.
        m_clone->SetBookmark(bookmark);
        if (!m_clone->Fields(u"Active"_s).Value().toBool())
            style.foreColor = QColor(128, 128, 128);
        // Exactly 30000 is not marked yet. The two conditions are independent, so a row that is
        // not active and owes 30001 gets both treatments.
        if (m_clone->Fields(u"Debt"_s).Value().toDouble() > 30000)
            style.Add({.backColor = QColor(255, 224, 224), .bold = true});
    }

private:
    void Tell(const QString& event) {
        m_log.addItem(event);
        // Keeps the newest event in view.
        m_log.scrollToBottom();
    }
    void Tell(const QString& event, const GridColumn& column) {
        Tell(event + u' ' + column.DataField());
    }

    GridControl& m_grid;
    QListWidget& m_log;
    // The source m_clone was made from. Holding it shared keeps it alive, so a new recordset
    // cannot turn up at the same address and pass for the old one in FetchRowStyle.
    std::shared_ptr<Recordset> m_cloned;
    std::unique_ptr<Recordset> m_clone;
};

// The heading's picture is the memory of the sort order. The first click on FIO finds no imgSign
// and sorts "FIO ASC", the second finds it and sorts "FIO DESC", the third is ascending again.
// Another column starts with ascending, since its picture was cleared.
void GridHost::HeadClick(GridColumn& column) {
    Tell(u"HeadClick"_s, column);
    // Read before the loop below wipes the pictures, this column's included.
    const bool down = column.SortImageName() == u"imgSign";
    // The edited row has to be stored before the order changes. If that fails, for example because
    // BeforeUpdate refused it, the pictures and the order stay as they were.
    if (!m_grid.Update())
        return;
    for (GridColumn* other : m_grid.ColumnsInOrder())
        other->SetSortImageName({});
    column.SetSortImageName(down ? u"imgSignDESC"_s : u"imgSign"_s);
    m_grid.DataSource()->SetSort(column.DataField() + (down ? u" DESC"_s : u" ASC"_s));
}

// Adds no columns itself and uses what FindColumn returns without a test, so the data source must
// be set first and must supply all six fields.
void SetUpColumns(GridControl& grid) {
    const std::pair<QString, QString> captions[] = {
        {u"ID"_s, u"ID"_s},
        {u"FIO"_s, u"Фамилия, имя и отчество пациентки"_s},
        {u"City"_s, u"Город"_s},
        {u"Born"_s, u"Дата рождения"_s},
        {u"Debt"_s, u"Задолженность"_s},
        {u"Active"_s, u"Наблюдается"_s}};
    for (const auto& [field, caption] : captions)
        grid.FindColumn(field)->SetCaption(caption);
    GridColumn& id = *grid.FindColumn(u"ID"_s);
    id.SetWidth(600);
    id.SetLocked(true);
    id.SetNotByHand(true);
    GridColumn& name = *grid.FindColumn(u"FIO"_s);
    name.SetWidth(3000);
    name.SetRequired(true);
    name.SetUnique(true);
    grid.FindColumn(u"Born"_s)->SetNumberFormat(u"dd.MM.yyyy"_s);
    GridColumn& debt = *grid.FindColumn(u"Debt"_s);
    debt.SetWidth(1900);
    debt.SetNumberFormat(u"Standard"_s);
    // Fixed text that does not follow edits. The figures agree with the 200 named in the print
    // header: 1 234 500 / 200 = 6 172,50. The \r separates the two lines.
    debt.SetFooterText(u"1 234 500,00\rв среднем 6 172,50"_s);
    debt.SetFooterColor(QColor(128, 0, 0));
    grid.FindColumn(u"Active"_s)->Items().SetPresentation(ValueItems::CheckBox);
    GridColumn& city = *grid.FindColumn(u"City"_s);
    city.Items().SetPresentation(ValueItems::Combo);
    city.SetCompleteWhileTyping(true);
    city.SetMerge(true);
    // The towns are listed here by hand, so a town that exists only in the table is not offered.
    for (const QString& town :
         {u"Бежецк"_s, u"Вышний Волочёк"_s, u"Ржев"_s, u"Тверь"_s, u"Торжок"_s})
        city.Items().Add(town);
}

class GridPage : public QWidget {
public:
    explicit GridPage(Connection& database);

private:
    void AddSwitch(const QString& caption, bool on, const std::function<void(bool)>& set);
    void AddNumbers();
    void AddButtons();

    // Must stay above m_host together with m_log: members are initialised in the order of
    // declaration, and m_host dereferences both pointers.
    GridControl* const m_grid = Named<GridControl>("grdMain");
    QListWidget* const m_log = new QListWidget;
    QFormLayout* const m_switches = new QFormLayout;
    GridHost m_host{*m_grid, *m_log};
    // A member because the FIO column is given its address, which has to stay valid after the
    // constructor ends.
    GridDropDown m_names;
};

GridPage::GridPage(Connection& database) {
    auto* layout = new QHBoxLayout(this);
    layout->addWidget(m_grid, 1);
    auto* side = new QVBoxLayout;
    side->addLayout(m_switches);
    side->addWidget(m_log, 1);
    layout->addLayout(side);

    auto rows = std::make_shared<Recordset>();
    rows->Open(u"SELECT * FROM tblMain"_s, database, Recordset::Keyset, Recordset::Optimistic);
    m_grid->SetDataSource(rows);
    SetUpColumns(*m_grid);
    m_grid->SetFooterBackColor(QColor(255, 255, 202));
    // Comes after the data and the columns, so events raised while those are set up do not reach
    // the log.
    m_grid->SetEvents(&m_host);
    auto names = std::make_shared<Recordset>();
    names->Open(u"SELECT DISTINCT FIO, City FROM tblMain ORDER BY FIO"_s, database,
                Recordset::Static);
    m_names.SetDataSource(names);
    m_names.List().Columns(0).SetWidth(3000);

    // The handlers below capture this reference, which means they refer to the grid itself and not
    // to a local variable, and so they still work after the constructor has returned.
    GridControl& grid = *m_grid;
    AddSwitch(u"Добавлять строки"_s, true, [&](bool on) { grid.SetAllowAddNew(on); });
    AddSwitch(u"Изменять"_s, true, [&](bool on) { grid.SetAllowUpdate(on); });
    AddSwitch(u"Удалять"_s, false, [&](bool on) { grid.SetAllowDelete(on); });
    AddSwitch(u"Заголовки"_s, true, [&](bool on) { grid.SetColumnHeaders(on); });
    AddSwitch(u"Выделение строк"_s, true, [&](bool on) { grid.SetRecordSelectors(on); });
    AddSwitch(u"Итоги"_s, true, [&](bool on) { grid.SetColumnFooters(on); });
    AddSwitch(u"Группировка"_s, false, [&](bool on) { grid.SetGrouping(on); });
    AddSwitch(u"До правого края"_s, true, [&](bool on) { grid.SetExtendRightColumn(on); });
    AddSwitch(u"Кнопка в дате"_s, false, [&](bool on) {
        // An optional with an empty icon in it still asks for a button; only nullopt takes the
        // button away.
        grid.FindColumn(u"Born"_s)->SetCellButton(on ? std::optional(QIcon()) : std::nullopt);
    });
    AddSwitch(u"Список к фамилии"_s, false,
              [&](bool on) { grid.FindColumn(u"FIO"_s)->SetDropDown(on ? &m_names : nullptr); });
    AddSwitch(u"Доступна"_s, true, [&](bool on) { grid.setEnabled(on); });
    AddNumbers();
    AddButtons();
}

// Applies the starting state by calling set directly. The toggled signal would not do: a new box
// is already unchecked, so setChecked(false) emits nothing and the grid would keep its own
// default.
void GridPage::AddSwitch(const QString& caption, bool on, const std::function<void(bool)>& set) {
    auto* box = new QCheckBox(caption);
    box->setChecked(on);
    set(on);
    connect(box, &QCheckBox::toggled, this, set);
    m_switches->addRow(box);
}

void GridPage::AddNumbers() {
    auto* marquee = new ComboBox;
    marquee->SetEntries({{u"Ячейка"_s, GridControl::CellMarquee},
                         {u"Строка"_s, GridControl::RowMarquee},
                         {u"Строка и ячейка"_s, GridControl::RaisedCellMarquee},
                         {u"Поле ввода"_s, GridControl::FloatingEditor}});
    // Chosen before the signal is connected, so SetMarqueeStyle is not called here. The entry has
    // to agree with the style the grid starts with.
    marquee->SetListIndex(2);
    connect(marquee, &ComboBox::Clicked, this, [this, marquee] {
        m_grid->SetMarqueeStyle(GridControl::MarqueeStyle(marquee->currentData().toInt()));
    });
    m_switches->addRow(u"Курсор:"_s, marquee);

    auto* headLines = new QSpinBox;
    headLines->setRange(1, 10);
    connect(headLines, &QSpinBox::valueChanged, m_grid, &GridControl::SetHeadLines);
    // Set after connecting, so that the 2 reaches the grid. setRange has already raised the value
    // from 0 to 1, so the change from 1 to 2 emits the signal.
    headLines->setValue(2);
    m_switches->addRow(u"Строк в заголовке:"_s, headLines);

    auto* rowHeight = new QSpinBox;
    // Raises the value to 225 before the signal is connected, so the grid keeps its own height
    // until the user changes the box. One step up from there gives 375.
    rowHeight->setRange(225, 2000);
    rowHeight->setSingleStep(150);
    connect(rowHeight, &QSpinBox::valueChanged, m_grid, &GridControl::SetRowHeight);
    m_switches->addRow(u"Высота строки:"_s, rowHeight);
}

void GridPage::AddButtons() {
    auto* preview = new QPushButton(u"Просмотр печати..."_s);
    connect(preview, &QPushButton::clicked, this, [this] {
        // The doubled backslashes leave \t, \p and \P in the text as two characters each, for the
        // preview to interpret. The 200 in the header is fixed text, not a count.
        m_grid->Preview({.orientation = QPageLayout::Landscape,
                         .header = u"Пациентки (всего 200)"_s,
                         .headerFont = QFont(u"Arial CYR"_s, 10, QFont::Bold),
                         .footer = u"\\tСтраница \\p из \\P"_s});
    });
    m_switches->addRow(preview);
}

}  // namespace

QWidget* MakeGridPage(Connection& database) {
    return new GridPage(database);
}
