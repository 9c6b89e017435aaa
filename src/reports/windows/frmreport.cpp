/*
 * Runs the designer window, in which a report is set up, saved and shown. Three panels hold the
 * inputs, and a report definition is gathered from them anew whenever one is needed. `m_source`
 * remembers the source to which the lists on screen belong. Saving and running first commit the
 * open filter cell, then let the lists follow an edited source, and only then read the definition
 * that they use. Errors that the user can put right move the focus to the control concerned.
 */
#include "reports/windows/frmreport.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "db/users/rights.h"
#include "reports/model/reportstorage.h"
#include "reports/windows/reportpanel.h"
#include "reports/windows/reportparamspanel.h"
#include "reports/windows/reportsourcepanel.h"
#include "reports/writers/reportrun.h"
#include "ui/controls/find.h"
#include "ui/controls/listbox.h"
#include "ui/controls/scrollpane.h"
#include "ui/controls/value.h"
#include "ui/forms/dialogparts.h"
#include "ui/windows/formposition.h"
#include "ui/windows/loadedwindows.h"
#include "util/messages.h"

#include <QBoxLayout>
#include <QGuiApplication>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

using Cause = ReportError::Cause;

/// Shows what `work` throws. Returns the cause when it is one that the user can put right.
std::optional<Cause> ShowFailureOf(const QString& place, const std::function<void()>& work) {
    // Other exceptions are shown together with the place and give no cause, so the focus stays
    // where it is.
    try {
        work();
    } catch (const ReportError& error) {
        error.Show();
        return error.GetCause();
    } catch (const std::exception& error) {
        Messages::Installed().ShowErrorMessage(u"frmReport."_s + place, error);
    }
    return {};
}

bool ConfirmSaving() {
    QString question = u"Сохранить настройки данного отчета?"_s;
    if (CDb::Instance().Multiuser())
        question += u" Это повлияет на всех пользователей."_s;
    return Messages::Installed().AskYesNo(question, u"Подтверждение"_s);
}

}  // namespace

void frmReport::FormOpen(QWidget* owner, const QString& reportName) {
    // A report has one window at most, and asking again brings up the open one. An empty name
    // matches an open window for a new report in the same way.
    for (AppWindow* window : LoadedWindows()) {
        auto* designer = qobject_cast<frmReport*>(window);
        if (designer && designer->m_reportName == reportName)
            return designer->Open();
    }
    ShowFailureOf(u"FormOpen"_s, [&] {
        const bool isNew = reportName.isEmpty();
        // If loading fails here, the error is shown and no window is made.
        const ReportDefinition report = isNew ? ReportDefinition() : LoadReport(reportName);
        auto* window = new frmReport(owner, reportName, report);
        window->Open();
        SetFocusSafe(window->findChild<QWidget*>(isNew ? u"txtReportTitle"_s : u"cmdShow"_s));
        if (isNew)
            return;
        // The source has a handler of its own, so the window stays open when it can't be read and
        // another one can be chosen.
        window->Handle(u"FormOpen"_s, [=] { window->ReadStoredSource(); });
        // People open a stored report to fill in its filters, which come last.
        window->findChild<QScrollArea*>()->ensureWidgetVisible(
            window->findChild<QWidget*>(u"grdFilters"_s));
    });
}

frmReport::frmReport(QWidget* owner, const QString& reportName, const ReportDefinition& report)
    : AppWindow(owner),
      m_reportName(reportName),
      picReport(new ReportPanel),
      picSource(new ReportSourcePanel),
      picParams(new ReportParamsPanel) {
    auto* inputs = new QVBoxLayout;
    inputs->setSpacing(4);
    inputs->addWidget(picReport);
    inputs->addWidget(picSource, 1);
    inputs->addWidget(picParams, 4);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(new ScrollPane(inputs), 1);
    rows->addLayout(MakeButtons());
    // The panel is only hidden. Definition still reads the source from it for everyone.
    picSource->setVisible(IsAdministrator());
    // The controls are looked up by name among the window's children, so this must wait until the
    // layouts hold them all.
    SetTabOrder();

    ShowTitle(report.title);
    picReport->Show(report);
    picSource->Show(report);
    // The columns are not read yet. ReadStoredSource shows the lists again with them.
    picParams->Show(report, {});
    // Taken back from the panels and not from `report`, so that later comparisons set like against
    // like.
    m_source = ReportSource::Of(Definition());

    // The signals are connected after the panels are filled, so showing the stored report doesn't
    // start FollowSource.
    connect(picSource, &ReportSourcePanel::ViewChosen, this,
            [this] { Handle(u"cboView_Click"_s, [this] { FollowSource(); }); });
    // A text may be half typed. Saving and running tell what is wrong with it.
    connect(picSource, &ReportSourcePanel::SourceEdited, this,
            [this] { Step([this] { FollowSource(); }); });
    SetFormMinSize(8100, 0);
    LoadFormPosition(*this, {.defaultWidth = 11400, .defaultHeight = 10200});
}

QLayout* frmReport::MakeButtons() {
    auto* cmdSave = Named<QPushButton>("cmdSave", IsNew() ? u"Добавить"_s : u"Сохранить"_s);
    auto* cmdShow = Named<QPushButton>("cmdShow", u"Показать"_s);
    auto* cmdCancel = Named<QPushButton>("cmdCancel", u"Закрыть"_s);
    SetBold(IsNew() ? cmdSave : cmdShow);
    if (!IsNew() && !IsAdministrator())
        cmdSave->hide();
    // A filter cell that would be refused must not keep the user from leaving.
    cmdCancel->setFocusPolicy(Qt::TabFocus);
    connect(cmdSave, &QPushButton::clicked, this,
            [this] { Handle(u"cmdSave_Click"_s, [this] { Save(); }); });
    connect(cmdShow, &QPushButton::clicked, this, [this] {
        // The key is read at the click. During the run, messages may appear and the key may have
        // been let go.
        const bool showSql = QGuiApplication::keyboardModifiers().testFlag(Qt::ShiftModifier);
        Handle(u"cmdShow_Click"_s, [=, this] { Run(showSql); });
    });
    connect(cmdCancel, &QPushButton::clicked, this, &frmReport::Unload);

    auto* row = new QHBoxLayout;
    row->setSpacing(6);
    row->addStretch();
    // The bold button comes first: adding for a new report, showing for a stored one. SetTabOrder
    // places the two in the same order.
    row->addWidget(IsNew() ? cmdSave : cmdShow);
    row->addWidget(IsNew() ? cmdShow : cmdSave);
    row->addWidget(cmdCancel);
    return row;
}

void frmReport::SetTabOrder() {
    // Each name must be that of an existing control. A name that isn't found gives null and breaks
    // the chain on both sides of it.
    const QString names =
        u"txtReportTitle cboOutIn cmdStyles txtTemplate cmdChooseTemplateFile cmdOpenTemplate "
        u"cmdHtml optSourceView optSourceSql cboView txtSql lstFields cmdCheckAllItems "
        u"cmdUncheckAllItems cmdFieldsMoveUp cmdFieldsMoveDown cboGroup chkGroupCount cboSort "
        u"chkDesc lstSubtotals lstGrandTotals lstChartFields chkChartAtFirst chkChartAtEnd "
        u"chkChartBySubtotals chkPrintFilters grdFilters cmdFiltersAdd cmdFiltersDelete %1 "
        u"cmdCancel"_s.arg(IsNew() ? u"cmdSave cmdShow" : u"cmdShow cmdSave");
    QWidget* previous = nullptr;
    for (const QString& name : names.split(u' ')) {
        auto* control = findChild<QWidget*>(name);
        if (previous)
            setTabOrder(previous, control);
        previous = control;
    }
}

void frmReport::ShowTitle(const QString& title) {
    setWindowTitle(IsNew() ? u"Добавление нового отчета"_s : u"Отчет \"%1\""_s.arg(title));
}

// Starts from an empty definition, so whatever no panel writes has its default value. A filter
// cell still being edited has to be committed before.
ReportDefinition frmReport::Definition() const {
    ReportDefinition report;
    picReport->ReadInto(report);
    picSource->ReadInto(report);
    picParams->ReadInto(report);
    return report;
}

void frmReport::ReadStoredSource() {
    // An empty source is reported in its own words before the database is asked.
    if (m_source.text.isEmpty())
        throw ReportError(
            Cause::Source,
            u"Не задан источник данных для отчета - %1. Проверьте источник данных!"_s.arg(
                m_source.isSql ? u"выражение SQL" : u"представление или таблица"),
            u"Ошибка источника данных отчета"_s);
    ReportDefinition report = Definition();
    m_source.columns = ReportFieldList::For(report);
    // Markers decide how many filter rows there are, so the rows are fitted before they are shown.
    if (m_source.HasMarkers())
        FitFiltersToMarkers(report);
    picParams->Show(report, m_source.columns);
}

/// Fits the lists to the source when it has changed. When it can't be read, they stay.
void frmReport::FollowSource() {
    ReportSource source = ReportSource::Of(Definition());
    // The commit is tried last, so an open filter cell is left alone as long as the source is the
    // same. If the cell is refused, the lists wait for the next call.
    if (source.text.isEmpty() || source.IsSameAs(m_source) || !picParams->Commit())
        return;
    // Read again, because the commit may have changed the filter rows.
    ReportDefinition report = Definition();
    // A failure here leaves `m_source` as it was, so the next call sees the change again and
    // retries.
    source.columns = ReportFieldList::For(report);
    FollowSourceChange(report, m_source, source);
    // The old source is needed until the choices have been fitted, so it is replaced only now.
    m_source = std::move(source);
    picParams->Show(report, m_source.columns);
}

void frmReport::Save() {
    if (!picParams->Commit())
        return;
    // FollowSource passes over an empty source in silence. The check comes first so that a missing
    // title or source is reported.
    CheckReportForSaving(Definition());
    FollowSource();
    // FollowSource may have altered the lists and filters, so the definition checked above is out
    // of date.
    const ReportDefinition report = Definition();
    if (IsNew()) {
        SaveNewReport(report);
        Unload();
    } else if (ConfirmSaving()) {
        SaveReport(m_reportName, report);
        ShowTitle(report.title);
    } else {
        // After a refusal nothing is stored, so the menu and the notice are skipped as well.
        return;
    }
    // The title may be new or changed, and the menu lists reports by it.
    Host::Installed().RefreshReportsMenu();
    Messages::Installed().ShowNotice(
        IsNew() ? u"Отчет успешно добавлен"_s : u"Настройки отчета сохранены"_s, 3);
}

void frmReport::Run(bool showSql) {
    if (!picParams->Commit())
        return;
    // The report reads from the database, so an edit still open in a grid would be missing from
    // it.
    if (!Host::Installed().CommitAllGrids()) {
        // The reason stands below the cell, where this window may cover it.
        return Messages::Installed().ShowMessage(
            u"Запись, которую вы правите в таблице, нельзя сохранить. Исправьте её или отмените "
            u"правку клавишей Esc и покажите отчет снова."_s,
            Messages::Icon::Warning);
    }
    // Must come before the definition is read, or the run would use lists of the previous source.
    FollowSource();
    ReportDefinition report = Definition();
    PrepareReportRun(report, IsNew());
    // The panel shows the prepared definition before the run starts, so it is on screen even if
    // the run fails.
    picParams->ShowPreparedRun(report);
    RunReport(report, showSql);
}

// `place` names the action in the error message. The focus moves only when ShowFailureOf returns a
// cause.
void frmReport::Handle(const QString& place, const std::function<void()>& work) {
    if (const std::optional<Cause> cause = ShowFailureOf(place, work))
        FocusCause(*cause);
}

void frmReport::FocusCause(Cause cause) {
    switch (cause) {
        case Cause::Title:
            return SetFocusSafe(findChild<QWidget*>(u"txtReportTitle"_s));
        case Cause::Source:
            return SetFocusSafe(picSource->SourceBox());
        case Cause::Fields:
            return SetFocusSafe(findChild<QWidget*>(u"lstFields"_s));
        case Cause::Filters:
            return SetFocusSafe(findChild<QWidget*>(u"grdFilters"_s));
        case Cause::Template:
            return SetFocusSafe(findChild<QWidget*>(u"txtTemplate"_s));
        case Cause::ChartFields:
            auto* list = findChild<ListBox*>(u"lstChartFields"_s);
            // Selecting the first entry gives the keyboard a place to start from in the list.
            list->SetListIndex(0);
            return SetFocusSafe(list);
    }
}

bool frmReport::KeyDown(QKeyEvent& event) {
    if (event.key() != Qt::Key_F11)
        return false;
    // F11 does the same as the show button with Shift. A held key runs the report once, and its
    // repeats are swallowed by the return below.
    if (!event.isAutoRepeat())
        Handle(u"cmdShow_Click"_s, [this] { Run(true); });
    return true;
}

// Stores the position that the constructor loads the next time.
void frmReport::Unloading() {
    SaveFormPosition(*this);
}
