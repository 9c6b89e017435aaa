#include "ui/controls/find.h"

#include "ui/controls/combobox.h"
#include "ui/controls/datepicker.h"
#include "ui/controls/listbox.h"
#include "ui/controls/lists.h"
#include "ui/controls/memobox.h"
#include "ui/controls/value.h"
#include "ui/forms/formcontent.h"
#include "ui/forms/requiredfields.h"
#include "ui/looks/tags.h"
#include "util/messages.h"
#include "util/values/date.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>
#include <QVBoxLayout>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

/// A small dialog with one control of each kind.
struct Dialog : QWidget {
    QLabel* lblName = Named<QLabel>("lblName", u"&Фамилия:"_s);
    QLineEdit* txtName = Named<QLineEdit>("txtName");
    QLineEdit* txtCapName = Named<QLineEdit>("txtCapName");
    MemoBox* txtNotes = Named<MemoBox>("txtNotes");
    ComboBox* cboTown = Named<ComboBox>("cboTown", ComboBox::Editable);
    ListBox* lstFields = Named<ListBox>("lstFields");
    QCheckBox* chkActive = Named<QCheckBox>("chkActive", u"Активен"_s);
    QRadioButton* optHtml = Named<QRadioButton>("optHtml", u"HTML"_s);
    DatePicker* dtpBorn = Named<DatePicker>("dtpBorn");

    Dialog() {
        setObjectName(u"frmTest"_s);
        auto* layout = new QVBoxLayout(this);
        for (QWidget* control :
             std::initializer_list<QWidget*>{lblName, txtName, txtCapName, txtNotes, cboTown,
                                             lstFields, chkActive, optHtml, dtpBorn})
            layout->addWidget(control);
        lstFields->SetEntries({{u"Имя"_s}, {u"Адрес"_s}, {u"Телефон"_s}});
    }
};

QStringList Names(const QList<QWidget*>& controls) {
    QStringList names;
    for (const QWidget* control : controls)
        names += control->objectName();
    return names;
}

class ToldMessages : public SilentMessages {
public:
    ToldMessages() : m_before(Install(this)) {}
    ~ToldMessages() override { Install(m_before); }
    void ShowMessage(const QString& text, Icon, const QString& title) override {
        told += title + u'|' + text;
    }

    QStringList told;

private:
    Messages* m_before;
};

}  // namespace

TEST(Controls, AreFoundByNameFieldAndKindWhateverLiesInFront) {
    Dialog dialog;
    dialog.txtName->raise();
    dialog.chkActive->hide();
    EXPECT_EQ(Names(Controls(dialog)).join(u' '),
              u"lblName txtName txtCapName txtNotes cboTown lstFields chkActive optHtml dtpBorn"_s);
    EXPECT_EQ(Names(Controls(dialog, {u"TextBox"_s, u"OptionButton"_s})).join(u' '),
              u"txtName txtCapName txtNotes optHtml"_s);
    EXPECT_EQ(Names(InputControls(dialog)).join(u' '),
              u"txtName txtNotes cboTown lstFields chkActive optHtml"_s);

    SetDataField(*dialog.cboTown, u"City"_s);
    EXPECT_EQ(FindControlByDataField(dialog, u"City"_s), dialog.cboTown);
    EXPECT_EQ(FindControlByDataField(dialog, {}), nullptr);
}

TEST(Controls, TagsNeverMixUpKeysThatHoldOneAnother) {
    QObject column;
    SetTags(&column, {{{u"BaseDbTable"_s, u"tblMain"_s}, {u"DbTable"_s, u"qdfMain"_s}}});
    EXPECT_EQ(GetTagValue(&column, u"DbTable"_s), u"qdfMain"_s);
    EXPECT_EQ(GetTagValue(&column, u"dbtable"_s, u"none"_s), u"none"_s);
    SetTagValue(&column, u"Merge"_s, u"2"_s);
    SetTagValue(&column, {}, u"lost"_s);
    EXPECT_EQ(GetTagValue(&column, u"Merge"_s), u"2"_s);
    EXPECT_EQ(Tags(&column).values.keys().join(u' '), u"BaseDbTable DbTable Merge"_s);
}

TEST(Controls, ContentsOfADialogComeBackFromTheirText) {
    Dialog dialog;
    dialog.txtName->setText(u"Ильин = \"~\""_s);
    dialog.txtNotes->SetText(u"раз\r\nдва"_s);
    dialog.cboTown->SetText(u"Ржев"_s);
    dialog.lstFields->SetTicked(0, true);
    dialog.lstFields->SetTicked(2, true);
    dialog.chkActive->setChecked(true);
    const QString text = FormContentText(dialog);
    EXPECT_EQ(text,
              u"txtName=Ильин = \"~\"\r\ntxtNotes=раз_два\r\ncboTown=Ржев\r\n"
              u"lstFields=Имя;Телефон\r\nchkActive=1\r\noptHtml=0"_s);

    Dialog other;
    SetFormContent(other, text);
    EXPECT_EQ(FormContentText(other), text);
    SetFormContent(other, u"txtName=Петров~chkActive=0~txtGone=1"_s);
    EXPECT_EQ(other.txtName->text(), u"Петров"_s);
    EXPECT_FALSE(other.chkActive->isChecked());
    EXPECT_EQ(other.cboTown->Text(), u"Ржев"_s);
}

TEST(Controls, ValuesAreReadAndSetByKind) {
    Dialog dialog;
    EXPECT_EQ(GetControlText(nullptr), QVariant());
    EXPECT_EQ(GetControlText(dialog.chkActive), 0);
    SetControlValue(dialog.chkActive, u"Да"_s);
    EXPECT_EQ(GetControlText(dialog.chkActive), 1);
    SetControlValue(dialog.txtName, Values::MakeDate(1992, 2, 29));
    EXPECT_EQ(GetControlText(dialog.txtName), u"29.02.1992"_s);
    SetControlValue(dialog.lstFields, u"Адрес, Имя"_s);
    EXPECT_EQ(GetControlText(dialog.lstFields), u"Имя, Адрес"_s);
    SetControlValue(dialog.dtpBorn, u"29.02.1992"_s);
    EXPECT_EQ(GetControlText(dialog.dtpBorn), Values::MakeDate(1992, 2, 29));
}

TEST(Controls, TheFirstEmptyRequiredFieldIsNamedAndGetsTheFocus) {
    ToldMessages messages;
    Dialog dialog;
    SetRequired(*dialog.txtName, true);
    SetRequired(*dialog.dtpBorn, true);
    dialog.dtpBorn->setEnabled(false);
    dialog.txtName->setText(u"  "_s);
    EXPECT_FALSE(CheckRequiredControls(dialog));
    EXPECT_FALSE(CheckRequiredField(*dialog.txtName));
    EXPECT_EQ(messages.told,
              QStringList({u"Обязательные поля!|Заполните обязательное поле 'Фамилия' !"_s,
                           u"|Заполните обязательное поле 'Фамилия'!"_s}));
    EXPECT_EQ(dialog.focusWidget(), dialog.txtName);

    dialog.txtName->setText(u"Ильин"_s);
    EXPECT_TRUE(CheckRequiredControls(dialog)) << "a disabled control can't be filled";
}
