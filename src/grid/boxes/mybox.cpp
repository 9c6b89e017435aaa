#include "grid/boxes/mybox.h"

#include "db/currenterror.h"
#include "db/formulas/fielddefaults.h"
#include "db/records/confidential.h"
#include "db/records/uniquevalue.h"
#include "grid/boxes/boxform.h"
#include "grid/boxes/myboxparts.h"
#include "sql/fieldtypes.h"
#include "ui/controls/find.h"
#include "ui/controls/problemtip.h"
#include "ui/controls/value.h"
#include "ui/windows/runlater.h"
#include "util/text/listedtexts.h"
#include "util/values/value.h"

#include <QApplication>
#include <QCheckBox>
#include <QFocusEvent>
#include <QLineEdit>

using namespace Qt::StringLiterals;

MyBox::MyBox(QWidget* parent) : QWidget(parent), d(std::make_unique<Private>()) {
    QSizePolicy policy(QSizePolicy::Preferred, QSizePolicy::Preferred);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
}

MyBox::~MyBox() {
    // The controls refer to the field, and raise events while they are destroyed.
    for (QWidget* control : findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
        control->removeEventFilter(this);
    d->editor.reset();
    qDeleteAll(findChildren<QWidget*>(Qt::FindDirectChildrenOnly));
}

void MyBox::Init(const BoxSource& source) {
    d->source = source;
    d->field = BoxField::Of(source);
    d->type = d->field.EditorType(source.onlyView);
    // A tick can't be covered, so a confidential one is shown as a masked text.
    if (!source.form && d->field.confidential)
        d->type = Text;
    d->editor = MakeBoxEditor(d->type, d->field, source.form);
    setObjectName(u"mbx"_s + source.field);

    QWidget& control = d->editor->Control();
    SetDataField(control, source.field);
    control.setAccessibleName(d->field.caption);
    control.installEventFilter(this);
    if (d->type == DropDown)
        control.findChild<QLineEdit*>()->installEventFilter(this);
    for (QAbstractButton* button : d->editor->Buttons())
        button->installEventFilter(this);
    setFocusProxy(d->type == Picture ? d->editor->Buttons().first() : &control);
    if (source.form && d->field.confidential && !d->field.password && d->type != CheckBox &&
        d->type != Picture)
        new SecretCover(control);

    d->lblCaption = new BoxCaption(d->field.caption, d->field.description);
    d->lblCaption->setBuddy(&control);
    connect(d->lblCaption, &BoxCaption::Clicked, this, [this] {
        SetFocusSafe(MainControl());
        if (auto* tick = qobject_cast<QCheckBox*>(MainControl()))
            tick->click();
    });
    connect(d->editor.get(), &BoxEditor::Changed, this, &MyBox::Changed);
    Arrange();
    Load(Values::Null());
}

QString MyBox::DbTable() const {
    return d->field.table;
}

QString MyBox::DataField() const {
    return d->field.name;
}

QString MyBox::Caption() const {
    return d->field.caption;
}

QString MyBox::Description() const {
    return d->field.description;
}

int MyBox::FieldType() const {
    return d->field.type;
}

MyBox::Type MyBox::MainType() const {
    return d->type;
}

QWidget* MyBox::MainControl() const {
    return &d->editor->Control();
}

bool MyBox::Required() const {
    return d->field.required;
}

bool MyBox::OnlyView() const {
    return d->source.onlyView;
}

bool MyBox::IsEditable() const {
    return d->editable;
}

QString MyBox::ForeignKey() const {
    return d->field.join.foreignKey;
}

const ColumnJoin& MyBox::Join() const {
    return d->field.join;
}

void MyBox::FollowRights() {
    const bool editable = d->field.writable && d->source.form && d->source.form->MayWrite();
    d->editor->SetEditable(editable);
    if (std::exchange(d->editable, editable) != editable)
        ApplyColors();
}

void MyBox::Load(const QVariant& value) {
    const QSignalBlocker silent(this);
    FollowRights();
    d->editor->Show(value);
    d->initValue = value;
    d->proposed = {};
    d->loaded = d->lastChecked = d->lastWarned = d->editor->Value();
}

QVariant MyBox::InitValue() const {
    return d->initValue;
}

/// Returns what the text in the box means. Other editors hold a value.
Values::TypedValue MyBox::Read() const {
    const QVariant value = d->editor->Value();
    if (value.typeId() != QMetaType::QString)
        return {.value = value};
    if (value.toString().isEmpty() && d->field.emptyIsNull)
        return {.value = Values::Null()};
    return ReadTyped(value.toString(), d->field.Typed(), d->initValue);
}

QVariant MyBox::Value() const {
    const Values::TypedValue typed = Read();
    return typed.problem.isEmpty() ? typed.value : d->editor->Value();
}

void MyBox::SetValue(const QVariant& value) {
    d->editor->Show(value);
}

bool MyBox::IsChanged() const {
    return d->editor->Value() != d->loaded;
}

bool MyBox::HasInput() const {
    if (d->field.IsJoined())
        return d->editor->HoldsTypedName();
    return !IsCalcField(d->field.name) && IsChanged() && d->editor->Value() != d->proposed;
}

void MyBox::FillCheckedListBox() {
    d->editor->RefreshList();
}

QString MyBox::Problem() {
    const BoxField& field = d->field;
    if (field.IsJoined())
        return d->editor->LinkToTyped();
    if (!IsChanged() || IsCalcField(field.name))
        return {};
    const Values::TypedValue typed = Read();
    if (!typed.problem.isEmpty())
        return field.confidential
                   ? u"Введенное значение не подходит к полю \"%1\"."_s.arg(field.caption)
                   : typed.problem;
    const QString text = Values::ToText(d->editor->Value());
    const auto listed = text.isEmpty() ? BoxEditor::Listed::Taken : d->editor->TakeFromList();
    if (listed == BoxEditor::Listed::Taken)
        return {};
    if (listed == BoxEditor::Listed::Several)
        return u"Так начинаются несколько значений в списке поля '%1'. Допишите нужное или "
               u"выберите его клавишей F4."_s.arg(field.caption);
    return UnlistedText(field.confidential ? maskedValue : text.left(200), field.caption);
}

bool MyBox::CheckValue() {
    const QString problem = Problem();
    d->lastChecked = d->editor->Value();
    if (problem.isEmpty()) {
        ShowAsStored();
        WarnIfNotUnique();
        return true;
    }
    SetFocusSafe(MainControl());
    ProblemTip::Show(*MainControl(), problem);
    return false;
}

/// Shows "1 500,00р." as the 1500 that it means.
void MyBox::ShowAsStored() {
    if (d->type != Text || !IsChanged() || d->field.password)
        return;
    const QVariant value = Value();
    if (TextToEdit(value, d->field.Typed()) != d->editor->Value())
        d->editor->Show(value);
    d->lastChecked = d->editor->Value();
}

void MyBox::WarnIfNotUnique() {
    const QVariant value = d->editor->Value();
    if (!IsChanged() || d->field.confidential || std::exchange(d->lastWarned, value) == value)
        return;
    // This is only a warning. When the database is locked, the save will say so.
    Step([&] {
        CheckUniqueValue(*d->source.settings, d->field.name, Values::ToText(value),
                         d->source.form->Key());
    });
}

/// Puts the default into an empty box of a new record. In a stored record, whoever only clicks
/// changes nothing.
void MyBox::Enter() {
    const bool takesDefault =
        d->editable && d->type != CheckedList && d->type != CheckBox && !d->field.IsJoined() &&
        d->source.form->AddNewMode() &&
        !d->source.settings->FieldValue(d->field.name, u"DefaultValue"_s).isEmpty();
    if (const QString text = Values::ToText(Value());
        !takesDefault || (!text.isEmpty() && text != u"0"))
        return;
    Step([&] {
        const QString value = GetDefaultValue(DbTable(), DataField(), &d->source.form->View());
        if (value.isEmpty())
            return;
        SetValue(value);
        d->proposed = d->editor->Value();
    });
}

bool MyBox::HoldsDefault() const {
    if (!d->editable || d->field.IsJoined() || Values::ToText(d->editor->Value()).isEmpty())
        return false;
    return d->editor->Value() == d->proposed || (d->source.form->AddNewMode() && !IsChanged());
}

/// Checks a value once, when the user goes on to another box. Cancel must work without a complaint,
/// and OK checks all boxes itself.
void MyBox::Leave() {
    // The click that left the box may have opened a pick list, which a message would cover.
    if (const QWidget* modal = QApplication::activeModalWidget(); modal && modal != window())
        return;
    const QWidget* next = QApplication::focusWidget();
    while (next && !qobject_cast<const MyBox*>(next))
        next = next->parentWidget();
    if (next == this)
        return;
    const bool isUnchecked = next && d->editable && d->editor->Value() != d->lastChecked;
    if (!isUnchecked || CheckValue())
        d->editor->Left();
}

/// Another text of a list replaces the present one as a whole: a town typed behind another would be
/// a new one. So the first click selects it, as does a double click. The next click sets the caret.
void MyBox::SelectByClick(QLineEdit& line, QEvent::Type type) {
    const bool isWhole = line.hasSelectedText() && line.selectedText() == line.text();
    const bool isReplaced = HoldsDefault() || d->HasList();
    if (type == QEvent::MouseButtonPress && std::exchange(d->isFirstClick, false))
        d->selectsOnRelease |= isWhole && isReplaced;
    else if (type == QEvent::MouseButtonDblClick)
        d->selectsWord = isReplaced;
    // The press puts the caret into the text, and a double click selects a word.
    else if (type == QEvent::MouseButtonRelease) {
        const bool selects = std::exchange(d->selectsOnRelease, false) && !line.hasSelectedText();
        if (std::exchange(d->selectsWord, false) || selects)
            line.selectAll();
    }
}

bool MyBox::eventFilter(QObject* watched, QEvent* event) {
    auto* line = qobject_cast<QLineEdit*>(watched);
    if (line)
        SelectByClick(*line, event->type());
    if (line && line != MainControl())
        return false;
    if (event->type() != QEvent::FocusIn && event->type() != QEvent::FocusOut)
        return false;
    const auto& focus = *static_cast<QFocusEvent*>(event);
    // Also after a choice from the pick list.
    d->isFirstClick |= focus.gotFocus();
    if (focus.reason() == Qt::PopupFocusReason || focus.reason() == Qt::ActiveWindowFocusReason)
        return false;
    const bool isEditor = watched == MainControl();
    if (isEditor)
        d->editor->FocusChanged(focus.gotFocus());
    // A message must wait until Qt has moved the focus.
    if (focus.lostFocus())
        RunLater(this, [this] { Leave(); });
    else if (isEditor) {
        Enter();
        d->selectsOnRelease =
            focus.reason() == Qt::MouseFocusReason && (HoldsDefault() || d->HasList());
    }
    return false;
}
