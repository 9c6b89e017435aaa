/*
 * Lets the user say what a report reads from: a table or view picked in a combo box, or an SQL
 * text typed in a memo box. Show copies a report definition into the controls and ReadInto copies
 * them back, with both texts kept whichever kind is chosen. The SQL radio button holds the choice:
 * it decides which box is visible and which one SourceBox returns. Changes by the user leave the
 * panel as signals, from the radio buttons, the list and an event filter that sees a box lose
 * focus.
 */
#include "reports/windows/reportsourcepanel.h"

#include "db/tables/tables.h"
#include "ui/boxes/frmtip.h"
#include "ui/controls/find.h"
#include "ui/controls/memobox.h"
#include "ui/controls/namebox.h"
#include "ui/controls/value.h"
#include "ui/forms/dialogparts.h"

#include <QBoxLayout>
#include <QFocusEvent>
#include <QLabel>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

Tip SqlExamples(QPoint place) {
    return {.place = place,
            .text =
                u"\n• SELECT * FROM tblTable WHERE SomeType = 'Type1'\n\n"
                u"• SELECT ClientCalc, SUM(InvoiceAmount) AS Total FROM qdfInvoices WHERE "
                u"InvoiceDate >= #2001-12-31# GROUP BY ClientCalc\n\n"
                u"• SELECT UserName, SUM(Amount) AS [Сумма сделок], COUNT(ID) AS [Количество "
                u"сделок] FROM qdfContracts GROUP BY UserName ORDER BY 2 DESC\n\n"
                u"• SELECT a.*, b.[Field] FROM [tblTable1] a INNER JOIN [tblTable2] b ON "
                u"b.[ClientID] = a.[ID] ORDER BY b.[Field]\n\n"_s,
            .header = u"ПРИМЕРЫ ВЫРАЖЕНИЙ SQL:"_s,
            .footer = u"Описание SQL-запросов можно найти в справке MS Access"_s,
            .size = {600, 320}};
}

}  // namespace

ReportSourcePanel::ReportSourcePanel() : QGroupBox(u"Источник данных"_s) {
    setObjectName("picSource");
    MakeControls();
    auto* kinds = new QHBoxLayout;
    kinds->setSpacing(12);
    kinds->addWidget(optSourceView);
    kinds->addWidget(optSourceSql);
    kinds->addStretch();
    kinds->addWidget(lblSqlTip);
    auto* rows = new QVBoxLayout(this);
    rows->setSpacing(2);
    rows->addLayout(kinds);
    rows->addWidget(cboView);
    rows->addWidget(txtSql, 1);

    // Watching one button is enough: radio buttons with the same parent exclude each other, so the
    // SQL button toggles on a switch in either direction, also when Show makes it.
    connect(optSourceSql, &QRadioButton::toggled, this, &ReportSourcePanel::ShowSourceBox);
    for (const QRadioButton* kind : {optSourceView, optSourceSql}) {
        // Unlike toggled, clicked is not sent by setChecked, so Show does not count as an edit. It
        // comes after toggled, so the box that gets the focus here is already visible.
        connect(kind, &QRadioButton::clicked, this, [this] {
            SetFocusSafe(SourceBox());
            Q_EMIT SourceEdited();
        });
    }
    connect(cboView, &QComboBox::activated, this, &ReportSourcePanel::ViewChosen);
    cboView->installEventFilter(this);
    txtSql->installEventFilter(this);
    // No toggled signal has come yet, so the first state is set by hand. While the SQL button is
    // unchecked, the list of views shows.
    ShowSourceBox();
}

void ReportSourcePanel::MakeControls() {
    optSourceView = Named<QRadioButton>("optSourceView", u"представление или таблица"_s);
    SetTip(optSourceView,
           u"Источником данных может быть любая существующая таблица или представление в базе "
           u"данных"_s);
    optSourceSql = Named<QRadioButton>("optSourceSql", u"выражение SQL"_s);
    SetTip(optSourceSql,
           u"Источником данных может быть произвольное выражение SQL вида \"SELECT список_полей "
           u"FROM имя_таблицы WHERE выражение ORDER BY поля_сортировки\" или другого вида, которое "
           u"формирует представление \"на лету\""_s);
    cboView = Named<NameBox>("cboView");
    SetTip(cboView, u"Список представлений и таблиц базы данных"_s);
    cboView->setMaxVisibleItems(20);
    Offer(cboView, QStringList{QString()} +
                       GetTablesCollection({}, TableItem::CaptionAndName, {u"tblSettings"_s}));
    txtSql = Named<MemoBox>("txtSql");
    txtSql->setMinimumHeight(4 * txtSql->fontMetrics().lineSpacing());
    // The size hint is ignored vertically, so the box takes the height that the layout has left,
    // but not less than the four text lines set above.
    txtSql->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
    lblSqlTip = LinkLabel("lblSqlTip", u"примеры"_s,
                          [this](QPoint place) { frmTip::Show(*this, SqlExamples(place)); });
}

void ReportSourcePanel::Show(const ReportDefinition& report) {
    (report.sourceIsSql ? optSourceSql : optSourceView)->setChecked(true);
    cboView->SetText(report.view);
    txtSql->SetText(report.sql);
}

void ReportSourcePanel::ReadInto(ReportDefinition& report) const {
    report.sourceIsSql = optSourceSql->isChecked();
    report.view = cboView->Item();
    report.sql = txtSql->Text();
}

QWidget* ReportSourcePanel::SourceBox() const {
    // The two boxes are pointers to different classes, so one is cast to give the conditional a
    // common type.
    return optSourceSql->isChecked() ? static_cast<QWidget*>(txtSql) : cboView;
}

void ReportSourcePanel::ShowSourceBox() {
    const bool isSql = optSourceSql->isChecked();
    cboView->setVisible(!isSql);
    txtSql->setVisible(isSql);
    lblSqlTip->setVisible(isSql);
    // Only an SQL text takes a share of a growing window.
    setSizePolicy(QSizePolicy::Preferred, isSql ? QSizePolicy::Preferred : QSizePolicy::Fixed);
}

// Returns false on each path, so the watched boxes still handle their own events. The cast below
// is valid only because other event types have already left.
bool ReportSourcePanel::eventFilter(QObject*, QEvent* event) {
    if (event->type() != QEvent::FocusOut)
        return false;
    // A list that opens or a look into another window does not end the typing.
    const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
    // The visibility asked for is the panel's, not the box's: focus lost while the panel itself is
    // hidden reports no edit.
    if (reason != Qt::PopupFocusReason && reason != Qt::ActiveWindowFocusReason && isVisible())
        Q_EMIT SourceEdited();
    return false;
}
