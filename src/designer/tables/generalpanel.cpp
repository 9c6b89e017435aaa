/*
 * Lays out the controls for a table's plain properties in two columns and moves values between
 * them and a TableProperties. Show fills the controls and Read takes them back, leaving out
 * numbers that are not usable, so Read needs a TableProperties that already holds the earlier
 * values. The internal name and the type are only displayed. The SQL of a view takes a path of its
 * own: a button opens a popup whose save step changes the view directly, without Show or Read.
 */
#include "designer/tables/generalpanel.h"

#include "db/schema/views.h"
#include "db/settings/knownsettings.h"
#include "db/settings/tableproperties.h"
#include "db/tables/tables.h"
#include "ui/boxes/frmtip.h"
#include "ui/controls/combobox.h"
#include "ui/controls/find.h"
#include "ui/controls/memobox.h"
#include "ui/controls/value.h"
#include "ui/controls/wrappedtip.h"
#include "util/messages.h"
#include "util/text/quote.h"

#include <QCheckBox>
#include <QFontDatabase>
#include <QFormLayout>
#include <QIntValidator>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

/// Rich text is wrapped; a plain tip of this length would cross the screen.
void SetTip(QWidget& control, const QString& tip) {
    control.setToolTip(WrappedTip(tip));
}

// QFormLayout makes a buddy only for labels that it builds from plain text, so labels made here
// have to be given theirs. Without `control` the label has none, as with the locked boxes.
QLabel* MakeLabel(const char* name, const QString& text, const QString& tip,
                  QWidget* control = nullptr) {
    auto* label = Named<QLabel>(name, text);
    label->setBuddy(control);
    SetTip(*label, tip);
    return label;
}

// The labels beside these boxes have no buddy, so the caption is also set as the accessible name;
// otherwise a screen reader would have only the content to read out.
QLineEdit* MakeLockedBox(const char* name, const QString& text, const QString& caption) {
    auto* box = Named<QLineEdit>(name, text);
    box->setAccessibleName(caption);
    SetLocked(*box, true);
    return box;
}

QLineEdit* MakeNumberBox(const char* name, int digits) {
    auto* box = Named<QLineEdit>(name);
    box->setMaxLength(digits);
    // The width does not depend on `digits`, so boxes for two and for four digits look alike.
    box->setMaximumWidth(box->fontMetrics().horizontalAdvance(u'0') * 8);
    // The validator keeps out letters and negative numbers, while the real upper limit comes from
    // the length: four digits give at most 9999. An empty box remains possible, and Read deals
    // with it.
    box->setValidator(new QIntValidator(0, 999'999'999, box));
    return box;
}

}  // namespace

// The controls are created without a parent and get one when the finished columns join the layout
// of this panel. They must all exist before MakeLeftColumn and MakeRightColumn run, since those
// place them.
GeneralPanel::GeneralPanel(const QString& table)
    : m_table(table),
      txtTableCaption(Named<QLineEdit>("txtTableCaption")),
      txtTableDescription(Named<QLineEdit>("txtTableDescription")),
      chkGridTipVisible(Named<QCheckBox>("chkGridTipVisible", u"Полное описание таблицы:"_s)),
      txtGridTipText(Named<MemoBox>("txtGridTipText")),
      cboFontName(Named<ComboBox>("cboFontName", ComboBox::Editable)),
      cboFontSize(Named<ComboBox>("cboFontSize", ComboBox::Editable)),
      txtGridRowHeight(MakeNumberBox("txtGridRowHeight", 4)),
      txtHeadLines(MakeNumberBox("txtHeadLines", 2)),
      chkEditInForm(Named<QCheckBox>("chkEditInForm", u"Редактирование в отдельной форме"_s)),
      chkFloatingEditor(
          Named<QCheckBox>("chkFloatingEditor", u"Альтернативное выделение текущей записи"_s)) {
    auto* columns = new QHBoxLayout(this);
    columns->setContentsMargins({});
    columns->addLayout(MakeLeftColumn(), 1);
    columns->addSpacing(12);
    columns->addLayout(MakeRightColumn(), 1);

    cboFontName->addItems(QFontDatabase::families());
    // Otherwise the box would ask for the width of the longest font family name and push the
    // columns apart.
    cboFontName->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    cboFontName->setMinimumContentsLength(12);
    // Offers 8, 10, 12 and so on up to 24. The box is editable, so a size in between, such as 11,
    // can be typed.
    for (int points = 8; points <= 24; points += 2)
        cboFontSize->addItem(QString::number(points));
    cboFontSize->setMinimumContentsLength(4);
    // With its size hint ignored, the box takes the height that is left over in the column, but
    // never less than the four lines set next.
    txtGridTipText->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
    txtGridTipText->setMinimumHeight(fontMetrics().lineSpacing() * 4);
    txtGridTipText->setAccessibleName(u"Полное описание таблицы"_s);
    // `toggled` is emitted only on a change, and the check box starts unchecked, so the matching
    // first state has to be set by hand. Later changes, including the one made by Show, arrive
    // through the signal.
    txtGridTipText->setEnabled(false);
    connect(chkGridTipVisible, &QCheckBox::toggled, txtGridTipText, &QWidget::setEnabled);
    // `clicked` comes from the user and not from setChecked, so Show does not pull the focus here.
    // It is emitted after `toggled`, so the text box is already enabled when it is asked to take
    // the focus.
    connect(chkGridTipVisible, &QCheckBox::clicked, this, [this] { SetFocusSafe(txtGridTipText); });
    SetTip(*chkGridTipVisible,
           u"Показывать полное описание таблицы справа от таблицы с фильтрами"_s);
    SetTip(*chkEditInForm,
           u"Изменение данных не в самой таблице (как в Excel), а в отдельной форме. Если таблица "
           u"- необновляемое представление (содержит вычисляемые поля с подзапросом SELECT в "
           u"скобках или др. причины), то редактирование в таблице невозможно"_s);
    SetTip(*chkFloatingEditor,
           u"Альтернативное выделение цветом фона текста текущей записи с возможностью быстрого "
           u"копирования текста в буфер обмена горячими клавишами Ctrl+C"_s);
}

QFormLayout* GeneralPanel::MakeLeftColumn() {
    auto* font = new QHBoxLayout;
    font->addWidget(cboFontName, 1);
    font->addWidget(MakeLabel("lblFontSize", u"Размер:"_s, u"Размер шрифта"_s, cboFontSize));
    font->addWidget(cboFontSize);

    auto* heights = new QHBoxLayout;
    heights->addWidget(txtGridRowHeight);
    heights->addStretch(1);
    heights->addWidget(MakeLabel(
        "lblHeadLines", u"Строк в заголовках:"_s,
        u"Количество строк в заголовках полей. По умолчанию - одна строка, но может быть и больше, "
        u"если наименования полей довольно длинные и состоят из нескольких слов, которые нужно "
        u"переносить на следующие строки"_s,
        txtHeadLines));
    heights->addWidget(txtHeadLines);

    auto* form = new QFormLayout;
    form->addRow(MakeLabel("lblTableName", u"Внутреннее имя:"_s,
                           u"Внутренний идентификатор таблицы в базе данных"_s),
                 MakeLockedBox("txtDbTable", m_table, u"Внутреннее имя"_s));
    form->addRow(
        MakeLabel("lblTableCaption", u"Наименование (подпись):"_s,
                  u"Удобочитаемое название таблицы на русском языке, например \"Мои друзья\""_s,
                  txtTableCaption),
        txtTableCaption);
    form->addRow(
        MakeLabel("lblFontName", u"Шрифт:"_s, u"Шрифт для данных таблицы (записей)"_s, cboFontName),
        font);
    // The tip takes the default height from the known settings, so the number need not be kept in
    // step here.
    form->addRow(MakeLabel("lblGridRowHeight", u"Высота строк:"_s,
                           u"Высота строк таблицы. Значение по умолчанию %1. Высоту строк также "
                           u"можно изменять интерактивно прямо в таблице при наведении указателя "
                           u"мыши на область выделителя записей слева"_s.arg(
                               DefaultOfSetting(u"GridRowHeight"_s)),
                           txtGridRowHeight),
                 heights);
    form->addRow(chkEditInForm);
    form->addRow(chkFloatingEditor);
    return form;
}

QFormLayout* GeneralPanel::MakeRightColumn() {
    auto* form = new QFormLayout;
    // Across both columns, since the type would be cut beside the long captions below.
    form->addRow(MakeTypeRow());
    form->addRow(MakeLabel("lblTableDescription", u"Краткое описание таблицы:"_s,
                           u"Любой текст, который будет показываться справа от наименования "
                           u"таблицы, две-три фразы"_s,
                           txtTableDescription),
                 txtTableDescription);
    // The check box doubles as the caption of the text box below it, which is why that box has an
    // accessible name and no label.
    form->addRow(chkGridTipVisible);
    form->addRow(txtGridTipText);
    return form;
}

QLayout* GeneralPanel::MakeTypeRow() {
    auto* row = new QHBoxLayout;
    row->addWidget(MakeLabel("lblTableType", u"Тип:"_s,
                             u"Всего есть два типа: таблица (TABLE) и представление (VIEW). "
                             u"Представление - это хранимый в базе данных запрос к одной (или "
                             u"нескольким) таблицам с вычисляемыми полями (или без них)."_s));
    // The displayed text comes from the call with `true`, whereas the test below uses the plain
    // call, whose result can be compared with "VIEW". The two calls are not interchangeable.
    row->addWidget(MakeLockedBox("txtTableType", GetDbObjectType(m_table, true), u"Тип"_s), 1);
    if (GetDbObjectType(m_table) == u"VIEW") {
        auto* button = Named<QPushButton>("cmdSQL", u"SQL..."_s);
        button->setToolTip(u"Выражение SQL представления"_s);
        // The local pointer is captured by value, because the click comes long after this method
        // has returned.
        connect(button, &QPushButton::clicked, this, [=, this] { EditViewSql(*button); });
        row->addWidget(button);
    }
    return row;
}

void GeneralPanel::EditViewSql(QWidget& button) {
    // Holds its own copy of the view's name, so it does not reach into the panel when the popup
    // calls it.
    const auto save = [view = m_table](const QString& sql) {
        // Blank text leaves the view as it is and counts as success, so an emptied box never
        // replaces the definition.
        if (sql.trimmed().isEmpty())
            return true;
        Messages::Installed().ShowNotice(
            u"Изменяем SQL-выражение хранимого представления "_s + QuoteValue(view), 2);
        return ChangeViewSQL(view, sql.trimmed());
    };
    // The popup opens at the lower left corner of the button, given in screen coordinates, and
    // starts with the definition as it is read at that moment.
    frmTip::Show(*this, {.place = button.mapToGlobal(button.rect().bottomLeft()),
                         .text = GetViewDefinition(m_table),
                         .footer = u"При редактировании строки SQL будьте осторожны!"_s,
                         .save = save,
                         .size = {660, 340}});
}

void GeneralPanel::Show(const TableProperties& properties) {
    txtTableCaption->setText(properties.caption);
    txtTableDescription->setText(properties.description);
    // setText leaves the cursor at the end, which would scroll a long description so that its
    // beginning is out of sight.
    txtTableDescription->setCursorPosition(0);
    // Also enables or disables the text box below, through `toggled`.
    chkGridTipVisible->setChecked(properties.tipVisible);
    txtGridTipText->SetText(properties.tip);
    cboFontName->SetText(properties.fontName);
    cboFontSize->SetText(properties.fontSize);
    txtGridRowHeight->setText(QString::number(properties.rowHeight));
    txtHeadLines->setText(QString::number(properties.headLines));
    chkEditInForm->setChecked(properties.editInForm);
    chkFloatingEditor->setChecked(properties.floatingEditor);
}

void GeneralPanel::Read(TableProperties& properties) const {
    // The caption and the font inputs lose their outer spaces; the two descriptions are kept
    // exactly as typed.
    properties.caption = txtTableCaption->text().trimmed();
    properties.description = txtTableDescription->text();
    properties.tipVisible = chkGridTipVisible->isChecked();
    properties.tip = txtGridTipText->Text();
    properties.fontName = cboFontName->Text().trimmed();
    properties.fontSize = cboFontSize->Text().trimmed();
    // Empty text converts to 0, so with a stored height of 300 both an empty box and a typed 0
    // leave 300 in place.
    if (const int height = txtGridRowHeight->text().toInt(); height > 0)
        properties.rowHeight = height;
    // Here 0 is a value that counts, so the test is for empty text: a typed 0 is taken over and an
    // empty box keeps the earlier number.
    if (!txtHeadLines->text().isEmpty())
        properties.headLines = txtHeadLines->text().toInt();
    properties.editInForm = chkEditInForm->isChecked();
    properties.floatingEditor = chkFloatingEditor->isChecked();
}

void GeneralPanel::FocusCaption() {
    txtTableCaption->selectAll();
    txtTableCaption->setFocus();
}
