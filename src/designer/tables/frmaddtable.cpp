/*
 * Collects the design of a new table or view and creates it. The constructor builds a panel for
 * the fields and one for the SQL, and ChangeKind swaps them when the view button is toggled. Load
 * fills both with a proposal, and Inputs gathers everything into one TableDesign. Save takes that
 * design through the checks of rights, the review and the creation; when one of them stops it,
 * GoTo puts the cursor on the input concerned and the window stays open. The new table is opened
 * only after the window has unloaded.
 */
#include "designer/tables/frmaddtable.h"

#include "db/choices.h"
#include "db/host.h"
#include "db/schema/design/fielddesign.h"
#include "db/schema/design/structurechange.h"
#include "db/tables/tables.h"
#include "designer/fields/fieldtypeoffer.h"
#include "grid/dialogs/listeditor.h"
#include "grid/table/frmtable.h"
#include "ui/controls/find.h"
#include "ui/controls/memobox.h"
#include "ui/controls/value.h"
#include "ui/forms/dialogparts.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/fonts.h"
#include "ui/looks/icons.h"
#include "ui/windows/formposition.h"
#include "ui/windows/loadedwindows.h"
#include "util/text/listedtexts.h"
#include "util/text/trim.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;
using Input = DesignFinding::Input;

namespace {

// Limits both the internal name and the caption of the table, while field captions have the
// shorter limit below.
constexpr int longestName = 63;
constexpr int longestFieldCaption = 20;

// The order of these columns is relied on by RowsOf, by Inputs, which reads cells 0 to 2, and by
// GoTo, which sets the grid column by number.
QList<ListColumn> FieldColumns() {
    return {
        {.field = u"Field"_s,
         .caption = u"Внутреннее имя"_s,
         .width = 2500,
         .tip =
             u"Внутренний идентификатор поля в таблице базы данных на английском языке без пробелов и спецсимволов"_s},
        {.field = u"Caption"_s,
         .caption = u"Наименование"_s,
         .width = 2700,
         .tip = u"Удобочитаемое наименование поля на русском языке"_s},
        {.field = u"MyFieldType"_s,
         .caption = u"Тип данных"_s,
         .width = 2200,
         .items = UserFieldTypes(),
         .onlyListed = true,
         .defaultValue = FieldDesign::textType.toString(),
         .tip =
             u"Тип данных, которые будут храниться в поле. Важно правильно задать тип данных для корректной работы сортировки и фильтров!"_s},
    };
}

// The binding must name every member of TableDesign::Field, so a member added there stops this
// from compiling until the columns are extended too.
TextRows RowsOf(const std::vector<TableDesign::Field>& fields) {
    TextRows rows;
    for (const auto& [name, caption, type] : fields)
        rows += TextRow{name, caption, type};
    return rows;
}

QLabel* Explanation(const char* name, const QString& text) {
    auto* label = Named<QLabel>(name, text);
    label->setWordWrap(true);
    label->setForegroundRole(QPalette::PlaceholderText);
    return label;
}

// Wraps a layout in a widget, so that it can be hidden as a whole or passed on where a widget is
// wanted. The panel takes ownership of the layout, and the margins are cleared so that nested
// panels don't indent their contents.
QWidget* Panel(QLayout* layout) {
    auto* panel = new QWidget;
    layout->setContentsMargins({});
    panel->setLayout(layout);
    return panel;
}

}  // namespace

void frmAddTable::FormOpen(QWidget* owner) {
    frmAddTable& dialog = TheForm<frmAddTable>();
    dialog.SetOwner(owner);
    dialog.Open();
    // The name is selected, so typing replaces the proposal at once.
    SetFocusSafe(dialog.txtDbTable, {.selectAll = true});
}

frmAddTable::frmAddTable() {
    setWindowTitle(u"Создание новой таблицы"_s);
    setWindowIcon(GetIcon(u"TABLE"_s));
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(Explanation(
        "txtTip",
        u"Физическая таблица хранит все данные, вводимые в нее пользователями программы. Виртуальное представление - это хранимый запрос в какую-либо физическую таблицу, который также может содержать вычисляемые поля и поля из других таблиц."_s));
    rows->addLayout(MakeKind());
    rows->addLayout(MakeNames());
    rows->addWidget(picContTable = MakeFieldsPanel(), 1);
    rows->addWidget(picContView = MakeSqlPanel(), 1);
    // Matches the button for a physical table, which MakeKind checks at the start.
    picContView->hide();

    const DialogButtons buttons = MakeOkAndCancel(*this);
    rows->addWidget(buttons.box);
    connect(buttons.ok, &QPushButton::clicked, this, &frmAddTable::Save);
    // Connected last, because ChangeKind uses the name box, its tip and both panels, which must
    // exist by then.
    connect(optView, &QRadioButton::toggled, this, &frmAddTable::ChangeKind);
    SetFormMinSize(7300, 6640);
}

QLayout* frmAddTable::MakeKind() {
    auto* optTable = Named<QRadioButton>("optTable", u"физическая таблица (TABLE)"_s);
    optTable->setChecked(true);
    QLabel* lblTableType = MainLabelFor(optTable, u"Тип таблицы:"_s);
    SetTip(optTable, u"В физической таблице хранятся данные, введенные пользователем"_s);
    optView = Named<QRadioButton>("optView", u"виртуальное представление (VIEW)"_s);
    SetTip(
        optView,
        u"Виртуальное представление - это хранимый запрос на данные из какой-либо существующей физической таблицы (или из нескольких). Может содержать поля из других таблиц, а также вычисляемые поля."_s);
    auto* options = new QHBoxLayout;
    options->addWidget(optTable);
    options->addWidget(optView, 1);
    // Radio buttons exclude each other in Qt when they share a parent, and this panel becomes the
    // parent of both. That is why following optView alone is enough to know the kind.
    return Headed(lblTableType, Panel(options));
}

QLayout* frmAddTable::MakeNames() {
    txtDbTable = Named<QLineEdit>("txtDbTable");
    txtDbTable->setMaxLength(longestName);
    QBoxLayout* name = Headed(MainLabelFor(txtDbTable, u"Внутреннее имя таблицы:"_s,
                                           u"Внутренний идентификатор таблицы в базе данных"_s),
                              txtDbTable);
    lblDbTableTip = Explanation(
        "lblDbTableTip",
        u"На английском языке без пробелов, начиная с \"tbl\", во мн. числе, пример \"tblMyBooks\""_s);
    name->addWidget(lblDbTableTip);

    txtTableCaption = Named<QLineEdit>("txtTableCaption");
    txtTableCaption->setMaxLength(longestName);
    QBoxLayout* caption =
        Headed(MainLabelFor(txtTableCaption, u"Наименование таблицы (подпись):"_s,
                            u"Удобочитаемое наименование таблицы на русском языке"_s),
               txtTableCaption);
    caption->addWidget(Explanation(
        "lblTableCaptionTip",
        u"Наименование на русском языке с большой буквы и во мн. числе, пример \"Мои книги\""_s));

    auto* rows = new QVBoxLayout;
    rows->addLayout(name);
    rows->addLayout(caption);
    return rows;
}

QWidget* frmAddTable::MakeFieldsPanel() {
    m_fields = new ListEditor("grdFields", u"Поля"_s, FieldColumns());
    m_fields->Column(u"Caption"_s).SetDataWidth(longestFieldCaption);
    // Moving into a cell is the moment when an emptied type can be noticed.
    connect(m_fields, &ListEditor::CurrentChanged, this, &frmAddTable::FillEmptyType);
    auto* buttons = new QHBoxLayout;
    using enum ListEditor::Button;
    for (const ListEditor::Button button : {Add, Delete, MoveUp, MoveDown})
        buttons->addWidget(m_fields->MakeButton(button));
    QPushButton* copy = MakePictureButton("cmdFieldsChooseTable", u"Copy"_s,
                                          u"Указать таблицу, с которой скопировать поля"_s);
    connect(copy, &QPushButton::clicked, this, &frmAddTable::CopyFields);
    buttons->addWidget(copy);
    QLabel* label = MainLabelFor(m_fields, u"Поля таблицы:"_s);
    QWidget* panel = Panel(Headed(label, m_fields, Panel(buttons)));
    m_fields->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    return panel;
}

QWidget* frmAddTable::MakeSqlPanel() {
    txtSql = Named<MemoBox>("txtSql");
    txtSql->setFont(MakeFont(u"Courier New"_s, 0));
    QBoxLayout* rows = Headed(MainLabelFor(txtSql, u"SQL:"_s), txtSql);
    rows->insertWidget(
        1,
        Explanation(
            "txtSqlTip",
            u"Выражение SQL для отбора записей из одной или нескольких таблиц. Примеры:\n"
            u"• SELECT * FROM tblMain WHERE Type = 'Type1'\n"
            u"• SELECT a.*, b.Field FROM tblTable1 a INNER JOIN tblTable2 b ON b.ClientID = a.ID\n"
            u"• SELECT ClientID, SUM(Amount) AS SumAmount FROM qdfContracts GROUP BY ClientID"_s));
    return Panel(rows);
}

// Fills the inputs of both kinds at once, so that the SQL is already there when the user switches
// to a view.
void frmAddTable::Load() {
    const TableDesign table = ProposeTable();
    txtDbTable->setText(table.name);
    txtTableCaption->setText(table.caption);
    m_fields->SetRows(RowsOf(table.fields));
    txtSql->SetText(table.sql);
    LoadFormPosition(*this, {.defaultWidth = 9600, .defaultHeight = 8400});
}

void frmAddTable::Unloading() {
    SaveFormPosition(*this);
}

// Gathers the inputs of both kinds whichever is chosen, and isView tells the receiver which of
// them count. Only the name is trimmed; the caption and the SQL are passed on as typed.
TableDesign frmAddTable::Inputs() const {
    TableDesign table{.name = txtDbTable->text().trimmed(),
                      .caption = txtTableCaption->text(),
                      .isView = optView->isChecked(),
                      .sql = txtSql->Text()};
    for (const TextRow& row : m_fields->Rows())
        table.fields.push_back({row[0], row[1], row[2]});
    return table;
}

// Runs once for each switch, as it follows one of the two buttons. Choosing a view turns
// "tblMyBooks" into "qdfMyBooks", and choosing a table turns it back, so the rest of a typed name
// survives. The old panel is hidden before the new one is shown, so the two don't compete for
// room.
void frmAddTable::ChangeKind() {
    const bool isView = optView->isChecked();
    const QString from = isView ? u"tbl"_s : u"qdf"_s;
    const QString to = isView ? u"qdf"_s : u"tbl"_s;
    txtDbTable->setText(ReplacePrefix(txtDbTable->text(), from, to, true));
    // Replaces both places in the tip, the prefix itself and the example name.
    lblDbTableTip->setText(lblDbTableTip->text().replace(from, to));
    (isView ? picContTable : picContView)->hide();
    (isView ? picContView : picContTable)->show();
    // The cast gives both branches one type; MemoBox* and QLineEdit* would not combine by
    // themselves.
    SetFocusSafe(isView ? static_cast<QWidget*>(txtSql) : txtDbTable);
}

void frmAddTable::FillEmptyType() {
    GridColumn& type = m_fields->Column(u"MyFieldType"_s);
    // Acts only in the type column of a current row, and only when the cell is empty, so a chosen
    // type isn't overwritten.
    if (m_fields->CurrentRow() >= 0 && m_fields->Grid().Col() == type.ColIndex() &&
        type.Text().isEmpty())
        type.SetValue(FieldDesign::textType.toString());
}

void frmAddTable::CopyFields() {
    const QString answer = Host::Installed().ChooseFromList(
        {.title = u"Выбор таблицы"_s,
         .description = u"Выберите таблицу, с которой скопировать все поля"_s,
         .label = u"Список таблиц"_s,
         .items =
             GetTablesCollection({.views = false}, TableItem::CaptionAndName, {u"tblSettings"_s})});
    // The answer holds a caption along with the name, so the name is taken out first. When that
    // gives no existing table, the list stays as it was; otherwise the copied fields replace all
    // rows, including typed ones.
    if (const QString table = NameInItem(answer); TableExists(table))
        m_fields->SetRows(RowsOf(CopyFieldsOf(table)));
}

void frmAddTable::Save() {
    // Writes the row being typed before Inputs reads the rows. A view doesn't use the field list,
    // so an unfinished row there must not hold it up.
    if (!optView->isChecked() && !m_fields->Commit())
        return;
    const TableDesign table = Inputs();
    try {
        // Rights come before the review, so a user who may not change the structure isn't first
        // led through corrections. Being inside the try block, a DbError from these checks is
        // reported like one from CreateTable.
        RequireRightToChangeStructure();
        RequireOwnStructure();
        if (const std::optional<DesignFinding> stop = PresentFindings(ReviewTable(table)))
            return GoTo(*stop);
        CreateTable(table);
    } catch (const DbError& error) {
        // The error is turned into a finding, so a failure in the database ends at an input just
        // as a finding of the review does.
        return GoTo(ReportDesignError(u"frmAddTable.cmdOK_Click"_s, error));
    }
    // The design was copied from the inputs before this, so the steps below don't need the window
    // any more.
    Unload();
    OpenTableWindow({.dbTable = table.name});
    Messages::Installed().ShowMessage(TableCreatedText(table), Messages::Icon::Information,
                                      u"Создание таблицы"_s);
}

// A finding with a row belongs to the field list, and one without a row to the SQL, the caption or
// the name. For example, with the rows "ID", blank and "Title", a finding for row 1 means "Title":
// putting back only the filled rows makes index 1 point to it. With Input::Caption the cursor then
// goes to column 1, and any input other than name or caption goes to the type in column 2.
void frmAddTable::GoTo(const DesignFinding& finding) {
    activateWindow();
    if (finding.row >= 0) {
        // Findings count the rows without the empty ones.
        m_fields->ReplaceRows(m_fields->Rows(), finding.row);
        m_fields->Grid().SetCol(finding.input == Input::Name      ? 0
                                : finding.input == Input::Caption ? 1
                                                                  : 2);
        SetFocusSafe(m_fields);
    } else if (finding.input == Input::Sql) {
        SetFocusSafe(txtSql);
    } else {
        SetFocusSafe(finding.input == Input::Caption ? txtTableCaption : txtDbTable);
    }
}
