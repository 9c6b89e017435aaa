/*
 * Lets the user choose a report's fields, grouping, sorting, totals, charts and filters. Show
 * fills the controls from a report and the fields of its source, and ReadInto collects them again;
 * filter rows are left to the filters pane, whose pending cell Commit takes in beforehand. Which
 * controls are usable follows from the chosen group, the sort field and the ticked subtotals, and
 * UpdateControlStates works this out after Show and after the user's choices. The Make methods
 * create the controls and must run before anything else touches them.
 */
#include "reports/windows/reportparamspanel.h"

#include "reports/model/filtermarkers.h"
#include "reports/windows/reportfilterspane.h"
#include "sql/text/clauses.h"
#include "ui/controls/combobox.h"
#include "ui/controls/find.h"
#include "ui/controls/listbox.h"
#include "ui/controls/listbuttons.h"
#include "ui/controls/lists.h"
#include "ui/forms/dialogparts.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

/// Returns a list that shows two rows at least and takes what height the window has left.
ListBox* MakeList(const char* name) {
    auto* list = Named<ListBox>(name);
    // Two lines of text and 12 pixels for the frame and margins: a line spacing of 16 gives 2 * 16
    // + 12 = 44.
    list->setMinimumHeight(2 * list->fontMetrics().lineSpacing() + 12);
    // Ignoring the size hints keeps long captions from widening the panel and many entries from
    // making it higher.
    QSizePolicy policy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    policy.setVerticalStretch(1);
    list->setSizePolicy(policy);
    return list;
}

QPushButton* MakeListButton(const char* name, const QString& icon, const QString& tip) {
    QPushButton* button = MakePictureButton(name, icon, tip);
    button->setFlat(true);
    // This height is read again for the button row and for the heading of the grand totals, so it
    // also aligns the lists.
    button->setFixedSize(24, 22);
    return button;
}

bool IsHidden(const QString& caption, const ReportFieldList& source) {
    // A caption that the source doesn't know is not hidden. When the source can't be read and has
    // no fields, all stored choices therefore remain visible.
    const ReportField* field = source.Find(caption);
    return field && field->hidden;
}

// Choices of hidden fields are left out of the list, so ChoicesOf doesn't return them either.
void ShowChoices(ListBox& list, const ReportChoices& choices, const ReportFieldList& source) {
    QList<ListEntry> entries;
    for (const ReportChoices::Item& item : choices.items) {
        if (!IsHidden(item.caption, source))
            entries += {.text = item.caption, .ticked = item.checked};
    }
    list.SetEntries(entries);
}

// Keeps the order of the list, which the user can change with the arrow buttons, and includes
// entries without a tick.
ReportChoices ChoicesOf(const ListBox& list) {
    ReportChoices choices;
    for (const ListEntry& entry : list.Entries())
        choices.items.push_back({entry.text, entry.ticked});
    return choices;
}

/// Returns the captions in the order of the source, in which the next field is the second sort key.
QStringList OfferedCaptions(const ReportDefinition& report, const ReportFieldList& source) {
    // Without fields from the source, the captions stored in the report are offered, so its group
    // and sort field can still be shown.
    if (source.fields.empty())
        return report.fields.Captions();
    QStringList captions;
    for (const ReportField& field : source.fields) {
        if (!field.hidden)
            captions += field.caption;
    }
    return captions;
}

void ShowCaption(ComboBox& box, const QStringList& captions, const QString& chosen) {
    // Replacing the list must not be taken for a choice by the user.
    const QSignalBlocker quiet(box);
    Offer(&box, QStringList{QString()} + captions);
    // The empty entry at the front shifts the captions by one: the caption at index 1 is entry 2.
    // One that is not found gives -1 + 1 = 0, the empty entry, so a field that is no longer
    // offered shows as no choice.
    box.SetListIndex(int(captions.indexOf(chosen)) + 1);
}

/// A disabled option loses its tick, since the user could not take it off.
void EnableOption(QCheckBox& option, bool enabled) {
    option.setEnabled(enabled);
    if (!enabled)
        option.setChecked(false);
}

}  // namespace

ReportParamsPanel::ReportParamsPanel() : QGroupBox(u"Параметры"_s) {
    setObjectName("picParams");
    lstGrandTotals = MakeList("lstGrandTotals");
    QLabel* lblGrandTotals = LabelFor(lstGrandTotals, u"Общие итоги по полям:"_s,
                                      u"Числовые поля для подсчета общих итогов (суммы)"_s);
    m_filters = new ReportFiltersPane;

    auto* cells = new QGridLayout(this);
    cells->setHorizontalSpacing(12);
    // These calls create cmdCheckAllItems, whose height is used below, and the boxes and lists
    // that are connected at the end, so they can't move down.
    cells->addLayout(MakeFields(), 0, 0);
    cells->addLayout(Headed(lblGrandTotals, lstGrandTotals), 0, 1);
    cells->addLayout(MakeGrouping(), 1, 0);
    cells->addLayout(MakeCharts(), 1, 1);
    cells->addWidget(m_filters, 2, 0, 1, 2);
    // The two lists of the first row begin at the same height.
    lblGrandTotals->setFixedHeight(cmdCheckAllItems->height());
    cells->setColumnStretch(0, 1);
    cells->setColumnStretch(1, 1);
    // The spare height is shared 4 : 4 : 3, so 330 pixels would be split into 120, 120 and 90.
    cells->setRowStretch(0, 4);
    cells->setRowStretch(1, 4);
    cells->setRowStretch(2, 3);

    // Connected before UpdateControlStates, since slots run in the order of their connection: the
    // column is unticked first, then the states are updated. Qt sends activated for a user's
    // choice only, so showing a stored report doesn't untick its group field.
    connect(cboGroup, &QComboBox::activated, this, &ReportParamsPanel::HideGroupColumn);
    for (const ComboBox* box : {cboGroup, cboSort})
        connect(box, &QComboBox::activated, this, &ReportParamsPanel::UpdateControlStates);
    connect(lstFields, &ListBox::Clicked, this, &ReportParamsPanel::UpdateControlStates);
    // The ticks of this list decide whether a chart by subtotals can be chosen.
    connect(lstSubtotals, &ListBox::ItemCheck, this, &ReportParamsPanel::UpdateControlStates);
}

QLayout* ReportParamsPanel::MakeFields() {
    lstFields = MakeList("lstFields");
    cmdCheckAllItems = MakeListButton("cmdCheckAllItems", u"FiltersCheck"_s, u"Отметить все"_s);
    cmdUncheckAllItems =
        MakeListButton("cmdUncheckAllItems", u"FiltersUncheck"_s, u"Снять все отметки"_s);
    cmdFieldsMoveUp = MakeListButton("cmdFieldsMoveUp", u"MoveUp"_s, u"Наверх"_s);
    cmdFieldsMoveDown = MakeListButton("cmdFieldsMoveDown", u"MoveDown"_s, u"Вниз"_s);
    // The lambdas below copy this local structure, as it is gone by the time a button is clicked.
    const ListButtons arrows{.up = cmdFieldsMoveUp, .down = cmdFieldsMoveDown};
    connect(cmdCheckAllItems, &QPushButton::clicked, this,
            [this] { SelectAllListItems(*lstFields); });
    connect(cmdUncheckAllItems, &QPushButton::clicked, this,
            [this] { UnselectAllListItems(*lstFields); });
    connect(cmdFieldsMoveUp, &QPushButton::clicked, this,
            [=, this] { MoveListItem(*lstFields, ListMove::Up, arrows); });
    connect(cmdFieldsMoveDown, &QPushButton::clicked, this,
            [=, this] { MoveListItem(*lstFields, ListMove::Down, arrows); });

    auto* buttons = new QWidget;
    auto* row = new QHBoxLayout(buttons);
    row->setContentsMargins({});
    row->setSpacing(0);
    for (QWidget* each : {cmdCheckAllItems, cmdUncheckAllItems, cmdFieldsMoveUp, cmdFieldsMoveDown})
        row->addWidget(each);
    // The grand totals heading in the next column gets the same height in the constructor.
    buttons->setFixedHeight(cmdCheckAllItems->height());
    return Headed(
        LabelFor(lstFields, u"Показывать поля:"_s, u"Поля, которые отображать в отчете"_s),
        lstFields, buttons);
}

QLayout* ReportParamsPanel::MakeGrouping() {
    cboGroup = Named<ComboBox>("cboGroup");
    lblGroup =
        LabelFor(cboGroup, u"Группировка по полю:"_s,
                 u"Поле, по которому группировать данные - то есть показывать повторяющиеся "
                 u"значения группового поля только один раз в самом начале. По каждой группе "
                 u"можно считать подитоги (суммы) по числовым полям."_s);
    chkGroupCount = MakeCheckBox("chkGroupCount", u"Количество в группе"_s,
                                 u"Считать общее количество записей в каждой группе и показывать "
                                 u"его справа от заголовка группы в скобках"_s);
    cboSort = Named<ComboBox>("cboSort");
    lblSort =
        LabelFor(cboSort, u"Сортировка по полю:"_s,
                 u"Поле, по которому сортировать данные таблицы. Второе поле для сортировки - "
                 u"всегда следующее. Если задана группировка, то сортировка будет "
                 u"производиться после группировки (то есть внутри группы)"_s);
    chkDesc = MakeCheckBox(
        "chkDesc", u"Обратный порядок"_s,
        u"Использовать обратный порядок сортировки Z-a Я-а 9-0 (а не прямой порядок A-z А-я 0-9)"_s);
    lstSubtotals = MakeList("lstSubtotals");
    lblSubtotals = LabelFor(lstSubtotals, u"Подитоги группы по полям:"_s,
                            u"Числовые поля для подсчета подитогов (суммы) по каждой группе"_s);

    auto* cells = new QGridLayout;
    cells->setVerticalSpacing(2);
    cells->setHorizontalSpacing(6);
    cells->addWidget(lblGroup, 0, 0);
    cells->addWidget(lblSort, 0, 1);
    cells->addWidget(cboGroup, 1, 0);
    cells->addWidget(cboSort, 1, 1);
    cells->addWidget(chkGroupCount, 2, 0);
    cells->addWidget(chkDesc, 2, 1);
    cells->addWidget(lblSubtotals, 3, 0, 1, 2);
    cells->addWidget(lstSubtotals, 4, 0, 1, 2);
    // Only the row of the subtotals list takes spare height; the boxes and options above it keep
    // theirs.
    cells->setRowStretch(4, 1);
    return cells;
}

QLayout* ReportParamsPanel::MakeCharts() {
    lstChartFields = MakeList("lstChartFields");
    chkChartAtFirst = MakeCheckBox("chkChartAtFirst", u"График в начале отчета"_s,
                                   u"Показать график в начале отчета перед данными"_s);
    chkChartAtEnd = MakeCheckBox("chkChartAtEnd", u"График в конце отчета"_s,
                                 u"Показать график в конце отчета после данных"_s);
    chkChartBySubtotals =
        MakeCheckBox("chkChartBySubtotals", u"График по подитогам группы"_s,
                     u"Построить и показать график по итоговым значениям каждой группы"_s);
    chkPrintFilters =
        MakeCheckBox("chkPrintFilters", u"Фильтры в начале отчета"_s,
                     u"Показать заданные ниже фильтры в начале отчета перед данными"_s);

    auto* rows = new QVBoxLayout;
    rows->setSpacing(2);
    rows->addWidget(LabelFor(lstChartFields, u"Построить график по полю:"_s,
                             u"Числовые поля для построения графика"_s));
    // The list grows with the window, while the options below it keep their height.
    rows->addWidget(lstChartFields, 1);
    for (QWidget* each : {chkChartAtFirst, chkChartAtEnd, chkChartBySubtotals, chkPrintFilters})
        rows->addWidget(each);
    return rows;
}

void ReportParamsPanel::Show(const ReportDefinition& report, const ReportFieldList& source) {
    // An ORDER BY of the SQL text takes the place of the sort field. With "select a from t order
    // by a" the sort box shows its empty entry and UpdateControlStates disables it, which also
    // takes the tick off the descending option.
    m_sqlHasOrder = report.sourceIsSql &&
                    !SplitSelectClauses(NullLeftoverFilterMarkers(report.sql)).orderBy.isEmpty();
    const QStringList captions = OfferedCaptions(report, source);
    ShowCaption(*cboGroup, captions, report.group);
    ShowCaption(*cboSort, captions, m_sqlHasOrder ? QString() : report.sort);
    ShowChoices(*lstFields, report.fields, source);
    ShowChoices(*lstSubtotals, report.subtotals, source);
    ShowChoices(*lstGrandTotals, report.grandTotals, source);
    ShowChoices(*lstChartFields, report.chartFields, source);
    chkGroupCount->setChecked(report.groupCount);
    chkDesc->setChecked(report.descending);
    // A chart of hidden fields only must not keep the user from the rest of the report.
    const bool isChartHidden =
        !report.chartFields.Checked().isEmpty() && lstChartFields->Text().isEmpty();
    // If the report has one ticked chart field and that field is hidden, Checked() returns a
    // caption while the list shows no tick, so both places for the chart are turned off whatever
    // was stored.
    chkChartAtFirst->setChecked(report.chartAtFirst && !isChartHidden);
    chkChartAtEnd->setChecked(report.chartAtEnd && !isChartHidden);
    chkChartBySubtotals->setChecked(report.chartBySubtotals);
    chkPrintFilters->setChecked(report.printFilters);
    m_filters->Show(report, source);
    // Comes last, because it reads the boxes and ticks set above. A stored group count without a
    // group, for example, loses its tick here.
    UpdateControlStates();
}

// Carries over only the field ticks and the chart at the beginning. Ticks are added and never
// taken away, so fields that the user ticked stay as they are.
void ReportParamsPanel::ShowPreparedRun(const ReportDefinition& report) {
    for (const QString& caption : report.fields.Checked())
        lstFields->SetTicked(FindListItem(*lstFields, caption), true);
    chkChartAtFirst->setChecked(report.chartAtFirst);
}

bool ReportParamsPanel::Commit() {
    return m_filters->Commit();
}

// Replaces only what this panel shows and leaves the title, output and template alone, so the same
// report can also be passed to the other panels. The empty entry of a box is read as no group or
// no sort field.
void ReportParamsPanel::ReadInto(ReportDefinition& report) const {
    report.fields = ChoicesOf(*lstFields);
    report.group = cboGroup->Text();
    report.groupCount = chkGroupCount->isChecked();
    report.sort = cboSort->Text();
    report.descending = chkDesc->isChecked();
    report.subtotals = ChoicesOf(*lstSubtotals);
    report.grandTotals = ChoicesOf(*lstGrandTotals);
    report.chartFields = ChoicesOf(*lstChartFields);
    report.chartAtFirst = chkChartAtFirst->isChecked();
    report.chartAtEnd = chkChartAtEnd->isChecked();
    report.chartBySubtotals = chkChartBySubtotals->isChecked();
    report.printFilters = chkPrintFilters->isChecked();
    report.filters = m_filters->Rows();
}

void ReportParamsPanel::UpdateControlStates() {
    const bool hasFields = lstFields->count() > 0;
    const bool isGrouped = !cboGroup->Text().isEmpty();
    SetEnabled({cmdCheckAllItems, cmdUncheckAllItems, lblGroup, cboGroup}, hasFields);
    SetEnabled({lblSort, cboSort}, hasFields && !m_sqlHasOrder);
    // The subtotals keep their ticks while the list is disabled, so they are there again once a
    // group is chosen. The options below differ: they are unticked and stay so when they become
    // available again.
    SetEnabled({lblSubtotals, lstSubtotals}, isGrouped);
    EnableOption(*chkGroupCount, isGrouped);
    EnableOption(*chkDesc, !cboSort->Text().isEmpty());
    // Needs at least one ticked subtotal, as the chart is drawn from these sums.
    EnableOption(*chkChartBySubtotals, !lstSubtotals->Text().isEmpty());
    UpdateListButtons(*lstFields, {.up = cmdFieldsMoveUp, .down = cmdFieldsMoveDown});
}

/// The group's heading shows the value, so a column would only repeat it.
void ReportParamsPanel::HideGroupColumn() {
    // Only the tick goes, not the entry, so the user can still show the column. Choosing another
    // group later doesn't tick the earlier field again.
    lstFields->SetTicked(FindListItem(*lstFields, cboGroup->Text()), false);
}
