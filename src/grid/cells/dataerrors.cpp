#include "grid/cells/dataerrors.h"

#include "data/unansweredcommit.h"
#include "ui/grid/gridcontrol.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

namespace {

/// Returns the text of an error with the captions of fields in place of their names.
QString TextWithCaptions(const GridControl& grid, const DbError& error) {
    QString text = error.Text();
    for (const GridColumn* column : grid.ColumnsInOrder()) {
        for (const QString& named : {u"Поле '%1'"_s, u"поля '%1'"_s})
            text.replace(named.arg(column->DataField()), named.arg(column->Caption()));
    }
    return text;
}

}  // namespace

bool IsDatabaseReadOnly(const DbError& error) {
    return error.kind() == DbError::Kind::ReadOnly &&
           error.Text().startsWith(DbError::ReadOnly().Text());
}

QString TextOfDoubtfulRecord(const DbError& error, const QString& undo) {
    if (dynamic_cast<const PossibleRepetition*>(&error))
        return u"Сервер ответил: предыдущие изменения сохранены.\n\n"
               u"Если вы ввели ту же запись ещё раз, нажмите ОК, потом %1, "
               u"потом F5. Введите её снова, только если её нет в таблице.\n\n"
               u"Если это другая запись, сохраните её ещё раз."_s.arg(undo);
    const auto* unanswered = dynamic_cast<const UnansweredCommit*>(&error);
    if (unanswered && unanswered->Commit() == 0)
        return u"Связь с сервером прервалась, пока он сохранял запись.\n\n"
               u"Нажмите ОК, потом %1, иначе запись может сохраниться дважды. "
               u"Когда связь восстановится, нажмите F5 и введите запись снова, только если её "
               u"нет в таблице."_s.arg(undo);
    return {};
}

void HandleGridDataError(GridControl& grid, const DbError& error, bool& shown) {
    Messages& messages = Messages::Installed();
    const QString doubt = grid.GetAddState() == GridControl::NewRowPending
                              ? TextOfDoubtfulRecord(error, u"Esc"_s)
                              : QString();
    if (!doubt.isEmpty()) {
        messages.ShowMessage(doubt, Messages::Icon::Warning);
        shown = true;
    } else if (error.kind() == DbError::Kind::Duplicate) {
        messages.ShowErrorMessage({}, error);
        shown = true;
    } else if (IsDatabaseReadOnly(error)) {
        messages.ShowNotice(u"Обновление в таблице невозможно."_s, 3);
        shown = true;
    } else if (error.kind() == DbError::Kind::Required || error.kind() == DbError::Kind::TooLong ||
               error.kind() == DbError::Kind::Mismatch) {
        messages.ShowMessage(TextWithCaptions(grid, error), Messages::Icon::Critical);
        shown = true;
    } else if ((error.kind() == DbError::Kind::RowGone || error.kind() == DbError::Kind::Denied) &&
               grid.DataSource() && grid.DataSource()->EditMode() != Recordset::NoEdit) {
        // The row can't be saved as it is, and each attempt to leave it ends here.
        messages.ShowMessage(error.Text() + u"\n\nЧтобы отменить ввод, нажмите ОК, потом Esc."_s,
                             Messages::Icon::Warning);
        shown = true;
    }
}
