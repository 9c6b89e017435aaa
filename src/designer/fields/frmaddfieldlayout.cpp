/*
 * Builds the inputs of the field dialog and arranges them: names and looks side by side on top,
 * the two kinds of field below, and OK and Cancel under the scrolled part. The constructor calls
 * the three builders, which fill the member pointers that the rest of the dialog works with. Their
 * order counts, because the builder of the kinds decorates a radio button that the builder of the
 * names has created. Values are loaded once all inputs exist, and the dialog's handlers are
 * connected after that.
 */
#include "db/users/rights.h"
#include "designer/fields/calculatedpane.h"
#include "designer/fields/fieldtips.h"
#include "designer/fields/frmaddfield.h"
#include "designer/fields/storedpane.h"
#include "ui/controls/combobox.h"
#include "ui/controls/find.h"
#include "ui/controls/scrollpane.h"
#include "ui/forms/dialogparts.h"
#include "ui/forms/requiredfields.h"
#include "ui/looks/icons.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

// m_loaded is a const copy, so it keeps the field as it was on opening. It is set before the body
// runs because MakeKinds builds both panes from it.
frmAddField::frmAddField(QWidget* owner, const FieldPlace& place, const FieldDesign& field)
    : AppWindow(owner), m_place(place), m_loaded(field) {
    setWindowIcon(GetIcon(field.IsNew() ? u"FIELDADD"_s : u"FIELDPROP"_s));
    auto* rows = new QVBoxLayout(this);
    auto* bands = new QVBoxLayout;
    auto* top = new QHBoxLayout;
    bands->addLayout(top);
    top->addLayout(MakeNames(), 1);
    top->addLayout(MakeLooks(), 1);
    // Of the two bands only this one has a stretch factor, so spare height goes to the panes and
    // the one-line inputs on top stay compact.
    bands->addLayout(MakeKinds(), 1);
    // Only the bands scroll. The buttons are added to the outer layout and stay in view in a small
    // window.
    auto* inputs = new ScrollPane(bands);
    rows->addWidget(inputs, 1);
    SetRequired(*txtField, true);
    SetRequired(*txtFieldCaption, true);

    const DialogButtons buttons = MakeOkAndCancel(*this);
    rows->addWidget(buttons.box);
    connect(buttons.ok, &QPushButton::clicked, this, &frmAddField::Save);
    // Disabling the content and not the pane itself leaves a reader able to scroll. Cancel isn't
    // in the list, so it stays usable.
    SetEnabled({inputs->widget(), buttons.ok}, IsAdministrator());
    SetFormMinSize(9300, 7720);

    // Loading comes before connecting, so that filling the inputs doesn't set off the handlers
    // meant for the user's changes.
    LoadFieldProperties();
    ConnectInputs();
}

// Creates optTypeStored although MakeKinds places it, since the label "Тип поля:" in this grid is
// made for that button.
QLayout* frmAddField::MakeNames() {
    txtField = Named<QLineEdit>("txtField");
    QLabel* lblField = MainLabelFor(
        txtField, u"Внутреннее имя:"_s,
        u"Внутренний идентификатор поля в таблице на английском языке без пробелов и спецсимволов в стиле конвенции \"Паскаль\", примеры: \"FirstName\", \"ClientName\", \"InnNumber\", \"OkpoCode\""_s);
    txtFieldCaption = Named<QLineEdit>("txtFieldCaption");
    QLabel* lblFieldCaption = MainLabelFor(txtFieldCaption, u"Наименование:"_s,
                                           u"Удобочитаемое наименование поля на русском языке"_s);
    txtOrder = Named<QLineEdit>("txtOrder");
    txtOrder->setAlignment(Qt::AlignRight);
    // Measured in the dialog's font, so the box grows with it. The width covers the whole box,
    // frame included.
    txtOrder->setFixedWidth(fontMetrics().horizontalAdvance(u"00000"_s));
    lblOrder = LabelFor(
        txtOrder, u"Позиция в таблице:"_s,
        u"Позиция поля в таблице - порядок следования поля среди других полей в таблице. Позицию также можно менять интерактивно прямо в таблице посредством перетаскивания заголовков полей"_s);
    optTypeStored = Named<QRadioButton>("optTypeStored", u"Хранимое"_s);

    auto* cells = new QGridLayout;
    // Only the middle column stretches. The name inputs span it and the last one, while the third
    // row uses the two for the position's label and its narrow box.
    cells->setColumnStretch(1, 1);
    cells->addWidget(lblField, 0, 0);
    cells->addWidget(txtField, 0, 1, 1, 2);
    cells->addWidget(lblFieldCaption, 1, 0);
    cells->addWidget(txtFieldCaption, 1, 1, 1, 2);
    cells->addWidget(MainLabelFor(optTypeStored, u"Тип поля:"_s), 2, 0);
    cells->addWidget(lblOrder, 2, 1, Qt::AlignRight);
    cells->addWidget(txtOrder, 2, 2);
    return cells;
}

QLayout* frmAddField::MakeLooks() {
    txtDescription = Named<QLineEdit>("txtDescription");
    QLabel* lblDescription = LabelFor(
        txtDescription, u"Описание:"_s,
        u"Описание поля показывается во всплывающей подсказке при наведении указателя мыши на заголовок поля в таблице и в форме для редактирования в подсказке или всегда снизу (в зависимости от свойства ShowDescriptions)"_s);
    cboFormat = Named<ComboBox>("cboFormat", ComboBox::Editable);
    lblFormat = LabelFor(
        cboFormat, u"Формат:"_s,
        u"Формат вывода - это способ отображения данных (не влияющий на хранение), для разных типов данных есть свои форматы представления информации"_s);
    lblFormatTip = LinkLabel("lblFormatTip", u"примеры форматов"_s,
                             [this](QPoint place) { frmTip::Show(*this, FormatTip(place)); });
    cboLinkButton = Named<ComboBox>("cboLinkButton");
    cboLinkButton->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    QStringList links;
    // Reading the names from LinkLook::All keeps the offer in step with the link types that are
    // defined there.
    for (const LinkLook& look : LinkLook::All())
        links += look.name.toString();
    Offer(cboLinkButton, links);
    lblLinkButton = LabelFor(
        cboLinkButton, u"Ссылка:"_s,
        u"Если в поле будут храниться ссылки, выберите тип ссылок. По нажатию на кнопку перехода по ссылке будет выполняться открытие файла, веб-страницы, запуск почтовой программы, телефонный звонок по модему или команда DOS"_s);
    chkWrapText = MakeCheckBox(
        "chkWrapText", u"Переносы слов"_s,
        u"Переносы слов облегчают чтение текста в поле, и это особенно удобно при увеличенной высоте строк таблицы"_s);

    auto* cells = new QGridLayout;
    cells->setColumnStretch(1, 1);
    cells->addWidget(lblDescription, 0, 0);
    cells->addWidget(txtDescription, 0, 1, 1, 2);
    cells->addWidget(lblFormat, 1, 0);
    cells->addWidget(cboFormat, 1, 1);
    cells->addWidget(lblFormatTip, 1, 2);
    cells->addWidget(lblLinkButton, 2, 0);
    cells->addWidget(cboLinkButton, 2, 1);
    cells->addWidget(chkWrapText, 2, 2);
    return cells;
}

// Must run after MakeNames, because optTypeStored has no value until then.
QLayout* frmAddField::MakeKinds() {
    SetTip(optTypeStored, u"Значения хранятся в поле соответствующей таблицы базы данных"_s);
    optTypeCalc = Named<QRadioButton>("optTypeCalc", u"Вычисляемое"_s);
    SetTip(
        optTypeCalc,
        u"Значения вычисляемых полей не хранятся в БД, а каждый раз при обновлении таблицы вычисляются на основе значений других полей. Вычисляемые поля выделяются светло-желтым фоном."_s);
    SetBold(optTypeStored);
    SetBold(optTypeCalc);
    // The panes have no parent yet. They get one when the layout that holds them is installed in a
    // widget.
    m_stored = new StoredPane(m_loaded);
    m_calculated = new CalculatedPane(m_loaded);

    auto* halves = new QHBoxLayout;
    halves->addLayout(Headed(optTypeStored, m_stored), 1);
    halves->addLayout(Headed(optTypeCalc, m_calculated), 1);
    return halves;
}
