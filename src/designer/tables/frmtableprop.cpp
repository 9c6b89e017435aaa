/*
 * Edits the properties of one table through five panels, in a dialog that belongs to one grid.
 * ShowProperties fills the panels and keeps two states: m_stored, as loaded, and m_unedited, as
 * the panels gave it back right after filling. Edited reads the panels on top of m_stored, and its
 * difference from m_unedited is what the user has changed. Store checks and saves that difference,
 * refreshes the grids and loads again. Code that loads properties afresh has to renew both states,
 * or old values would count as edits.
 */
#include "designer/tables/frmtableprop.h"

#include "commands/editors/copytargets.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "designer/tables/colourrulespanel.h"
#include "designer/tables/frmtriggers.h"
#include "designer/tables/generalpanel.h"
#include "designer/tables/showproperties.h"
#include "designer/tables/subtablespanel.h"
#include "designer/tables/totalspanel.h"
#include "designer/tables/treelevelspanel.h"
#include "grid/columns/layoutstore.h"
#include "grid/gridwindow.h"
#include "grid/table/mygrid.h"
#include "ui/controls/find.h"
#include "ui/controls/scrollpane.h"
#include "ui/controls/value.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/formposition.h"
#include "ui/windows/loadedwindows.h"
#include "util/messages.h"

#include <QLabel>
#include <QVBoxLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Used both to ask whether this window exists and to open it, so the two can't drift apart.
const QString setFields = u"SetFields"_s;

// The address "#" leads nowhere; it only makes the label emit linkActivated, which the caller
// connects. The text is inserted into HTML as it is, so it must not contain markup characters.
QLabel* MakeLink(const char* name, const QString& text, const QString& tip) {
    auto* link = Named<QLabel>(name, u"<a href=\"#\">%1</a>"_s.arg(text));
    link->setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
    link->setToolTip(tip);
    return link;
}

// Spare width is shared 5 to 3: of 1600 pixels, about 1000 go to the first widget and 600 to the
// second, as far as their minimum sizes allow.
QLayout* SideBySide(QWidget* wide, QWidget* narrow) {
    auto* row = new QHBoxLayout;
    row->addWidget(wide, 5);
    row->addWidget(narrow, 3);
    return row;
}

}  // namespace

void frmTableProp::FormOpen(const GridWindowCall& call) {
    auto* dialog = qobject_cast<frmTableProp*>(FindWindow(u"frmTableProp"_s));
    // The dialog is reused with its edits only if it still belongs to the calling grid. Grid() is
    // also null once that grid has closed or switched to another table, and then the dialog is
    // built anew.
    if (!dialog || dialog->m_table.Grid() != &call.owner) {
        if (dialog)
            dialog->Unload();
        Messages::Installed().ShowStatus(u"Загрузка..."_s);
        dialog = new frmTableProp(call.owner);
        // Loading happens before Open, so when it fails the half-filled dialog is unloaded without
        // having been opened here.
        const bool isLoaded =
            dialog->Try([&] { dialog->ShowProperties(dialog->Stored(CDb::Instance().UserID())); });
        Messages::Installed().ShowStatus(u"Готово"_s);
        if (!isLoaded) {
            dialog->Unload();
            return;
        }
        dialog->m_general->FocusCaption();
        dialog->LockUnlessAdministrator();
    }
    dialog->Open();
    dialog->GoTo(call.page);
}

// The panels are given m_table, so it must be declared before them in the class: C++ initialises
// members in the order of declaration, not in the order written here.
frmTableProp::frmTableProp(MyGrid& grid)
    : TableDialog(&grid),
      m_table(grid),
      m_general(new GeneralPanel(m_table.Name())),
      m_colourRules(new ColourRulesPanel(m_table)),
      m_totals(new TotalsPanel(m_table)),
      m_treeLevels(new TreeLevelsPanel(m_table)),
      m_subTables(new SubTablesPanel(m_table)) {
    setWindowTitle(u"Свойства таблицы "_s + m_table.Name());
    auto* inputs = new QVBoxLayout;
    inputs->addWidget(m_general);
    inputs->addLayout(SideBySide(m_colourRules, m_totals), 1);
    inputs->addLayout(SideBySide(m_subTables, m_treeLevels), 1);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(new ScrollPane(inputs), 1);
    rows->addLayout(MakeBottomRow());
    connect(m_subTables, &SubTablesPanel::UserChosen, this, &frmTableProp::ShowSubTablesOf);
    connect(m_subTables, &SubTablesPanel::CopyWanted, this, &frmTableProp::CopyToUsers);

    m_colourRules->LoadLayout();
    m_subTables->LoadLayout();
    ShareRowHeight();
    SetFormMinSize(12000, 8600);
    LoadFormPosition(*this, {.defaultWidth = 19200, .defaultHeight = 9900});
}

// Keeps one row height for all lists, with the list of colour rules as the reference that is
// loaded and saved. Must run after the panels are in the dialog's layout, since findChildren only
// finds lists that are already its descendants.
void frmTableProp::ShareRowHeight() {
    GridControl& first = m_colourRules->findChild<ListEditor*>()->Grid();
    const auto showInAll = [this](int height) {
        for (const ListEditor* list : findChildren<ListEditor*>())
            list->Grid().SetRowHeight(height);
    };
    LoadGridRowHeight(first, {.registry = true});
    showInAll(first.RowHeight());
    for (const ListEditor* list : findChildren<ListEditor*>())
        connect(list, &ListEditor::RowHeightChanged, this, [showInAll, list, &first] {
            // The new height reaches `first` as well, so saving `first` on the next line stores
            // what the user set in any list.
            showInAll(list->Grid().RowHeight());
            SaveGridRowHeight(first, {.registry = true});
        });
}

QLayout* frmTableProp::MakeBottomRow() {
    QLabel* fields = MakeLink("lblSetFields", u"Настройка полей..."_s,
                              u"Настройка полей таблицы (позиция, ширина, видимость, объединение "
                              u"одинаковых значений, цвета)"_s);
    // The grid is looked up at the click, not when the link is made, because it may have closed
    // since. The click then does nothing.
    connect(fields, &QLabel::linkActivated, this, [this] {
        if (MyGrid* grid = m_table.Grid())
            OpenGridWindow(setFields, {.owner = *grid, .grid = grid->MainGrid()});
    });
    if (!HasGridWindow(setFields))
        fields->hide();
    QLabel* triggers = MakeLink("lblTriggers", u"Триггеры..."_s,
                                u"Команды, которые выполняются при сохранении записи"_s);
    connect(triggers, &QLabel::linkActivated, this,
            [this] { frmTriggers::FormOpen(*parentWidget(), m_table.Name()); });

    auto* row = new QHBoxLayout;
    row->setSpacing(18);
    row->addWidget(fields);
    row->addWidget(triggers);
    row->addWidget(MakeButtons(/*hasApply=*/true), 1);
    return row;
}

// An empty name leaves the focus where it is, which is the caption in a newly built dialog.
void frmTableProp::GoTo(const QString& listName) {
    if (!listName.isEmpty())
        SetFocusSafe(findChild<GridControl*>(listName));
}

// Loading and storing.

TableProperties frmTableProp::Stored(int userId) const {
    TableProperties properties = LoadTableProperties(m_table.Name(), userId);
    // While the grid is open its own row height replaces the loaded one, so the dialog starts from
    // what the user sees.
    if (const MyGrid* grid = m_table.Grid())
        properties.rowHeight = grid->GridRowHeight();
    return properties;
}

// The order matters: Edited builds on m_stored, so that is set first, and m_unedited is taken when
// all panels are filled. It is read back from the panels because they may return less than they
// were given. A loaded rule without a column, for instance, is dropped by Rules(), and comparing
// with m_stored would report that as an edit.
void frmTableProp::ShowProperties(const TableProperties& properties) {
    m_stored = properties;
    m_general->Show(properties);
    m_colourRules->SetRules(properties.colourRules);
    m_totals->SetTotals(properties.totals);
    m_treeLevels->SetLevels(properties.treeLevels);
    m_subTables->SetSubTables(properties.subTables);
    m_unedited = Edited();
}

// Starts from m_stored, so that properties which no panel handles pass through unchanged.
TableProperties frmTableProp::Edited() const {
    TableProperties properties = m_stored;
    m_general->Read(properties);
    properties.colourRules = m_colourRules->Rules();
    properties.totals = m_totals->Totals();
    properties.treeLevels = m_treeLevels->Levels();
    properties.subTables = m_subTables->SubTables();
    return properties;
}

// Returns true when there is nothing to save, and false when a check or a commit has stopped it
// before saving.
bool frmTableProp::Store() {
    const TableProperties before = m_unedited;
    const TableProperties after = Edited();
    if (after == before)
        return true;
    if (after.caption.isEmpty()) {
        Messages::Installed().ShowMessage(
            u"Заполните обязательное поле \"Наименование (подпись)\"!"_s, Messages::Icon::Critical);
        m_general->FocusCaption();
        return false;
    }
    if (!m_colourRules->Check(before.colourRules))
        return false;
    // Unchanged sub-tables aren't checked, so links that are already stored don't hold up other
    // changes.
    if (after.subTables != before.subTables &&
        !m_subTables->CheckLinks(before.subTables.definitions))
        return false;
    // The grids are read anew below, which a row that can't be saved would not survive.
    if (!Host::Installed().CommitAllGrids() || !IsLoaded())
        return false;
    SaveTableProperties(m_table.Name(), before, after);
    // Set right after saving, so that if a later step fails the saved edits no longer count as
    // unsaved.
    m_unedited = after;
    ShowInGrids(before, after);
    // Loads for the user whose sub-tables are shown, so the panel doesn't jump to another user.
    ShowProperties(Stored(after.subTables.userId));
    return true;
}

// Must follow the saving, because the grids read the new values from storage. Menus, tabs and row
// heights are refreshed only when their own property has changed.
void frmTableProp::ShowInGrids(const TableProperties& before, const TableProperties& after) {
    if (after.caption != before.caption) {
        Host::Installed().RefreshTablesMenu();
        Host::Installed().RefreshTabs();
    }
    if (MyGrid* grid = m_table.Grid()) {
        if (after.rowHeight != before.rowHeight)
            LoadGridRowHeight(grid->MainGrid());
        // The full description is shown beside the filters.
        if (after.tipVisible && !before.tipVisible && !grid->FilterBarVisible())
            grid->SetFilterBarVisible(true);
    }
    ShowTableProperties(m_table.Name());
}

/// The user may have renamed or deleted a field in another window meanwhile.
void frmTableProp::Activate() {
    // Text in an open cell or an unwritten row may not show in Edited() yet, so it is looked for
    // separately. Refilling the lists would lose it.
    const bool isTyping = std::ranges::any_of(findChildren<GridControl*>(), [](const auto* list) {
        return list->EditActive() || list->RowIsChanged();
    });
    if (isTyping || Edited() != m_unedited)
        return;
    Step([&] {
        // The panels are refilled only when something differs, so returning to the window normally
        // leaves the cursor in place.
        if (const TableProperties now = Stored(m_stored.subTables.userId); now != m_stored)
            ShowProperties(now);
    });
}

void frmTableProp::Unloading() {
    m_colourRules->SaveLayout();
    m_subTables->SaveLayout();
    TableDialog::Unloading();
}

// The sub-tables of other users.

void frmTableProp::ShowSubTablesOf(int userId) {
    // The box may have been ticked or cleared, though that is not stored yet.
    const bool isPersonal = m_subTables->SubTables().isPersonal;
    // The early return leaves only the lambda and counts as success, so the typed rows stay. When
    // loading fails, ShowUser sets the choice back to the user whose list is still shown.
    const bool isShown = Try([&] {
        const UserSubTables shown{isPersonal, userId,
                                  LoadSubTables(m_table.Name(), userId, isPersonal)};
        // A user's first list begins as what stands there, with all that was typed.
        if (isPersonal && userId == m_stored.subTables.userId &&
            shown.definitions == m_stored.subTables.definitions)
            return;
        // Only the sub-tables are replaced in both states, so edits in the other panels still
        // count. The states take what is stored, while the panel gets `shown` with the box as it
        // stands. If the box was just ticked and false is stored, the difference remains and is
        // saved by the next Store.
        m_stored.subTables = Stored(userId).subTables;
        m_unedited.subTables = m_stored.subTables;
        m_subTables->SetSubTables(shown);
    });
    if (!isShown)
        m_subTables->ShowUser();
}

// The copy is made from what is stored, not from the panel, so edits are applied first. If that
// fails, nothing is copied.
void frmTableProp::CopyToUsers() {
    if (!Apply())
        return;
    Try([&] {
        const int shownUser = m_stored.subTables.userId;
        const std::optional<CopyTargets> chosen = AskCopyTargets(
            u"Копировать настройки"_s,
            u"Выберите пользователей, которым копировать настройку подчиненных таблиц "
            u"пользователя:"_s,
            shownUser);
        // The grids are committed only after the user has chosen, so cancelling leaves their
        // unsaved rows alone.
        if (!chosen || !Host::Installed().CommitAllGrids())
            return;
        CopySubTables(m_table.Name(), chosen->source.id, chosen->ids);
        ShowTableProperties(m_table.Name());
        // The user who is shown may be among the targets.
        ShowProperties(Stored(shownUser));
        Messages::Installed().ShowMessage(
            u"Настройка подчиненных таблиц пользователя '%1' были успешно откопированы "
            u"пользователям: '%2'."_s.arg(chosen->source.name, chosen->names.join(u';')),
            Messages::Icon::Information);
    });
}
