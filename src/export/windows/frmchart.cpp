/*
 * Shows the ticked numeric fields of a table as a chart that can be printed or sent to Excel.
 * `FormOpen` takes the rows from the grid once, and the window then works from its own `m_rows`.
 * `BuildChart` reads the values into `m_chart`, and `ApplyOptions` adds the look and repaints. The
 * canvas, the printing and the export all start from that one `m_chart`. When the window is
 * activated, a mark of the database's state decides whether the rows must be read again. The
 * choices are stored per table on unloading.
 */
#include "export/windows/frmchart.h"

#include "db/cdb.h"
#include "db/documentjob.h"
#include "export/writers/chartoutput.h"
#include "export/writers/chartpainter.h"
#include "grid/table/mygrid.h"
#include "grid/table/rowsourceof.h"
#include "ui/boxes/printdialog.h"
#include "ui/controls/find.h"
#include "ui/controls/listbox.h"
#include "ui/controls/lists.h"
#include "ui/looks/drawnicon.h"
#include "ui/looks/icons.h"
#include "ui/looks/twips.h"
#include "ui/windows/formposition.h"
#include "ui/windows/loadedwindows.h"
#include "util/files/tempfiles.h"
#include "util/messages.h"

#include <QBoxLayout>
#include <QButtonGroup>
#include <QCheckBox>
#include <QDateTime>
#include <QGuiApplication>
#include <QLabel>
#include <QPainter>
#include <QPrinter>
#include <QPushButton>
#include <QScreen>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace {

class ChartCanvas : public QWidget {
public:
    explicit ChartCanvas(const ChartData& chart) : m_chart(chart) { setMinimumHeight(160); }

private:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        PaintChart(painter, rect(), m_chart);
        // With no series the text asks for fields to be ticked, and with series but no records it
        // says that the table is empty.
        if (m_chart.RecordCount() > 0)
            return;
        painter.setPen(Qt::darkGray);
        painter.drawText(rect(), Qt::AlignCenter,
                         m_chart.series.empty() ? u"Отметьте числовые поля для графика"_s
                                                : u"В таблице нет записей"_s);
    }

    // A reference to the window's `m_chart`, so a changed chart needs only an `update` to be
    // shown. The window must outlive the painting.
    const ChartData& m_chart;
};

/// The icon theme has no picture of steps.
QIcon StepsIcon() {
    return DrawnIcon([](QPainter& painter, const QRect& place) {
        // The points lie on a field of 22 by 22 units that is scaled to the place. In a place 44
        // pixels wide and high the corner at 3, 19 lands at 6, 38 from its top left.
        const QPolygonF steps(
            {{3, 19}, {3, 13}, {8, 13}, {8, 4}, {14, 4}, {14, 9}, {19, 9}, {19, 19}});
        painter.setPen(QGuiApplication::palette().color(QPalette::ButtonText));
        painter.drawPolygon(QTransform::fromScale(place.width() / 22.0, place.height() / 22.0)
                                .map(steps)
                                .translated(place.topLeft()));
    });
}

QToolButton* MakeToggle(const char* name, const QString& tip) {
    auto* button = Named<QToolButton>(name);
    button->setCheckable(true);
    button->setToolTip(tip);
    button->setAccessibleName(tip);
    button->setIconSize({22, 22});
    button->setMinimumSize(32, 32);
    return button;
}

}  // namespace

// Without rows it returns before closing anything, so a chart that is already open stays. The
// chart is built before `Open`, so that the window first appears with its data.
void frmChart::FormOpen(MyGrid& grid) {
    const std::optional<RowSource> rows = RowSourceOf(grid);
    if (!rows)
        return;
    CloseFormByName(u"frmChart"_s);
    QWidget* main = FindWindow(u"frmMain"_s);
    // A modal window blocks input to windows that are not its children. So a chart opened from a
    // modal grid must belong to the grid's window and not to the main one.
    auto* window = new frmChart(main && !grid.window()->isModal() ? main : grid.window(), *rows);
    window->BuildChart();
    window->Open();
}

// `m_readAt` is taken before `BuildChart` first reads the values. A write that comes in between is
// then noticed at the next activation and not missed.
frmChart::frmChart(QWidget* owner, const RowSource& rows)
    : AppWindow(owner), m_rows(rows), m_readAt(CurrentMark()), m_columns(ChartableColumns(rows)) {
    setWindowTitle(u"График"_s);
    setWindowIcon(GetIcon(u"Chart"_s));
    chrChart = Named<ChartCanvas>("chrChart", m_chart);
    auto* picDown = Named<QWidget>("picDown");
    auto* controls = new QHBoxLayout(picDown);
    controls->setSpacing(12);
    controls->addLayout(MakeFields());
    controls->addLayout(MakeOptions());
    controls->addStretch(1);
    controls->addLayout(MakeButtons());
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(chrChart, 1);
    layout->addWidget(picDown);

    // The settings are restored before the signals are connected. Otherwise each restored tick
    // would read the table again, while `FormOpen` builds the chart once anyway.
    LoadChartSettings();
    connect(lstFields, &ListBox::ItemCheck, this, &frmChart::BuildChart);
    connect(chkRowLabels, &QAbstractButton::toggled, this, &frmChart::BuildChart);
    // The signal comes both for the button that goes up and for the one that goes down, so one
    // choice calls `ApplyOptions` twice. That costs little, as it reads no rows.
    connect(optCharType, &QButtonGroup::idToggled, this, &frmChart::ApplyOptions);
    for (QAbstractButton* option : {chk3D, chkShowTitle, chkShowLegend})
        connect(option, &QAbstractButton::toggled, this, &frmChart::ApplyOptions);

    // The default size is eight tenths of the screen's width and six tenths of its height. A
    // screen of 20000 by 12000 twips gives 16000 by 7200.
    const QSize room = ToTwips(screen()->size());
    LoadFormPosition(
        *this, {.defaultWidth = room.width() * 8 / 10, .defaultHeight = room.height() * 6 / 10});
    lstFields->setFocus();
}

QLayout* frmChart::MakeFields() {
    auto* label =
        Named<QLabel>("lblFields", u"Числовые поля таблицы \"%1\":"_s.arg(m_rows.Caption()));
    // Plain text keeps Qt from taking characters in the table's caption for markup.
    label->setTextFormat(Qt::PlainText);
    label->setToolTip(u"График строится только по числовым полям"_s);
    lstFields = Named<ListBox>("lstFields");
    lstFields->setAccessibleName(u"Числовые поля"_s);
    // The list's own height is ignored in the layout, so a table with many fields does not make
    // the lower panel taller at the chart's expense.
    lstFields->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Ignored);
    QList<ListEntry> entries;
    for (const SourceColumn& column : m_columns)
        entries += {.text = column.caption};
    lstFields->SetEntries(entries);

    auto* fields = new QVBoxLayout;
    fields->setSpacing(3);
    fields->addWidget(label);
    fields->addWidget(lstFields, 1);
    return fields;
}

QLayout* frmChart::MakeOptions() {
    // In the order of `ChartData::Kind`.
    const std::pair<QString, QIcon> kinds[] = {
        {u"Столбцы"_s, QIcon::fromTheme(u"office-chart-bar"_s)},
        {u"Линии"_s, QIcon::fromTheme(u"office-chart-line"_s)},
        {u"Области"_s, QIcon::fromTheme(u"office-chart-area"_s)},
        {u"Ступени"_s, StepsIcon()},
        {u"Круговая диаграмма"_s, QIcon::fromTheme(u"office-chart-pie"_s)}};
    auto* buttons = new QHBoxLayout;
    buttons->setSpacing(1);
    optCharType = new QButtonGroup(this);
    // The position in `kinds` becomes the button's id, which `ApplyOptions` casts to
    // `ChartData::Kind` and `SaveChartSettings` stores. A new order here would change the meaning
    // of stored settings too. The first button starts checked, so that `checkedId` does not return
    // -1.
    for (int id = 0; const auto& [tip, icon] : kinds) {
        QToolButton* button = MakeToggle("optCharType", tip);
        button->setIcon(icon);
        button->setChecked(id == 0);
        optCharType->addButton(button, id++);
        buttons->addWidget(button);
    }
    chk3D = MakeToggle("chk3D", u"Объемный график"_s);
    chk3D->setText(u"3D"_s);
    buttons->addSpacing(10);
    buttons->addWidget(chk3D);

    chkShowTitle = Named<QCheckBox>("chkShowTitle", u"Показывать заголовок"_s);
    chkShowLegend = Named<QCheckBox>("chkShowLegend", u"Показывать легенду"_s);
    chkRowLabels = Named<QCheckBox>("chkRowLabels", u"Показывать подписи"_s);
    chkShowTitle->setChecked(true);
    chkShowLegend->setChecked(true);
    auto* options = new QVBoxLayout;
    options->setSpacing(4);
    options->addLayout(buttons);
    for (QAbstractButton* box : {chkShowTitle, chkShowLegend, chkRowLabels})
        options->addWidget(box);
    return options;
}

QLayout* frmChart::MakeButtons() {
    cmdExcel = Named<QPushButton>("cmdExcel", u"График в Excel"_s);
    cmdExcel->setToolTip(u"Экспорт графика в Microsoft Excel"_s);
    cmdPrint = Named<QPushButton>("cmdPrint", u"Печать"_s);
    auto* cmdClose = Named<QPushButton>("cmdClose", u"Закрыть"_s);
    SetCancelButton(cmdClose);
    connect(cmdExcel, &QPushButton::clicked, this, &frmChart::ExportChartToExel);
    connect(cmdPrint, &QPushButton::clicked, this, &frmChart::Print);
    connect(cmdClose, &QPushButton::clicked, this, &frmChart::Unload);

    auto* buttons = new QVBoxLayout;
    buttons->setSpacing(6);
    for (QPushButton* button : {cmdExcel, cmdPrint, cmdClose})
        buttons->addWidget(button);
    return buttons;
}

// The settings.

QString frmChart::SettingKey(const QString& control) const {
    // The key begins with the table, so each table keeps its own fields and options.
    return m_rows.Table() + u".frmChart."_s + control;
}

// Without stored fields it ticks the one that `GetGridNumericColumns` proposes, asked for by
// caption because the list's entries are captions. A missing kind converts to 0, the first button.
// An id that no button has gives null and leaves the choice as it was.
void frmChart::LoadChartSettings() {
    SelectListItemsFromText(
        *lstFields, GetRegSetting(SettingKey(u"lstFields"_s), GetGridNumericColumns(m_rows, true)),
        {.separator = u";"_s});
    if (auto* kind = optCharType->button(GetRegSetting(SettingKey(u"optCharType"_s)).toInt()))
        kind->setChecked(true);
    for (QAbstractButton* option : {chk3D, chkShowTitle, chkShowLegend, chkRowLabels}) {
        // An empty setting keeps the state given in `MakeOptions`. Of the stored texts, only "0"
        // switches an option off.
        if (const QString stored = GetRegSetting(SettingKey(option->objectName()));
            !stored.isEmpty())
            option->setChecked(stored != u"0");
    }
}

void frmChart::SaveChartSettings() const {
    SaveRegSetting(SettingKey(u"lstFields"_s), GetSelectedListFields(*lstFields, u";"_s));
    SaveRegSetting(SettingKey(u"optCharType"_s), QString::number(optCharType->checkedId()));
    // The object names serve as keys, so renaming a control loses what was stored for it.
    for (const QAbstractButton* option : {chk3D, chkShowTitle, chkShowLegend, chkRowLabels})
        SaveRegSetting(SettingKey(option->objectName()), option->isChecked() ? u"1"_s : u"0"_s);
}

void frmChart::Unloading() {
    SaveFormPosition(*this);
    SaveChartSettings();
}

// The chart.

frmChart::DataMark frmChart::CurrentMark() {
    Connection& connection = CDb::Instance().Con();
    return {connection.DataVersion(), connection.Changes()};
}

void frmChart::Activate() {
    try {
        const DataMark now = CurrentMark();
        // The new mark is stored and the old one compared in one step. Storing it before the rows
        // are reread means that a later write still differs from it.
        if (std::exchange(m_readAt, now) == now)
            return;
    } catch (const std::exception& error) {
        // When the mark cannot be read, the chart stays as it was.
        return Messages::Installed().ShowErrorMessage(u"frmChart.Activate"_s, error,
                                                      {.quiet = true});
    }
    m_rows = m_rows.Reread();
    BuildChart();
}

// The values are gathered in a local chart, so a job that fails halfway leaves no half-filled
// series in `m_chart`. It gets an empty chart then, which also disables export and printing.
void frmChart::BuildChart() {
    ChartData chart;
    const bool read = RunDocumentJob(u"frmChart.BuildChart"_s, [&] {
        Messages::Installed().ShowStatus(u"Строим график..."_s);
        // The labels come from the last ticked field only. With fields 0 and 2 ticked, both become
        // series and field 2 gives the labels.
        const SourceColumn* last = nullptr;
        for (int i = 0; i < std::ssize(m_columns); ++i) {
            if (!lstFields->Ticked(i))
                continue;
            last = &m_columns[i];
            chart.series.push_back(ReadChartSeries(m_rows, *last));
        }
        if (last && chkRowLabels->isChecked())
            chart.labels = ReadChartLabels(m_rows, *last);
    });
    m_chart = read ? std::move(chart) : ChartData();
    cmdExcel->setEnabled(m_chart.RecordCount() > 0);
    cmdPrint->setEnabled(m_chart.RecordCount() > 0);
    // This must come last, because the chart just moved in has no title, kind or other options set
    // from the controls yet.
    ApplyOptions();
}

void frmChart::ApplyOptions() {
    // A chart without series gets no title even when the box is ticked.
    const bool titled = chkShowTitle->isChecked() && !m_chart.series.empty();
    m_chart.title = titled ? m_rows.Caption() : QString();
    m_chart.kind = ChartData::Kind(optCharType->checkedId());
    m_chart.deep = chk3D->isChecked();
    m_chart.legend = chkShowLegend->isChecked();
    chrChart->update();
}

void frmChart::Print() {
    QPrinter printer(QPrinter::HighResolution);
    printer.setDocName(m_rows.Caption());
    printer.setPageSize(QPageSize(QPageSize::A4));
    printer.setPageOrientation(QPageLayout::Landscape);
    if (!ChoosePrinter(printer, this))
        return;
    bool printed = false;
    const bool read = RunDocumentJob(u"frmChart.Print"_s, [&] {
        Messages::Installed().ShowStatus(u"Печатаем..."_s);
        // The names are read for the paper only, into a copy, so the chart on the screen stays
        // without them.
        ChartData chart = m_chart;
        chart.names = ReadChartNames(m_rows);
        printed = PrintChart(chart, printer);
    });
    if (printed)
        return;
    Messages::Installed().ShowStatus(u"График не напечатан"_s);
    // A job that failed changes only the status line here. The advice about the printer is for a
    // job that ran through while `PrintChart` returned false.
    if (read)
        Messages::Installed().ShowMessage(
            u"Не удалось напечатать график. Проверьте, принимает ли принтер задания."_s,
            Messages::Icon::Critical);
}

void frmChart::ExportChartToExel() {
    std::ignore = RunDocumentJob(u"frmChart.ExportChartToExel"_s, [this] {
        Messages::Installed().ShowStatus(u"Экспорт в Microsoft Excel..."_s);
        // A new name each time, since the workbook before may still be open.
        const QString time = QDateTime::currentDateTime().toString(u"yyyyMMdd_HHmmss");
        const OutputFile file = TempFile(u"temp_chart_%1.xlsx"_s.arg(time));
        // The workbook is saved before its path is opened. If saving throws, nothing is opened.
        SaveChartWorkbook(m_chart, file);
        OpenDocument(file.Path());
    });
}
