#include "grid/editing/rowactions.h"

#include "db/cdb.h"
#include "db/rows/navigation.h"
#include "db/users/rights.h"
#include "grid/cells/currentrow.h"
#include "grid/columns/columnlookup.h"
#include "ui/controls/value.h"
#include "ui/grid/gridcontrol.h"
#include "util/messages.h"
#include "util/text/quote.h"
#include "util/text/russian.h"

using namespace Qt::StringLiterals;

bool StartNewRow(GridControl& grid) {
    SetFocusSafe(&grid);
    if (!MayAdd(grid.Table().name)) {
        Messages::Installed().ShowNotice(ChangeRefusal().Text(), 2);
        return false;
    }
    // The defaults show at once. The row is saved only when the user enters something.
    if (!grid.GoToNewLine() || !grid.StartRow())
        return false;
    grid.SetCol(GetFirstEditableColumnIndex(grid));
    grid.SetEditActive(true);
    return true;
}

void StartEditing(GridControl& grid) {
    if (RecordsetPosition(grid.DataSource().get()) == 0)
        return;
    SetFocusSafe(&grid);
    const bool isHere = grid.Col() >= 0 && IsColumnEditable(grid.Columns(grid.Col()));
    const int column = isHere ? grid.Col() : GetFirstEditableColumnIndex(grid);
    if (column < 0 || grid.Columns(column).Locked())
        return Messages::Installed().ShowMessage(
            u"Редактирование невозможно: нет полей доступных для редактирования!"_s,
            Messages::Icon::Critical);
    grid.SetCol(column);
    grid.SetEditActive(true);
}

namespace {

/// Returns " из таблицы "Пациенты" (tblPatients)", or an empty text for a grid without a table.
QString FromTable(const GridControl& grid, const QString& caption = {}) {
    const QString shown = grid.Table().caption;
    const QString table = grid.Table().name;
    if (shown.isEmpty())
        return {};
    return u" из таблицы "_s + QuoteValue(caption.isEmpty() ? shown : caption, u'"') +
           (table.isEmpty() ? QString() : u" (%1)"_s.arg(table));
}

QString CurrentRecord(const GridControl& grid) {
    return QString(u"текущую запись "_s + GetRecordIdText(grid.DataSource().get(), {}, true))
        .trimmed();
}

}  // namespace

QString FirstValues(const GridControl& grid) {
    constexpr int enough = 3;
    QStringList texts;
    for (const GridColumn* column : grid.ColumnsInOrder()) {
        const bool tellsWhich = column->Visible() && !column->Confidential() &&
                                !column->DataField().endsWith(u"ID") &&
                                column->Items().GetPresentation() != ValueItems::CheckBox;
        const QString text = tellsWhich ? column->Text().simplified().left(50) : QString();
        if (!text.isEmpty() && texts.size() < enough)
            texts += text;
    }
    return texts.isEmpty() ? QString() : u"\n\n"_s + texts.join(u", ");
}

bool ShowSingleMark(GridControl& grid) {
    const QVariantList marked = grid.SelBookmarks();
    return marked.size() != 1 || grid.Bookmark() == marked.front() ||
           grid.SetBookmark(marked.front());
}

QString BuildDeleteConfirmation(const GridControl& grid, bool onlyLink, const QString& caption) {
    const qsizetype marked = grid.SelBookmarks().size();
    const QString which = marked > 0
                              ? u"выделенные записи (всего %1)"_s.arg(marked)
                              : CurrentRecord(grid) + (onlyLink ? u" - ссылку"_s : QString());
    return u"Удалить "_s + which + FromTable(grid, caption) + u'?' +
           (marked > 1 ? QString() : FirstValues(grid));
}

QString BuildDuplicateConfirmation(const GridControl& grid) {
    return u"Дублировать "_s + CurrentRecord(grid) + FromTable(grid) + u'?' + FirstValues(grid);
}

QString BuildDuplicatedNotice(int copies) {
    const QString times = copies > 1 ? u" %1 %2"_s.arg(copies).arg(TimesWord(copies)) : QString();
    return u"Запись дублирована"_s + times;
}

QString BuildKeptRowsText(qsizetype rows) {
    return rows == 0 ? QString()
                     : u"\n\nПоказанные записи, которые уже не подходят под фильтр, останутся без "
                       u"изменений (всего %1)."_s.arg(rows);
}

QString BuildSkippedText(int records) {
    return u"Пропущено записей, которые нельзя изменить: %1"_s.arg(records);
}

QString BuildRemainingRowsWarning(const RecordDeletion& deletion,
                                  const std::vector<LinkedTable>& deletedWith) {
    return BuildRemainingRowsWarning(deletion.RemainingRows(deletedWith), deletion.Count() > 1);
}

bool RunRecordOperation(const QString& place, const std::function<void()>& operation) {
    try {
        operation();
        return true;
    } catch (const DbError& error) {
        Messages& messages = Messages::Installed();
        if (error.kind() == DbError::Kind::Denied)
            messages.ShowNotice(error.Text(), 2);
        else if (error.kind() == DbError::Kind::RowGone || error.kind() == DbError::Kind::ReadOnly)
            messages.ShowMessage(error.Text(), Messages::Icon::Information);
        else
            messages.ShowErrorMessage(place, error);
        return false;
    }
}

RecordDeletion PrepareDeletion(const GridControl& grid, const QVariantList& bookmarks) {
    RecordDeletion deletion(grid.Table().name, *grid.DataSource(), bookmarks);
    if (deletion.Count() == 0)
        throw deletion.ProtectedCount() > 0 ? DeletionRefusal() : DbError::RowGone();
    return deletion;
}

bool ConfirmDeletion(const QString& question, qsizetype rowCount, const QString& news) {
    const QString title = u"Подтверждение удаления записи"_s;
    Messages& messages = Messages::Installed();
    return rowCount > 1 || !news.isEmpty() ? messages.AskDestructive(question + news, title)
                                           : messages.AskYesNo(question, title);
}

bool AskWithLinks(const RecordDeletion& deletion,
                  const std::function<bool(const QString& news)>& ask) {
    QSet<QString> told = deletion.LinkedRows();
    for (QString news; ask(news);) {
        const QSet<QString> now = deletion.LinkedRows();
        if (told.contains(now))
            return true;
        told = now;
        news = u"\n\nПока Вы отвечали, кто-то добавил связанные записи. Проверьте ещё раз."_s;
    }
    return false;
}

bool DeleteSelectedRows(GridControl& grid) {
    QVariantList rows = grid.SelBookmarks();
    if (rows.isEmpty())
        rows = {grid.Bookmark()};
    bool isDeleted = false;
    RunRecordOperation(u"DeleteRows"_s, [&] {
        RecordDeletion deletion = PrepareDeletion(grid, rows);
        if (!ShowSingleMark(grid))
            return;
        const QString question = BuildDeleteConfirmation(grid);
        const auto ask = [&](const QString& news) {
            return ConfirmDeletion(question + BuildRemainingRowsWarning(deletion, {}),
                                   deletion.Count(), news);
        };
        if (!AskWithLinks(deletion, ask))
            return;
        grid.DiscardRow();
        deletion.Run();
        isDeleted = true;
    });
    return isDeleted;
}
