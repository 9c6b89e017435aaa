#include "data/backend.h"
#include "data/unansweredcommit.h"
#include "db/cdb.h"
#include "db/formulas/fielddefaults.h"
#include "db/records/duplicatevalue.h"
#include "db/rows/navigation.h"
#include "db/users/rights.h"
#include "grid/boxes/mybox.h"
#include "grid/cells/dataerrors.h"
#include "grid/editing/rowdefaults.h"
#include "grid/table/mygrid.h"
#include "record/form/frmdetails.h"
#include "ui/boxes/messagebox.h"
#include "ui/controls/value.h"
#include "ui/grid/gridcontrol.h"
#include "util/messages.h"
#include "util/text/quote.h"
#include "util/values/value.h"

#include <QScopeGuard>
#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

namespace {

void ReportFailedSave(const DbError& error, bool isNew) {
    using enum DbError::Kind;
    Messages& messages = Messages::Installed();
    const QString hint = u"На файл БД должны быть разрешения на запись на уровне ОС!"_s;
    const bool isFile = !CDb::Instance().Con().IsOnServer();
    const QString doubt = isNew ? TextOfDoubtfulRecord(error, u"\"Отмена\""_s) : QString();
    if (!doubt.isEmpty())
        messages.ShowMessage(doubt, Messages::Icon::Warning);
    else if (dynamic_cast<const UnansweredCommit*>(&error))
        messages.ShowMessage(
            u"Связь с сервером прервалась, пока он сохранял изменения.\n\nКогда она восстановится, "
            u"нажмите \"ОК\" ещё раз: дважды ничего не сохранится."_s,
            Messages::Icon::Warning);
    else if (error.kind() == Denied || error.kind() == RowGone || error.kind() == Locked)
        messages.ShowMessage(error.Text(), Messages::Icon::Warning);
    else if (error.kind() == ReadOnly)
        messages.ShowMessage(
            error.Text() + (isFile && IsDatabaseReadOnly(error) ? u"\n\n"_s + hint : QString()),
            Messages::Icon::Warning);
    else
        messages.ShowErrorMessage(u"frmDetails.Save"_s, error,
                                  {.suffix = error.kind() == Other && isFile ? hint : QString()});
}

}  // namespace

bool frmDetails::Save() {
    // Messages let events run, such as the second half of a double click.
    if (m_isSaving || !m_mayWrite)
        return false;
    const QScopedValueRollback saving(m_isSaving, true);
    const ReadBatch batch(CDb::Instance().Con());
    try {
        // Before the checks, which would take the record for another one with the same values.
        if (m_unanswered && CompleteUnansweredSave())
            return true;
        // A record that was only looked at is not checked, so it can always be closed by OK.
        const bool isTouched = AddNewMode() || m_record.HasInput() || !m_record.Changes().empty();
        if (isTouched && !(ApplyFormulaDefaults() && CheckBoxes() && CheckUniqueFieldsOnForm()))
            return false;
        return Write();
    } catch (const DbError& error) {
        ReportFailedSave(error, AddNewMode());
        return false;
    }
}

bool frmDetails::CheckBoxes() {
    const auto isEmpty = [&](const QString& field) {
        const std::optional<ViewField> shown = m_record.FindField(field);
        return shown && Values::ToText(shown->value).trimmed().isEmpty();
    };
    for (MyBox* box : m_record.ShownBoxes()) {
        if (!box->IsEditable() || box->MainType() == MyBox::Picture)
            continue;
        // This also finds the record that a typed name stands for.
        if (!box->CheckValue()) {
            FocusBox(*box);
            return false;
        }
        // A joined box stands for its foreign key.
        const QString field = box->ForeignKey().isEmpty() ? box->DataField() : box->ForeignKey();
        if (box->Required() && box->MainType() != MyBox::CheckBox && isEmpty(field)) {
            FocusBox(*box);
            Messages::Installed().ShowMessage(
                u"Заполните обязательное поле %1 !"_s.arg(QuoteValue(box->Caption().remove(u':'))),
                Messages::Icon::Warning, u"Обязательные поля!"_s);
            return false;
        }
    }
    return true;
}

bool frmDetails::ApplyFormulaDefaults() {
    QStringList done;
    for (MyBox* box : m_record.ShownBoxes()) {
        // A joined box stands for its foreign key, which a name that is still typed changes.
        const bool isJoined = !box->ForeignKey().isEmpty();
        const QString field = isJoined ? box->ForeignKey() : box->DataField();
        if (!box->IsEditable() || done.contains(field) || !m_record.FindField(field))
            continue;
        done += field;
        if (isJoined && !box->CheckValue()) {
            FocusBox(*box);
            return false;
        }
        ViewField shown = *m_record.FindField(field);
        shown.caption = box->Caption();
        const std::optional<QString> value =
            RecalculateDefault(shown, m_settings, m_record, box->Join());
        if (!value)
            return false;
        if (!value->isEmpty() && isJoined)
            LinkToRecord(*this, field, *value);
        else if (!value->isEmpty())
            box->SetValue(*value);
    }
    return true;
}

bool frmDetails::CheckUniqueFieldsOnForm() {
    QStringList fields;
    for (const auto& [field, value] : m_record.Changes())
        fields += field;
    for (const auto& [field, value] : m_record.Presets())
        if (!HasRunningNumber(DbTable(), field))
            fields += field;
    const std::optional<DuplicateValue> duplicate = FindDuplicateValue(m_record, fields, Key());
    if (!duplicate)
        return true;
    if (MyBox* box = m_record.BoxOf(duplicate->field)) {
        FocusBox(*box);
        // Typed behind the old number, the new one would be a third.
        SetFocusSafe(box->MainControl(), {.selectAll = true});
    }
    MsgBoxText text{.text = duplicate->message,
                    .title = u"Повторяющееся значение"_s,
                    .icon = QMessageBox::Warning};
    if (Values::HasValue(duplicate->key)) {
        InstallMsgBoxHook(u"Перейти..."_s);
        text.text += u" Кнопка \"Перейти...\" покажет ту запись."_s;
        text.buttons |= QMessageBox::Cancel;
    }
    if (MsgBox(text) != QMessageBox::Cancel || !m_host || !m_grid)
        return false;
    if (m_isSubTable)
        FindRecordByKey(m_grid->DataSource().get(), m_record.KeyField(), duplicate->key);
    else
        m_host->Refresh({.goToId = duplicate->key.toInt()});
    return false;
}

bool frmDetails::Write() {
    Messages& messages = Messages::Installed();
    const bool isNew = AddNewMode();
    if (!isNew && !Values::HasValue(Key())) {
        if (m_record.Changes().empty())
            return true;
        messages.ShowMessage(
            u"Обновление через форму невозможно, поскольку не определено "
            u"значение ключевого поля. Таблице необходимо иметь поле ID."_s,
            Messages::Icon::Critical);
        return false;
    }
    SaveOptions options{
        .automatic = m_record.Presets(), .view = &m_record, .unanswered = &m_unanswered};
    if (isNew && m_parent)
        options.parent = m_parent->link;
    FieldValues seen = m_record.SeenValues();
    if (!isNew)
        options.seen = &seen;
    const SaveResult saved = [&] {
        const QScopeGuard told([&] { m_record.SetSeenValues(seen); });
        messages.ShowStatus(isNew ? u"Добавляем..."_s : u"Сохраняем..."_s);
        const QScopeGuard idle([&] { messages.ShowStatus(u"Готово"_s); });
        return SaveRecord(DbTable(), Key(), m_record.Changes(), options);
    }();
    // A new record without any value is not added.
    if (Values::HasValue(saved.key))
        ShowSaved(saved, isNew);
    return true;
}

bool frmDetails::CompleteUnansweredSave() {
    const bool isStored = CDb::Instance().Con().GetBackend().WasStored(m_unanswered->commit);
    const UnansweredSave save = *std::exchange(m_unanswered, {});
    if (!isStored)
        return false;
    FieldValues later = m_record.Changes();
    // What was saved may have been taken back since.
    for (const auto& [field, value] : save.values) {
        const std::optional<ViewField> shown = m_record.FindField(field);
        if (shown &&
            std::ranges::find(later, field, &FieldValues::value_type::first) == later.end())
            later.emplace_back(field, shown->value);
    }
    std::erase_if(later, [&](const auto& value) {
        return std::ranges::find(save.values, value) != save.values.end();
    });
    FinishFollowUp(save.result.followUp);
    ShowSaved(save.result, AddNewMode());
    for (const auto& [field, value] : later)
        m_record.Assign(field, value);
    return later.empty();
}

void frmDetails::ShowSaved(const SaveResult& saved, bool isNew) {
    Messages& messages = Messages::Installed();
    // The change may have put the record out of the user's reach.
    m_mayWrite = MayOffer([&] { return MayChange(DbTable(), saved.key); });
    m_record.LoadSaved(saved.key);
    ShowRecordState();
    if (saved.followUp.listsChanged && m_host)
        m_host->RefreshSettings();
    RefreshGrid(isNew ? saved.key : QVariant());
    if (isNew && !TellRenewedNumbers(saved.followUp))
        messages.ShowNotice(u"Запись добавлена"_s, 2);
}

void frmDetails::PictureStored() {
    RefreshGrid({});
}

void frmDetails::RefreshGrid(const QVariant& addedKey) {
    if (!m_host || m_host->IsClosed())
        return;
    // Also for a sub-table, whose triggers may have changed the record above.
    m_host->MainGrid().Refresh();
    m_host->Refresh({.keepPoz = true,
                     .refreshTree = !m_isSubTable,
                     .goToId = m_isSubTable ? 0 : addedKey.toInt(),
                     .afterSave = true});
    if (!m_isSubTable || !m_grid)
        return;
    m_host->RquerySub();
    if (addedKey.isValid())
        FindRecordByKey(m_grid->DataSource().get(), m_record.KeyField(), addedKey);
}
