/*
 * Edits a list of name and value pairs in a grid and returns it as one text. `FormOpen` runs the
 * window; the `ListEditor` holds the rows, while this class adds the buttons, the rules for names,
 * colour picking and the remembered sizes. A text goes in through `SetText` and comes out through
 * `Text`, which also normalises the values. OK closes the window only after `Commit` has
 * succeeded, so `FormOpen` reads complete rows, and it does so before `Unload`.
 */
#include "grid/dialogs/frmproperties.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/settings/knownsettings.h"
#include "grid/columns/layoutstore.h"
#include "grid/dialogs/listeditor.h"
#include "ui/boxes/filedialogs.h"
#include "ui/controls/find.h"
#include "ui/forms/dialogparts.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/formposition.h"
#include "util/messages.h"
#include "util/text/russian.h"
#include "util/text/trim.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QTabWidget>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

const QString nameField = u"Property"_s;
const QString valueField = u"Value"_s;
const QString rowHeightSetting = u"frmProperties.GridRowHeight"_s;

// The setting's default doubles as the lower limit for the height.
int LeastRowHeight() {
    return DefaultOfSetting(rowHeightSetting).toInt();
}

QList<ListColumn> ColumnsOf(const PropertyList& list) {
    return {
        {nameField, list.recordSelectors ? SingularCaption(list.tabCaption) : u"Свойство"_s, 3900},
        {valueField, u"Значение"_s, 3000, ListColumn::FreeText}};
}

// One place serves all lists, whereas the window position is kept per caption.
LayoutPlace WidthsPlace() {
    return {.name = u"frmProperties.GridColWidth"_s, .registry = true};
}

}  // namespace

std::optional<QString> frmProperties::FormOpen(QWidget* owner, const PropertyList& list) {
    auto* window = new frmProperties(owner, list);
    const std::optional<QString> text =
        window->OpenModal() ? std::optional(window->Text()) : std::nullopt;
    window->Unload();
    return text;
}

frmProperties::frmProperties(QWidget* owner, const PropertyList& list)
    : AppWindow(owner),
      m_list(list),
      m_editor(new ListEditor("grdProperties", list.formCaption, ColumnsOf(list))) {
    setWindowTitle(list.formCaption);
    auto* page = new QWidget;
    auto* pageRows = new QVBoxLayout(page);
    if (!list.label.isEmpty())
        pageRows->addWidget(Named<QLabel>("txtCap", list.label));
    auto* beside = new QHBoxLayout;
    pageRows->addLayout(beside);
    beside->addWidget(m_editor, 1);
    if (!list.label.isEmpty())
        beside->addLayout(MakeListButtons());

    auto* rows = new QVBoxLayout(this);
    if (!list.tip.isEmpty()) {
        auto* tip = Named<QLabel>("txtTip", list.tip);
        tip->setWordWrap(true);
        rows->addWidget(tip);
    }
    auto* tabs = Named<QTabWidget>("tbsProperties");
    tabs->addTab(page, list.tabCaption);
    tabs->setFocusPolicy(Qt::NoFocus);
    rows->addWidget(tabs, 1);
    rows->addWidget(MakeDialogButtons());

    SetUpGrid();
    SetFormMinSize(6000, 4500);
    LoadFormPosition(*this, {.key = list.formCaption,
                             .defaultWidth = list.label.isEmpty() ? 8400 : 12000,
                             .defaultHeight = 8100});
    m_editor->setFocus();
}

QLayout* frmProperties::MakeListButtons() {
    using enum ListEditor::Button;
    auto* column = new QVBoxLayout;
    for (const ListEditor::Button button : {Add, Delete, MoveUp, MoveDown})
        column->addWidget(m_editor->MakeButton(button));
    column->addStretch(1);

    auto* load = Named<QPushButton>("cmdLoad", u"Загрузить список"_s);
    auto* save = Named<QPushButton>("cmdSave", u"Сохранить список"_s);
    column->addWidget(load);
    column->addWidget(save);
    connect(load, &QPushButton::clicked, this, &frmProperties::LoadList);
    connect(save, &QPushButton::clicked, this, [this] {
        if (m_editor->SaveGridToFile(m_list.fileName))
            Messages::Installed().ShowNotice(u"Список сохранен"_s, 2);
    });
    return column;
}

QWidget* frmProperties::MakeDialogButtons() {
    const DialogButtons buttons = MakeOkAndCancel(*this);
    // A refused cell keeps the window open, so that the user can correct it.
    connect(buttons.ok, &QPushButton::clicked, this, [this] {
        if (m_editor->Commit())
            hide();
    });
    if (!m_list.defaultString.isEmpty()) {
        auto* reset = Named<QPushButton>("cmdDefault", u"По умолчанию"_s);
        buttons.box->addButton(reset, QDialogButtonBox::ResetRole);
        connect(reset, &QPushButton::clicked, this,
                [this] { m_editor->SetText(m_list.defaultString); });
    }
    return buttons.box;
}

void frmProperties::SetUpGrid() {
    GridControl& grid = m_editor->Grid();
    grid.SetRecordSelectors(m_list.recordSelectors);
    grid.SetAllowRowSizing(m_list.recordSelectors);
    // A stored value that is not a number converts to 0, so the default height wins.
    if (m_list.recordSelectors)
        grid.SetRowHeight(
            std::max(LeastRowHeight(), CDb::Instance().GetDbSetting(rowHeightSetting).toInt()));
    LoadGridColWidths(grid, WidthsPlace());

    // Connected before `SetText` below, whose `CurrentChanged` makes `FollowRow` set up the first
    // row.
    connect(m_editor, &ListEditor::CurrentChanged, this, &frmProperties::FollowRow);
    connect(m_editor, &ListEditor::CellButtonClicked, this, &frmProperties::ChooseColour);
    connect(m_editor, &ListEditor::RowHeightChanged, this, [&grid] {
        grid.SetRowHeight(std::max(LeastRowHeight(), grid.RowHeight()));
        Step([&] {
            CDb::Instance().StoreSetting(rowHeightSetting, QString::number(grid.RowHeight()));
        });
    });
    m_editor->SetText(m_list.fullString);
    // With fixed names, editing starts in the value column.
    if (!m_list.defaultString.isEmpty())
        grid.SetCol(m_editor->Column(valueField).ColIndex());
}

// Existing names are locked when the list has a default text, yet a new row's name stays open. The
// value cell gets a button when the name ends in "Color", in exactly this case: "BackColor" has
// one, "Backcolor" has not.
void frmProperties::FollowRow() {
    GridColumn& name = m_editor->Column(nameField);
    name.SetLocked(!m_list.defaultString.isEmpty() &&
                   m_editor->Grid().GetAddState() == GridControl::NotAdding);
    m_editor->Column(valueField)
        .SetCellButton(name.Text().endsWith(u"Color") ? std::optional(QIcon()) : std::nullopt);
}

void frmProperties::ChooseColour(GridColumn& column) {
    // A negative result leaves the cell as it is; 0 is a valid colour, so the test must include
    // it.
    if (const int colour = ShowDialogColor(m_editor->Column(nameField).Text()); colour >= 0)
        column.SetText(QString::number(colour));
}

void frmProperties::LoadList() {
    // `storeLoaded` runs only after the file has replaced the rows. Without one, the loaded list
    // reaches the caller only through OK; with one, a later Cancel doesn't take it back.
    if (m_editor->LoadGridFromFile() && (!m_list.storeLoaded || m_list.storeLoaded(Text())))
        Messages::Installed().ShowNotice(u"Список загружен"_s, 2);
}

QString frmProperties::Text() const {
    TextRows rows = m_editor->Rows();
    for (TextRow& row : rows) {
        // Enter after a value begins a new line, which would be printed too.
        row.last() = StripSuffixes(row.last(), true, {u"\r"_s, u"\n"_s});
        // Only these exact spellings are changed, and only in the returned copy: the grid goes on
        // showing "True" while the caller gets "1".
        if (row.last() == u"True" || row.last() == u"False")
            row.last() = row.last() == u"True" ? u"1"_s : u"0"_s;
    }
    return TextRowsToText(rows);
}

void frmProperties::Unloading() {
    // Drops a row still being typed, as after Cancel. After OK nothing is lost, since `Commit` has
    // already taken it in.
    m_editor->Grid().DiscardRow();
    SaveFormPosition(*this, {.key = m_list.formCaption});
    SaveGridColWidths(m_editor->Grid(), WidthsPlace());
}
