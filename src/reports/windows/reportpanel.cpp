/*
 * Edits a report's title, output, template file, styles and HTML template. Show copies them from a
 * report and ReadInto writes them back, leaving the report's other fields alone. The styles and
 * the HTML template have no control of their own: they live in two strings that are changed
 * through a message box. Changes of output, template file or either string lead to
 * UpdateControlStates, which decides what is enabled and marks with bold what the report has of
 * its own.
 */
#include "reports/windows/reportpanel.h"

#include "reports/writers/htmlpage.h"
#include "reports/writers/htmltemplate.h"
#include "ui/boxes/filedialogs.h"
#include "ui/boxes/frmmsgbox.h"
#include "ui/boxes/frmtip.h"
#include "ui/controls/combobox.h"
#include "ui/controls/find.h"
#include "ui/controls/lists.h"
#include "ui/controls/value.h"
#include "ui/forms/dialogparts.h"
#include "ui/services/shell.h"
#include "util/files/paths.h"
#include "util/messages.h"
#include "util/text/trim.h"

#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

using Output = ReportDefinition::Output;

Tip TemplateExamples(QPoint place) {
    return {.place = place,
            .text =
                uR"(
<html>
     <h1>Отчет №1</h1>
     <table>  <%TableContent%>  </table>
</html>
•••
<html>
<head><style type=text/css>Class1{font-size:9pt;}</style></head>
<table border="1" class="Class1" title="Отчет №2">
   <tr><td>[Field1]</td><td>[Field2]</td><td>[Field3]</td></tr>
   <tr><td colspan="9">[qdfTable]</td></tr>
</table>
</html>
)"_s,
            .header = u"ПРИМЕРЫ СОДЕРЖАНИЯ ФАЙЛА-ШАБЛОНА HTML"_s,
            .size = {520, 320}};
}

/// Lets the user edit the report's own text, or the default one when it has none.
frmMsgBox::Answer EditText(const QString& caption, const QString& own, const QString& defaultText) {
    // A blank text counts as none here. The default is passed a second time for the box's own
    // default button, which needs it even when the report's text is shown.
    return frmMsgBox::FormOpen({.caption = caption,
                                .message = own.trimmed().isEmpty() ? defaultText : own.trimmed(),
                                .width = 8000,
                                .height = 4500,
                                .keepSizeAndPosition = true,
                                .showCancelButton = true,
                                .showDefaultButton = true,
                                .showClearButton = true,
                                .defaultText = defaultText});
}

}  // namespace

ReportPanel::ReportPanel() : QGroupBox(u"Отчет"_s) {
    setObjectName("picReport");
    // Creates the widgets that the layout and the connections below use; until then their pointers
    // are null.
    MakeControls();
    auto* rows = new QGridLayout(this);
    rows->setVerticalSpacing(2);
    rows->setColumnStretch(0, 1);
    rows->addWidget(LabelFor(txtReportTitle, u"Наименование отчета:"_s,
                             u"Например \"Продажи по менеджерам за текущий месяц\", \"Платежи "
                             u"клиентов в текущем году\", \"Отчет №1\" ..."_s),
                    0, 0);
    // The box spans the two columns that hold the picture buttons further down, which leaves the
    // fourth column to the styles and HTML buttons.
    rows->addWidget(LabelFor(cboOutIn, u"Вывод в:"_s, u"Формат отчета"_s), 0, 1, 1, 2);
    rows->addWidget(txtReportTitle, 1, 0);
    rows->addWidget(cboOutIn, 1, 1, 1, 2);
    rows->addWidget(cmdStyles, 1, 3);
    auto* heading = new QHBoxLayout;
    heading->addWidget(lblTemplate, 1);
    heading->addWidget(lblTemplateTip);
    rows->addLayout(heading, 2, 0);
    rows->addWidget(txtTemplate, 3, 0);
    rows->addWidget(cmdChooseTemplateFile, 3, 1);
    rows->addWidget(cmdOpenTemplate, 3, 2);
    rows->addWidget(cmdHtml, 3, 3);

    connect(cboOutIn, &ComboBox::Clicked, this, &ReportPanel::UpdateControlStates);
    // textChanged is also sent when the program sets the text, so ChooseTemplateFile needs no
    // update of its own.
    connect(txtTemplate, &QLineEdit::textChanged, this, &ReportPanel::UpdateControlStates);
    connect(cmdChooseTemplateFile, &QPushButton::clicked, this, &ReportPanel::ChooseTemplateFile);
    connect(cmdOpenTemplate, &QPushButton::clicked, this, &ReportPanel::OpenTemplateFile);
    connect(cmdStyles, &QPushButton::clicked, this, &ReportPanel::EditStyles);
    connect(cmdHtml, &QPushButton::clicked, this, &ReportPanel::EditHtml);
}

void ReportPanel::MakeControls() {
    txtReportTitle = Named<QLineEdit>("txtReportTitle");
    // The limit also holds for text set by the program: a title of 70 characters would be shown,
    // and read back, with its first 63.
    txtReportTitle->setMaxLength(63);
    cboOutIn = Named<ComboBox>("cboOutIn");
    // In the order of `Output`.
    FillListFromArray(*cboOutIn, {u"HTML"_s, u"Excel"_s});
    cboOutIn->setMinimumContentsLength(4);
    cmdStyles = Named<QPushButton>("cmdStyles", u"Стили"_s);
    SetTip(cmdStyles, u"Стили отчета (в случае неиспользования шаблона)"_s);

    txtTemplate = Named<QLineEdit>("txtTemplate");
    // LabelFor takes the control it belongs to, so the line edit has to exist already.
    lblTemplate = LabelFor(txtTemplate, u"Файл-шаблон:"_s,
                           u"Указывать файл-шаблон не обязательно (если не указан, будут "
                           u"использоваться встроенные стили оформления отчета)"_s);
    lblTemplateTip = LinkLabel("lblTemplateTip", u"примеры"_s, [this](QPoint place) {
        frmTip::Show(*this, TemplateExamples(place));
    });
    cmdChooseTemplateFile =
        MakePictureButton("cmdChooseTemplateFile", u"FileOpen"_s, u"Указать файл-шаблон"_s);
    cmdOpenTemplate = MakePictureButton("cmdOpenTemplate", u"Edit"_s,
                                        u"Открыть файл-шаблон для редактирования"_s);
    cmdHtml = Named<QPushButton>("cmdHtml", u"HTML"_s);
    SetTip(cmdHtml, u"Шаблон отчета (в формате HTML)"_s);
}

void ReportPanel::Show(const ReportDefinition& report) {
    // Both strings are set before the controls, because setting the template text can already run
    // UpdateControlStates, which reads them.
    m_styles = report.styles;
    m_html = report.html;
    txtReportTitle->setText(report.title);
    // The list index equals the value of Output, and ReadInto casts it back. A new output
    // therefore needs its list entry at the same position.
    cboOutIn->SetListIndex(int(report.output));
    txtTemplate->setText(report.templateFile);
    UpdateControlStates();
}

// Values of disabled controls are written too, so switching the output to Excel doesn't lose the
// template or the styles.
void ReportPanel::ReadInto(ReportDefinition& report) const {
    report.title = txtReportTitle->text();
    report.output = Output(cboOutIn->ListIndex());
    report.templateFile = txtTemplate->text();
    report.styles = m_styles;
    report.html = m_html;
}

void ReportPanel::UpdateControlStates() {
    const bool isHtml = Output(cboOutIn->ListIndex()) == Output::Html;
    // Template controls only matter for HTML output, so Excel turns them all off.
    SetEnabled(
        {lblTemplate, lblTemplateTip, txtTemplate, cmdChooseTemplateFile, cmdOpenTemplate, cmdHtml},
        isHtml);
    // A template brings its own styles.
    cmdStyles->setEnabled(isHtml && txtTemplate->text().isEmpty() && m_html.isEmpty());
    // Bold tells that the report has its own text, whether or not the button is enabled. With a
    // template file set, own styles still show in bold on a disabled button.
    SetBold(cmdStyles, !m_styles.isEmpty());
    SetBold(cmdHtml, !m_html.isEmpty());
}

void ReportPanel::ChooseTemplateFile() {
    const QString path = ShowDialogOpen({.title = {},
                                         .fileName = txtTemplate->text(),
                                         .filter = u"HTML файлы (*.htm)|*.htm"_s,
                                         .focusControl = txtTemplate});
    // An empty path means that no file was chosen, and the present one stays.
    if (!path.isEmpty())
        txtTemplate->setText(path);
}

void ReportPanel::OpenTemplateFile() {
    // The focus goes to the file name first, so after a notice the user can correct it at once.
    SetFocusSafe(txtTemplate);
    const QString name = txtTemplate->text().trimmed();
    if (name.isEmpty())
        Messages::Installed().ShowNotice(u"Файл-шаблон не задан"_s, 1);
    else if (const QString path = FindDataFile(name); path.isEmpty())
        Messages::Installed().ShowNotice(u"Файл \"%1\" не найден"_s.arg(name), 1);
    else
        OpenAsText(path);
}

void ReportPanel::EditStyles() {
    const frmMsgBox::Answer answer = EditText(u"Стили отчета"_s, m_styles, GetHtmlStyle());
    // Repeats the choice made in EditText, to compare the answer with what the user saw. If the
    // report has no styles and the default is confirmed unchanged, m_styles stays empty, so the
    // report doesn't get a copy of the default as its own.
    const QString shown = m_styles.trimmed().isEmpty() ? GetHtmlStyle() : m_styles;
    if (answer.ok && TrimAll(answer.text) != TrimAll(shown))
        m_styles = TrimAll(answer.text);
    UpdateControlStates();
}

void ReportPanel::EditHtml() {
    const frmMsgBox::Answer answer =
        EditText(u"Шаблон отчета"_s, m_html, GetDefaultReportTemplate());
    // A blank text is stored as an empty string, because UpdateControlStates tests for emptiness:
    // a few leftover spaces would turn the styles button off and show the HTML button in bold.
    if (answer.ok)
        m_html = answer.text.trimmed().isEmpty() ? QString() : answer.text;
    UpdateControlStates();
}
