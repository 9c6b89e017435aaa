/*
 * Lets the user give a field a list of values, taken from a table or formula or typed in by hand.
 * The check box chkLookups governs the rest: while it is off the inputs keep their contents, but
 * WithInputs yields an empty list and cleared options. Show fills the inputs and remembers what
 * they yield the first time, and StoreIn writes only if they now yield something else.
 * RefreshControls works out from the current inputs which of them are enabled, so it has to run
 * after a change of switch, source or selection.
 */
#include "designer/fields/valuelistpane.h"

#include "db/rows/choicelists.h"
#include "db/settings/formulalabel.h"
#include "db/tables/fields.h"
#include "designer/fields/formulaprompt.h"
#include "ui/boxes/inputbox.h"
#include "ui/controls/find.h"
#include "ui/controls/listbox.h"
#include "ui/controls/lists.h"
#include "ui/controls/namebox.h"
#include "ui/controls/value.h"
#include "ui/forms/dialogparts.h"
#include "util/text/match.h"

#include <QBoxLayout>
#include <QButtonGroup>
#include <QCheckBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QStyledItemDelegate>

using namespace Qt::StringLiterals;

namespace {

// Draws the entries of a list without check boxes, whatever check state the model holds. The state
// itself isn't touched.
class WithoutTicks : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override {
        QStyledItemDelegate::initStyleOption(option, index);
        // Has to follow the base call, which sets this flag from the model's data.
        option->features &= ~QStyleOptionViewItem::HasCheckIndicator;
    }
};

const FormulaPrompt listFormula = {
    .title = u"Значения ниспадающего списка по формуле"_s,
    .request = u"Введите выражение SQL"_s,
    .examples = {u"select [UserName] from [tblUsers]"_s,
                 u"select * from tblUsers where Title like '%менеджер%'"_s,
                 u"select Field from tblA where Type = <Type>"_s,
                 u"select Field from tblA where tblA.Field2 = qdfMain.Field3"_s,
                 u"select 'abc' from tblMain union select 'def' from tblMain"_s}};

}  // namespace

ValueListPane::ValueListPane(const QString& table)
    : chkLookups(MakeCheckBox(
          "chkLookups", u"Выбор значений из списка"_s,
          u"Выбор значений из ниспадающего списка или из справочника в отдельной форме, а не прямой ввод с клавиатуры в текстовое поле"_s)),
      fraLookups(Named<QGroupBox>("fraLookups")) {
    QBoxLayout* all = Headed(chkLookups, fraLookups);
    all->setContentsMargins({});
    setLayout(all);
    // The rows go inside the frame, so RefreshControls can switch them all off at once while
    // chkLookups, which heads the frame, stays usable.
    auto* rows = new QVBoxLayout(fraLookups);
    rows->addLayout(MakeTable());
    rows->addLayout(MakeList(), 1);
    rows->addLayout(MakeOptions());
    // Without a group, these two and the buttons for the kind of field would uncheck each other.
    auto* sources = new QButtonGroup(this);
    sources->addButton(optLookupsTable);
    sources->addButton(optLookups);
    listFormula.AttachTo(cboLookupsTable, table);
    // Comes last because it connects widgets that the three builders create.
    ConnectInputs();
}

QLayout* ValueListPane::MakeTable() {
    optLookupsTable = Named<QRadioButton>("optLookupsTable", u"Привязать к таблице"_s);
    SetTip(optLookupsTable, u"Таблица, из записей которой будет строиться список"_s);
    cboLookupsTable = Named<NameBox>("cboLookupsTable");
    cboLookupsTable->setAccessibleName(u"Таблица для выбора"_s);
    // The last item is no table but the entry for a formula, which goes with the prompt that the
    // constructor attaches to this box.
    Offer(cboLookupsTable, GetTablesCollection({}, TableItem::CaptionAndName, {u"tblSettings"_s})
                               << FormulaPrompt::item.toString());
    cboLookupsTableField = Named<NameBox>("cboLookupsTableField");
    lblLookupsTableField = LabelFor(cboLookupsTableField, u"Поле для выбора"_s,
                                    u"Поле, из которого брать значение при выборе"_s);
    auto* cells = new QGridLayout;
    cells->setColumnStretch(1, 1);
    cells->addWidget(optLookupsTable, 0, 0);
    cells->addWidget(cboLookupsTable, 0, 1);
    cells->addWidget(lblLookupsTableField, 1, 0);
    cells->addWidget(cboLookupsTableField, 1, 1);
    return cells;
}

QBoxLayout* ValueListPane::MakeList() {
    optLookups = Named<QRadioButton>("optLookups", u"Задать явно"_s);
    lstLookupsList = Named<ListBox>("lstLookupsList");
    lstLookupsList->setAccessibleName(u"Список значений"_s);
    // A view doesn't take ownership of its delegate, so the list is made its parent and deletes
    // it.
    lstLookupsList->setItemDelegate(new WithoutTicks(lstLookupsList));
    cmdLookupsListAdd = MakePictureButton("cmdLookupsListAdd", u"ADD"_s, u"Добавить значение"_s);
    // These four act on the selected entry and are updated together. The button for adding needs
    // no selection, so it is kept apart.
    m_listButtons = {.up = MakePictureButton("cmdLookupsListMoveUp", u"MoveUp"_s, u"Наверх"_s),
                     .down = MakePictureButton("cmdLookupsListMoveDown", u"MoveDown"_s, u"Вниз"_s),
                     .remove = MakePictureButton("cmdLookupsListDelete", u"DELETE"_s, u"Удалить"_s),
                     .edit = MakePictureButton("cmdLookupsListEdit", u"EDIT"_s, u"Изменить"_s)};

    // The buttons share a widget of their own, so that RefreshControls can reach them all as the
    // parent of cmdLookupsListAdd.
    auto* buttons = new QWidget;
    auto* row = new QHBoxLayout(buttons);
    row->setContentsMargins({});
    row->setSpacing(0);
    for (QAbstractButton* button : {cmdLookupsListAdd, m_listButtons.edit, m_listButtons.remove,
                                    m_listButtons.up, m_listButtons.down})
        row->addWidget(button);
    return Headed(optLookups, lstLookupsList, buttons);
}

QBoxLayout* ValueListPane::MakeOptions() {
    chkAddIntoList = MakeCheckBox(
        "chkAddIntoList", u"Добавлять новые значения в список"_s,
        u"Введенные с клавиатуры новые значения будут добавляться в список (если отсутствуют)"_s);
    chkDropDownList =
        MakeCheckBox("chkDropDownList", u"Выбор только значений из списка"_s,
                     u"Ввод других значений с клавиатуры, не содержащихся в списке, запрещен"_s);
    chkSortLookups = MakeCheckBox(
        "chkSortLookups", u"Сортировать значения списка"_s,
        u"При выборке значений списка в таблице или форме они будут сортироваться в алфавитном порядке"_s);
    chkMultipleCheck = MakeCheckBox("chkMultipleCheck", u"Множественный выбор"_s,
                                    u"Выбор нескольких значений из списка установкой галочек"_s);
    auto* rows = new QVBoxLayout;
    rows->setSpacing(0);
    for (QCheckBox* option : {chkAddIntoList, chkDropDownList, chkSortLookups, chkMultipleCheck})
        rows->addWidget(option);
    return rows;
}

void ValueListPane::ConnectInputs() {
    // Of the two sources only optLookups is connected: they exclude each other, so a change of one
    // always toggles the other.
    for (QAbstractButton* option : QList<QAbstractButton*>{chkLookups, optLookups, chkDropDownList})
        connect(option, &QAbstractButton::toggled, this, &ValueListPane::RefreshControls);
    // Qt calls slots in the order of connection, so the pane is already refreshed when the outside
    // hears of the switch.
    connect(chkLookups, &QCheckBox::toggled, this, &ValueListPane::Switched);
    // Uses clicked and not toggled, so that loading a field in Show doesn't clear an option. Qt
    // emits toggled first, so RefreshControls has already run: ticking chkDropDownList disables
    // chkAddIntoList, and its tick is then removed here.
    connect(chkDropDownList, &QCheckBox::clicked, this, [this] {
        if (!chkAddIntoList->isEnabled())
            chkAddIntoList->setChecked(false);
    });

    connect(cboLookupsTable, &ComboBox::Clicked, this, &ValueListPane::OfferTableFields);
    connect(cboLookupsTable, &ComboBox::Changed, this, &ValueListPane::OfferTableFields);
    // Waits until editing ends, so the text doesn't change while the user types. The space after
    // SELECT keeps a table name such as "Selections" from being taken for a statement.
    connect(cboLookupsTable->lineEdit(), &QLineEdit::editingFinished, this, [this] {
        const QString text = cboLookupsTable->Text().trimmed();
        if (text.startsWith(u"SELECT ", Qt::CaseInsensitive))
            cboLookupsTable->SetText(FormulaPrompt::prefix.toString() + text);
    });

    connect(lstLookupsList, &ListBox::Clicked, this, &ValueListPane::RefreshControls);
    const auto onClick = [this](QAbstractButton* button, const std::function<void()>& run) {
        connect(button, &QAbstractButton::clicked, this, run);
    };
    onClick(cmdLookupsListAdd, [this] { AddValue(); });
    onClick(m_listButtons.edit, [this] { EditValue(); });
    onClick(m_listButtons.remove, [this] { RemoveListItem(*lstLookupsList, m_listButtons); });
    onClick(m_listButtons.up,
            [this] { MoveListItem(*lstLookupsList, ListMove::Up, m_listButtons); });
    onClick(m_listButtons.down,
            [this] { MoveListItem(*lstLookupsList, ListMove::Down, m_listButtons); });
}

void ValueListPane::Show(const FieldProperties& properties) {
    // A table takes precedence over explicit entries if both are set. With neither, the switch is
    // off and the explicit list is preselected.
    const bool isFromTable = !properties.lookupsTable.isEmpty();
    chkLookups->setChecked(isFromTable || !properties.lookups.isEmpty());
    (isFromTable ? optLookupsTable : optLookups)->setChecked(true);
    // The table goes in before its field, because OfferTableFields can empty the field's input
    // when the table changes.
    cboLookupsTable->SetName(properties.lookupsTable);
    cboLookupsTableField->SetName(properties.lookupsTableField);
    FillListFromArray(*lstLookupsList, properties.lookups);
    chkAddIntoList->setChecked(properties.addIntoList);
    chkDropDownList->setChecked(properties.dropDownList);
    chkSortLookups->setChecked(properties.sortLookups);
    chkMultipleCheck->setChecked(properties.multipleCheck);
    // Needed even after the calls above, since setting a box to the state it already has emits no
    // toggled signal.
    RefreshControls();
    // The baseline is read back from the inputs, so a difference between a property and the way
    // its input returns it doesn't count as a change. A later Show keeps the first baseline, so
    // properties that were replaced in between do count.
    if (!m_loaded)
        m_loaded = WithInputs({});
}

// Both sides of the comparison start from empty properties, so only the values of this pane
// matter. If they are equal, the caller's properties stay exactly as they were.
void ValueListPane::StoreIn(FieldProperties& properties) const {
    if (WithInputs({}) != m_loaded)
        properties = WithInputs(properties);
}

bool ValueListPane::IsOn() const {
    return chkLookups->isChecked();
}

// Keeps one source and empties the other: with a table chosen, entries still in the list box
// aren't returned. Properties that don't belong to the pane pass through unchanged.
FieldProperties ValueListPane::WithInputs(FieldProperties properties) const {
    const bool isFromTable = IsOn() && optLookupsTable->isChecked();
    properties.lookupsTable = isFromTable ? cboLookupsTable->Name() : QString();
    properties.lookupsTableField = isFromTable ? cboLookupsTableField->Name() : QString();
    properties.lookups.clear();
    if (IsOn() && !isFromTable) {
        for (const ListEntry& entry : lstLookupsList->Entries())
            properties.lookups += entry.text;
    }
    properties.addIntoList = IsOn() && chkAddIntoList->isChecked();
    properties.dropDownList = IsOn() && chkDropDownList->isChecked();
    properties.sortLookups = IsOn() && chkSortLookups->isChecked();
    properties.multipleCheck = IsOn() && chkMultipleCheck->isChecked();
    return properties;
}

void ValueListPane::RefreshControls() {
    const bool isExplicit = optLookups->isChecked();
    // Left empty for an explicit list, so a formula still standing in the disabled box has no
    // influence below.
    const QString source = isExplicit ? QString() : cboLookupsTable->Name();
    fraLookups->setEnabled(IsOn());
    cboLookupsTable->setEnabled(!isExplicit);
    // A select statement names its own columns, so there is no field to choose. Case doesn't
    // matter, and the statement may stand anywhere in the text, for instance after a prefix.
    SetEnabled({lblLookupsTableField, cboLookupsTableField},
               !isExplicit && !source.contains(u"select ", Qt::CaseInsensitive));
    SetEnabled({lstLookupsList, cmdLookupsListAdd->parentWidget()}, isExplicit);
    UpdateListButtons(*lstLookupsList, m_listButtons);
    // New values can't be added when only listed ones are allowed, or when the formula behind the
    // source begins with SELECT DISTINCT. A source without a formula counts as empty text and
    // passes the second test.
    chkAddIntoList->setEnabled(
        !chkDropDownList->isChecked() &&
        !StartsWith(FormulaBehindLabel(source).value_or(QString()), u"SELECT DISTINCT"));
}

void ValueListPane::OfferTableFields() {
    const QString table = cboLookupsTable->Name();
    // Read before the list is refilled, so the choice can be put back. "UserName" survives a
    // switch to another table that has such a field, and is emptied otherwise.
    const QString field = cboLookupsTableField->Name();
    const FieldKinds kinds = {.text = true, .numeric = true, .boolean = true, .date = true};
    // While a name is half typed, or for a formula, no such table exists and the list of fields is
    // empty.
    Offer(cboLookupsTableField, TableExists(table)
                                    ? GetTableFieldsByKind(table, kinds, TableItem::CaptionAndName)
                                    : QStringList());
    cboLookupsTableField->SetName(FieldExistsInTable(table, field) ? field : QString());
    // The new source also decides whether the field's input and chkAddIntoList are enabled.
    RefreshControls();
}

void ValueListPane::AddValue() {
    const QString value = InputBox({.prompt = u"Введите новое значение"_s,
                                    .title = u"Добавление нового значения ниспадающего списка"_s});
    // An empty answer adds nothing, so the list gets no blank entry from here.
    if (!value.isEmpty())
        AddListItem(*lstLookupsList, value, m_listButtons);
}

// Needs a current entry in the list, whose text is the starting value. An empty answer keeps the
// old text, so an entry can't be blanked this way.
void ValueListPane::EditValue() {
    QListWidgetItem* item = lstLookupsList->currentItem();
    const QString value = InputBox({.prompt = u"Измените значение"_s,
                                    .title = u"Изменение значения ниспадающего списка"_s,
                                    .text = item->text()});
    if (!value.isEmpty())
        item->setText(value);
    // Returns the keyboard to the list after the input box, whether or not the text has changed.
    SetFocusSafe(lstLookupsList);
}
