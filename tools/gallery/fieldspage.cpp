/*
 * Builds the page with input fields, a picture and option buttons, filled with sample data from
 * tblMain. The form is made first, the picture and choice frames go beside it, and a row of
 * switches below acts on the controls of the whole page. Controls get their object names when
 * made, and those names later serve to name the labels and to find the required fields. The parts
 * are built without a parent and become children of the page when their layouts are attached to
 * it.
 */
#include "data/connection.h"
#include "data/recordset.h"
#include "gallery.h"
#include "ui/controls/combobox.h"
#include "ui/controls/datepicker.h"
#include "ui/controls/find.h"
#include "ui/controls/lists.h"
#include "ui/controls/memobox.h"
#include "ui/controls/picturebox.h"
#include "ui/controls/value.h"
#include "ui/forms/requiredfields.h"
#include "ui/menus/picturemenu.h"
#include "util/values/date.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

// Names the label after its control by replacing the first three letters: txtName gets lblName.
// The control therefore needs its object name, with a three-letter prefix, before it comes here.
// Returning the control with its own type lets a caller go on with its setters.
template <class Control>
Control* AddRow(QFormLayout& form, const QString& caption, Control* control) {
    form.addRow(caption, control);
    form.labelForField(control)->setObjectName(u"lbl"_s + control->objectName().mid(3));
    return control;
}

// Returns a layout that belongs to no widget yet; its controls find a parent when MakeFieldsPage
// attaches it. The table must already exist, since both combo boxes are filled here.
QLayout* MakeForm(Connection& database) {
    auto* form = new QFormLayout;
    auto* name = AddRow(*form, u"&Фамилия, имя, отчество:"_s, Named<QLineEdit>("txtName"));
    SetControlValue(name, u"Константинопольская-Рождественская Мария Александровна"_s);

    Recordset rows;
    rows.Open(u"SELECT DISTINCT City FROM tblMain ORDER BY City"_s, database);
    auto* town = AddRow(*form, u"&Город:"_s, Named<ComboBox>("cboTown", ComboBox::Editable));
    FillListWithFieldValues(*town, rows);
    town->SetListIndex(1);

    // One recordset serves both lists in turn, so it is closed before the second query opens.
    rows.Close();
    rows.Open(u"SELECT TOP 20 ID, FIO FROM tblMain ORDER BY FIO"_s, database);
    auto* doctor =
        AddRow(*form, u"&Лечащий врач (только из списка):"_s, Named<ComboBox>("cboDoctor"));
    // This query returns two columns, so the call says which one is shown and which one goes along
    // as item data. The town query has a single column and needs no such choice.
    FillListWithFieldValues(*doctor, rows, {.field = u"FIO"_s, .itemDataField = u"ID"_s});
    doctor->SetListIndex(0);

    AddRow(*form, u"&Дата рождения:"_s, Named<DatePicker>("dtpBorn"))
        ->SetValue(Values::MakeDate(1992, 2, 29));
    // Gets no value here, though MakeFieldsPage marks it as required along with the filled
    // txtName, which gives the check two different cases.
    AddRow(*form, u"Дата &следующего приема:"_s, Named<DatePicker>("dtpNext"));
    auto* time = AddRow(*form, u"&Время:"_s, Named<DatePicker>("dtpTime"));
    time->SetFormat(u"hh:mm"_s);
    time->SetValue(u"10:15"_s);

    auto* price =
        AddRow(*form, u"Стоимость лечения по договору, &руб.:"_s, Named<QLineEdit>("txtPrice"));
    price->setAlignment(Qt::AlignRight);
    price->setText(u"61,50"_s);

    auto* password = AddRow(*form, u"Пароль:"_s, Named<QLineEdit>("txtPassword"));
    password->setEchoMode(QLineEdit::Password);
    password->setText(u"секрет"_s);

    AddRow(*form, u"&Примечания:"_s, Named<MemoBox>("txtNotes"))
        ->SetText(u"Аллергия на лидокаин.\r\nЗвонить после шести вечера."_s);
    return form;
}

// The handlers copy the file name and the pointers, because they run long after this function has
// returned. The check box and the picture both end up as children of the frame, and the menu is a
// child of the picture.
QWidget* MakePictureFrame(const QString& file) {
    auto* frame = new QGroupBox(u"Снимок"_s);
    auto* picture = Named<PictureBox>("picPicture");
    picture->ShowFile(file);
    auto* own = new QCheckBox(u"В собственном размере"_s);
    auto* layout = new QVBoxLayout(frame);
    layout->addWidget(picture, 1);
    layout->addWidget(own);
    QObject::connect(own, &QCheckBox::toggled, [=](bool on) {
        picture->ShowFile(file, on ? PictureBox::Fit::OwnSize : PictureBox::Fit::Scaled);
    });

    auto* menu = new QMenu(picture);
    // Without this policy Qt does not emit customContextMenuRequested.
    picture->setContextMenuPolicy(Qt::CustomContextMenu);
    QObject::connect(picture, &QWidget::customContextMenuRequested, [=](QPoint point) {
        // Filled anew before each showing. The point arrives in the picture's coordinates and
        // popup wants screen coordinates.
        FillPictureMenu(*menu);
        menu->popup(picture->mapToGlobal(point));
    });
    // popup returns at once, so the chosen command arrives through this signal. Connecting to the
    // menu instead of its items keeps the connection valid when the items are replaced.
    QObject::connect(menu, &QMenu::triggered,
                     [=](QAction* item) { DoPictureMenuCommand(*item, *picture); });
    return frame;
}

QWidget* MakeChoiceFrame() {
    auto* frame = new QGroupBox(u"Вид отчета"_s);
    auto* layout = new QVBoxLayout(frame);
    auto* html = Named<QRadioButton>("optHtml", u"Страница &HTML"_s);
    // Radio buttons with the same parent exclude each other, so choosing optExcel clears this one.
    html->setChecked(true);
    layout->addWidget(html);
    layout->addWidget(Named<QRadioButton>("optExcel", u"Книга &Excel"_s));
    auto* left = Named<QCheckBox>("chkActive", u"Показывать итоги по каждому полю"_s);
    left->setChecked(true);
    layout->addWidget(left);
    auto* right = Named<QCheckBox>("chkRight", u"Квадрат справа от подписи:"_s);
    // Right-to-left direction moves the square to the other side of the caption.
    right->setLayoutDirection(Qt::RightToLeft);
    layout->addWidget(right);
    return frame;
}

/// What a form can do with all its boxes.
QLayout* MakeSwitches(QWidget& page) {
    auto* row = new QHBoxLayout;
    // The handler takes its own copy of change, since the one passed in is gone by the time a box
    // is toggled. It looks the controls up at each toggle, so it also reaches those added after
    // the switches were made.
    const auto add = [&](const QString& caption, auto change) {
        auto* box = new QCheckBox(caption);
        QObject::connect(box, &QCheckBox::toggled, [&page, change](bool on) {
            for (QWidget* control : InputControls(page) + Controls(page, {u"DTPicker"_s}))
                change(*control, on);
        });
        row->addWidget(box);
    };
    // The caption names the disabled state, hence the negation: a ticked box disables.
    add(u"Недоступны"_s, [](QWidget& control, bool on) { control.setEnabled(!on); });
    add(u"Только чтение"_s, [](QWidget& control, bool on) {
        // indexOfProperty gives -1 for a class without a readOnly property, and such controls are
        // passed over.
        if (control.metaObject()->indexOfProperty("readOnly") >= 0)
            SetLocked(control, on);
    });
    row->addStretch();
    auto* check = new QPushButton(u"Проверить обязательные поля"_s);
    QObject::connect(check, &QPushButton::clicked, [&page] { CheckRequiredControls(page); });
    row->addWidget(check);
    return row;
}

}  // namespace

QWidget* MakeFieldsPage(Connection& database, const QString& picture) {
    auto* page = new QWidget;
    auto* columns = new QHBoxLayout;
    columns->addLayout(MakeForm(database), 3);
    columns->addSpacing(10);
    auto* right = new QVBoxLayout;
    right->addWidget(MakePictureFrame(picture), 1);
    right->addWidget(MakeChoiceFrame());
    columns->addLayout(right, 2);
    auto* layout = new QVBoxLayout(page);
    // Attaching the columns to the page's layout makes the controls children of the page. The
    // findChild calls below depend on this.
    layout->addLayout(columns, 1);
    layout->addLayout(MakeSwitches(*page));
    // These names must match the ones given in MakeForm, because the result of findChild is used
    // without a test for null.
    for (const char* name : {"txtName", "dtpNext"})
        SetRequired(*page->findChild<QWidget*>(QLatin1String(name)), true);
    return page;
}
