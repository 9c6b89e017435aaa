#include "record/find/frmfind.h"

#include "db/cdb.h"
#include "db/formulas/filters.h"
#include "db/settings/tablesettings.h"
#include "db/tables/fields.h"
#include "grid/cells/celltips.h"
#include "grid/columns/columnlookup.h"
#include "grid/columns/columnstate.h"
#include "grid/columns/fieldcolumns.h"
#include "grid/table/mygrid.h"
#include "ui/boxes/frmtip.h"
#include "ui/controls/combobox.h"
#include "ui/controls/find.h"
#include "ui/controls/lists.h"
#include "ui/controls/value.h"
#include "ui/windows/formposition.h"
#include "ui/windows/loadedwindows.h"
#include "util/messages.h"
#include "util/values/value.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QToolButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

/// Nobody reads a longer list, and filling it would keep the user waiting.
constexpr qsizetype longestList = 10'000;

struct LastSearch {
    QString database;
    int userId = 0;
    TextSearch search = {};
    bool inList = false;
    /// The newest first.
    QStringList texts = {};
};

/// The texts are names of patients, so the next user starts without them.
LastSearch& Remembered() {
    static LastSearch last;
    const CDb& db = CDb::Instance();
    if (last.database != db.DbName() || last.userId != db.UserID())
        last = {.database = db.DbName(), .userId = db.UserID()};
    return last;
}

/// Columns that the user may not see are never visible.
QList<GridColumn*> SearchableColumns(const GridControl& grid) {
    Recordset& rows = *grid.DataSource();
    QList<GridColumn*> columns = grid.ColumnsInOrder();
    columns.removeIf([&](const GridColumn* column) {
        const int field = rows.FieldIndex(column->DataField());
        return !column->Visible() || field < 0 || IsPasswordField(rows.Fields(field));
    });
    return columns;
}

/// Returns these rows as a list in memory, without what the grid hides or masks.
std::shared_ptr<Recordset> CopyOfRows(const GridControl& grid, const QVariantList& bookmarks) {
    const std::unique_ptr<Recordset> source = grid.DataSource()->Clone();
    auto list = std::make_shared<Recordset>();
    QList<int> fields;
    for (const GridColumn* column : SearchableColumns(grid)) {
        if (column->Confidential())
            continue;
        fields += source->FieldIndex(column->DataField());
        const Field& field = source->Fields(fields.last());
        list->AppendField(column->DataField(), field.Type(), field.DefinedSize());
    }
    list->Open();
    for (const QVariant& bookmark : bookmarks) {
        source->SetBookmark(bookmark);
        list->AddNew();
        for (int i = 0; i < fields.size(); ++i)
            list->Fields(i).SetValue(source->Fields(fields[i]).Value());
        list->Update();
    }
    list->MoveFirst();
    return list;
}

Tip MaskExamples(QPoint place) {
    return {.place = place,
            .text =
                u"*\tлюбые символы: Ив*ова\n"
                "?\tодин символ: Пе?ров\n"
                "#\tодна цифра: 8-9##\n"
                "[аои]\tодин из этих символов\n"
                "[!аои]\tлюбой символ, кроме этих"_s,
            .header = u"Знаки маски-шаблона"_s};
}

}  // namespace

void frmFind::FormOpen(const GridWindowCall& call) {
    if (!call.grid.DataSource())
        return;
    auto* window = qobject_cast<frmFind*>(FindWindow(u"frmFind"_s));
    if (window && (window->m_grid != &call.grid || !window->HasRows()))
        std::exchange(window, nullptr)->Unload();
    if (!window)
        window = new frmFind(call.owner, call.grid);
    window->OfferFields();
    window->Open();
    SetFocusSafe(window->cboFindWhat, {.selectAll = true});
}

frmFind::frmFind(MyGrid& owner, GridControl& grid)
    : AppWindow(owner.window()),
      m_owner(&owner),
      m_grid(&grid),
      m_table(grid.Table().name),
      cboFindWhat(Named<ComboBox>("cboFindWhat", ComboBox::Editable)),
      cboField(Named<ComboBox>("cboField")),
      chkWholeWord(Named<QCheckBox>("chkWholeWord", u"Совпадение поля &целиком"_s)),
      chkMatchCase(Named<QCheckBox>("chkMatchCase", u"С учетом &регистра"_s)),
      chkUseMask(Named<QCheckBox>("chkUseMask", u"Поиск по &маске-шаблону"_s)),
      chkResultsInList(Named<QCheckBox>("chkResultsInList", u"Вывод результатов в список"_s)),
      m_direction(new QButtonGroup(this)),
      cmdFindNext(Named<QPushButton>("cmdFindNext", u"&Найти далее"_s)),
      cmdGoTo(Named<QPushButton>("cmdGoTo", u"Перейти"_s)),
      lblFound(Named<QLabel>("lblFound")),
      grdResults(Named<GridControl>("grdResults")) {
    setWindowTitle(&grid == &owner.MainGrid()
                       ? u"Найти"_s
                       : u"Найти в подчиненной таблице \"%1\""_s.arg(owner.GetGridCaption(grid)));
    auto* all = new QVBoxLayout(this);
    auto* top = new QHBoxLayout;
    auto* left = new QVBoxLayout;
    all->addLayout(top);
    top->addLayout(left, 1);
    left->addLayout(MakeTexts());
    left->addLayout(MakeOptions());
    top->addLayout(MakeButtons());
    all->addWidget(grdResults, 1);

    grdResults->SetEvents(this);
    grdResults->SetTable(grid.Table());
    grdResults->SetAllowAddNew(false);
    grdResults->SetAllowUpdate(false);
    grdResults->SetAllowDelete(false);
    grdResults->SetMarqueeStyle(GridControl::RowMarquee);
    grdResults->SetCellTips(grid.GetCellTips());
    LoadGridFont(*grdResults, TableSettings(m_table));

    Restore();
    LoadFormPosition(*this, {.key = u"frmFind."_s + m_table});
    ShowList(false);
}

frmFind::~frmFind() {
    grdResults->SetEvents(nullptr);
}

QLayout* frmFind::MakeTexts() {
    // A completion would turn "Иванов" into an earlier "Иванова".
    cboFindWhat->setCompleter(nullptr);
    for (ComboBox* box : {cboFindWhat, cboField})
        box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    const auto enable = [this] { cmdFindNext->setEnabled(!cboFindWhat->Text().isEmpty()); };
    connect(cboFindWhat, &ComboBox::Changed, this, enable);
    connect(cboFindWhat, &ComboBox::Clicked, this, enable);
    auto* texts = new QFormLayout;
    texts->addRow(u"Чт&о:"_s, cboFindWhat);
    texts->addRow(u"в поле:"_s, cboField);
    return texts;
}

QLayout* frmFind::MakeOptions() {
    auto* tip = Named<QToolButton>("cmdTip");
    tip->setText(u"?"_s);
    tip->setToolTip(u"Знаки маски-шаблона"_s);
    tip->setAccessibleName(tip->toolTip());
    tip->setFocusPolicy(Qt::NoFocus);
    connect(tip, &QToolButton::clicked, this, [this, tip] {
        frmTip::Show(*this, MaskExamples(tip->mapToGlobal(tip->rect().topRight())));
    });
    auto* mask = new QHBoxLayout;
    mask->addWidget(chkUseMask);
    mask->addWidget(tip);
    mask->addStretch();
    auto* ticks = new QVBoxLayout;
    ticks->addWidget(chkWholeWord);
    ticks->addWidget(chkMatchCase);
    ticks->addLayout(mask);
    ticks->addWidget(chkResultsInList);

    auto* frame = Named<QGroupBox>("fraDirection", u"Направление"_s);
    auto* directions = new QVBoxLayout(frame);
    const auto add = [&](const char* name, const QString& text, TextSearch::Direction direction) {
        auto* option = Named<QRadioButton>(name, text);
        directions->addWidget(option);
        m_direction->addButton(option, int(direction));
    };
    add("optDirUp", u"В&верх"_s, TextSearch::Direction::Up);
    add("optDirDown", u"Вн&из"_s, TextSearch::Direction::Down);
    add("optAll", u"Все"_s, TextSearch::Direction::All);

    auto* options = new QHBoxLayout;
    options->addLayout(ticks, 1);
    options->addWidget(frame);
    return options;
}

QLayout* frmFind::MakeButtons() {
    auto* cancel = Named<QPushButton>("cmdCancel", u"Отмена"_s);
    SetDefaultButton(cmdFindNext);
    SetCancelButton(cancel);
    connect(cmdFindNext, &QPushButton::clicked, this, &frmFind::FindNext);
    connect(cancel, &QPushButton::clicked, this, &frmFind::Unload);
    connect(cmdGoTo, &QPushButton::clicked, this, &frmFind::GoToResult);
    auto* buttons = new QVBoxLayout;
    buttons->addWidget(cmdFindNext);
    buttons->addWidget(cancel);
    buttons->addWidget(cmdGoTo);
    buttons->addStretch();
    buttons->addWidget(lblFound);
    return buttons;
}

void frmFind::Restore() {
    const LastSearch& last = Remembered();
    FillListFromArray(*cboFindWhat, last.texts);
    cboFindWhat->SetText(last.search.text);
    cmdFindNext->setEnabled(!last.search.text.isEmpty());
    chkWholeWord->setChecked(last.search.wholeField);
    chkMatchCase->setChecked(last.search.matchCase);
    chkUseMask->setChecked(last.search.useMask);
    chkResultsInList->setChecked(last.inList);
    m_direction->button(int(last.search.direction))->setChecked(true);
}

void frmFind::Unloading() {
    Remembered().search = Search();
    Remembered().inList = chkResultsInList->isChecked();
    SaveFormPosition(*this, {.key = u"frmFind."_s + m_table});
}

void frmFind::Activate() {
    OfferFields();
}

bool frmFind::HasRows() const {
    return m_grid && m_grid->DataSource() && m_grid->Table().name == m_table;
}

void frmFind::OfferFields() {
    if (!HasRows())
        return;
    const QString before = m_fields.value(cboField->ListIndex(), Remembered().search.field);
    QStringList captions;
    m_fields.clear();
    for (const GridColumn* column : SearchableColumns(*m_grid)) {
        m_fields += column->DataField();
        captions += column->Caption();
    }
    FillListFromArray(*cboField, captions);

    const QString current = GridWindowCall::AtCurrentColumn(*m_owner, *m_grid).field;
    const bool hasMoved = std::exchange(m_currentField, current) != current;
    const QString field = hasMoved && m_fields.contains(current) ? current : before;
    cboField->SetListIndex(std::max(0, int(m_fields.indexOf(field))));
    if (field != before)
        cboFindWhat->SetText({});
}

TextSearch frmFind::Search() const {
    const QString field = m_fields.value(cboField->ListIndex());
    return {.field = field,
            .text = cboFindWhat->Text(),
            .wholeField = chkWholeWord->isChecked(),
            .matchCase = chkMatchCase->isChecked(),
            .useMask = chkUseMask->isChecked(),
            .direction = TextSearch::Direction(m_direction->checkedId()),
            .editMask = GetFilterField(m_table, field).mask};
}

void frmFind::FindNext() {
    Messages& messages = Messages::Installed();
    if (!HasRows()) {
        messages.ShowMessage(u"Таблица, в которой шёл поиск, закрыта."_s,
                             Messages::Icon::Information);
        Unload();
        return;
    }
    const TextSearch search = Search();
    if (search.field.isEmpty() || !m_owner->CommitPending())
        return;
    if (QStringList& texts = Remembered().texts; texts.value(0) != search.text) {
        texts.prepend(search.text);
        FillListFromArray(*cboFindWhat, texts);
        cboFindWhat->SetText(search.text);
    }
    messages.ShowStatus(u"Идет поиск..."_s);
    try {
        const bool found =
            chkResultsInList->isChecked() ? ListMatches(search) : GoToNextMatch(search);
        messages.ShowStatus(u"Готово"_s);
        if (!found)
            messages.ShowMessage(u"Поиск завершен. Совпадения не найдено."_s,
                                 Messages::Icon::Information);
        // The next text replaces this one. A message takes the selection away with the focus.
        cboFindWhat->lineEdit()->selectAll();
    } catch (const DbError& error) {
        messages.ShowStatus(u"Готово"_s);
        messages.ShowErrorMessage({}, error);
    }
}

bool frmFind::GoToNextMatch(const TextSearch& search) {
    ShowList(false);
    const QVariant match = search.FindNext(*m_grid->DataSource());
    return Values::HasValue(match) && m_grid->SetBookmark(match);
}

bool frmFind::ListMatches(const TextSearch& search) {
    grdResults->SetDataSource(nullptr);
    grdResults->ClearFields();
    m_found = search.FindAll(*m_grid->DataSource(), longestList + 1);
    lblFound->setText(m_found.size() > longestList ? u"найдено: более %1"_s.arg(longestList)
                                                   : u"найдено: %1"_s.arg(m_found.size()));
    m_found = m_found.mid(0, longestList);
    cmdGoTo->setEnabled(!m_found.isEmpty());
    ShowList(true);
    if (m_found.isEmpty()) {
        PrepareUnboundGrid(*grdResults);
        return false;
    }
    grdResults->SetDataSource(CopyOfRows(*m_grid, m_found));
    LoadGridSettings(*grdResults, TableSettings(m_table));
    // The searched grid may be a sub-table, which has a layout of its own.
    for (int i = 0; i < grdResults->ColumnCount(); ++i) {
        GridColumn& column = grdResults->Columns(i);
        const GridColumn& shown = *FindFieldColumn(*m_grid, column.DataField());
        column.SetCaption(shown.Caption());
        column.SetWidth(shown.Width());
        column.SetVisible(true);
        GridStyle style = column.Style();
        style.bold = column.DataField() == search.field;
        column.SetStyle(style);
    }
    return true;
}

void frmFind::ShowList(bool shown) {
    const bool wasShown = grdResults->isVisible();
    for (QWidget* part : std::initializer_list<QWidget*>{grdResults, cmdGoTo, lblFound})
        part->setVisible(shown);
    layout()->activate();
    SetFormMinSize(5670, shown ? 3800 : 2480);
    const QSize least = MinimumFor(width());
    setMaximumHeight(shown ? QWIDGETSIZE_MAX : least.height());
    if (shown && !wasShown)
        resize(std::max(width(), 640), std::max(least.height(), 420));
}

void frmFind::GoToResult() {
    if (!HasRows() || !grdResults->DataSource() || !m_owner->CommitPending())
        return;
    const QVariant row = m_found.value(grdResults->DataSource()->AbsolutePosition() - 1);
    if (row.isValid() && !m_grid->SetBookmark(row))
        Messages::Installed().ShowMessage(u"Этой записи больше нет среди показанных."_s,
                                          Messages::Icon::Information);
}

void frmFind::FetchCellTips(GridColumn& column, int screenRow, QString& text, bool) {
    if (screenRow < 0)
        SetGridCellTip(column, GridControl::Place::Header, text);
}
