/*
 * Copies, moves or deletes the files that a column of a grid names, and checks which of them
 * exist. The three commands that handle files go through `Run`, which builds a `FileRun` for one
 * pass: its constructor lists the files and refuses what is not allowed, then `Transfer` or
 * `Delete` walks the list. Each step on a file passes through `Attempt`, which turns errors into
 * counts and questions, and `Report` finishes the pass and tells the result from those counts. The
 * existence check uses the same list but changes nothing and keeps its own count.
 */
#include "grid/table/commands/filecommands.h"

#include "db/records/fieldfiles.h"
#include "db/records/rowsave.h"
#include "db/rows/navigation.h"
#include "db/users/rights.h"
#include "grid/editing/rowactions.h"
#include "grid/table/commands/shownrecords.h"
#include "grid/table/mygrid.h"
#include "grid/table/tablegrid.h"
#include "ui/boxes/filedialogs.h"
#include "ui/boxes/messagebox.h"
#include "ui/grid/gridcontrol.h"
#include "util/files/fileerror.h"
#include "util/messages.h"
#include "util/values/value.h"

#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace {

using Outcome = FieldFiles::Outcome;

void ShowStatus(const QString& text) {
    Messages::Installed().ShowStatus(text);
}

/// Leaves out the records whose field is empty.
std::vector<NamedFile> NamedFiles(const GridControl& grid, const QString& field, FileScope scope) {
    const int keyIndex = ShownField::Of(grid, field).keyIndex;
    // The bookmarks are visited on a clone, so that the grid's own recordset keeps its current
    // row.
    const std::unique_ptr<Recordset> rows = grid.DataSource()->Clone();
    // Stays empty when nothing is marked, or when the current record is wanted and there is none.
    // The last branch serves both the current file and the current folder.
    QVariantList bookmarks;
    if (scope == FileScope::Marked)
        bookmarks = grid.SelBookmarks();
    else if (scope == FileScope::AllShown)
        bookmarks = TableGrid::Of(grid).MatchingRows();
    else if (RecordsetPosition(grid.DataSource().get()) > 0)
        bookmarks += grid.Bookmark();

    std::vector<NamedFile> files;
    for (const QVariant& bookmark : std::as_const(bookmarks)) {
        try {
            rows->SetBookmark(bookmark);
            const QString path = Values::ToText(rows->Fields(field).Value()).trimmed();
            if (!path.isEmpty())
                files.push_back({keyIndex < 0 ? QVariant() : rows->Fields(keyIndex).Value(), path});
        } catch (const DbError& error) {
            // A row that was deleted since the bookmarks were taken is left out; another error
            // ends the whole listing.
            if (error.kind() != DbError::Kind::RowGone)
                throw;
        }
    }
    return files;
}

/// Returns the path in quotes, with the record that names it.
QString Described(const NamedFile& file) {
    const QString key = Values::ToText(file.key);
    return u'"' + file.path + u'"' +
           (key.isEmpty() ? QString() : u" указанный в записи ID="_s + key);
}

/// One command on the files of a column, and its counts.
class FileRun {
public:
    FileRun(MyGrid& owner, GridControl& grid, const QString& field, FileScope scope, bool changes);

    void Transfer();
    void Delete();

private:
    /// Returns the word for what the run handles.
    QString Noun(QStringView file, QStringView folder) const {
        return (m_isFolder ? folder : file).toString();
    }
    /// Both return false when the user stops the run.
    bool TransferOne(const NamedFile& file);
    bool Attempt(const std::function<Outcome()>& step, Outcome& outcome);
    bool ConfirmDeletion() const;
    /// Shows the changed records, then `notice` when one item went well, else a box with `summary`.
    void Report(const QString& notice, QString summary, const QString& title = {});

    MyGrid& m_owner;
    // Becomes null if the grid is destroyed during the run, which `Report` tests before it
    // refreshes the records.
    const QPointer<GridControl> m_grid;
    const QString m_caption;
    const FileScope m_scope;
    // The initialisers below build on one another: this one needs `m_scope`, `m_files` needs
    // `m_shown`, and `m_isSingle` needs `m_files`. Keep the order of declaration.
    const bool m_isFolder = m_scope == FileScope::CurrentFolder;
    const bool m_changes;
    const ShownField m_shown;
    FieldFiles m_files;
    // One marked record counts as single and gets a short notice. A run over all shown records
    // gets the summary box even if it found one file.
    const bool m_isSingle = m_scope != FileScope::AllShown && m_files.Files().size() == 1;
    // An item that raised an error counts as failed, not as skipped. Only `Delete` adds to the
    // missing ones.
    int m_done = 0;
    int m_missing = 0;
    int m_skipped = 0;
    int m_failed = 0;
};

// The column must exist, since its caption is read without a test; `Run` makes sure of that. The
// checks in the body come before the command itself is called, so a refusal leaves the files
// alone.
FileRun::FileRun(MyGrid& owner, GridControl& grid, const QString& field, FileScope scope,
                 bool changes)
    : m_owner(owner),
      m_grid(&grid),
      m_caption(grid.FindColumn(field)->Caption()),
      m_scope(scope),
      m_changes(changes),
      m_shown(ShownField::Of(grid, field)),
      m_files(m_shown.table, m_shown.field, NamedFiles(grid, field, scope)) {
    if (m_shown.keyIndex < 0)
        throw DbError::ReadOnly(
            u"Для выполнения данной операции в таблице необходимо наличие поля ID!"_s);
    // Copying leaves the records as they are, so it needs no right to change them.
    if (changes && !OffersChanges(owner, grid))
        throw ChangeRefusal();
    if (changes)
        RequireChangeableField(m_shown.table, m_shown.field);
}

// Returns whether the run goes on. A missing file is neither an error nor counted here: the caller
// sees it in `outcome` and decides.
bool FileRun::Attempt(const std::function<Outcome()>& step, Outcome& outcome) {
    QString reason;
    try {
        outcome = step();
        m_done += outcome == Outcome::Done;
        m_skipped += outcome == Outcome::Skipped;
        return true;
    } catch (const FileError& error) {
        reason = error.Text();
    } catch (const DbError& error) {
        reason = u"Ссылка не изменена. "_s + error.Text();
    }
    // Keeps a failed step from being taken for a missing file, which would make `TransferOne`
    // offer a retry. `m_skipped` is not raised.
    outcome = Outcome::Skipped;
    ++m_failed;
    if (!m_isSingle)
        return Messages::Installed().AskYesNo(reason + u"\n\nПродолжить с остальными файлами?"_s);
    // With a single item there is nothing to continue with, so the reason is shown without a
    // question and the run ends.
    Messages::Installed().ShowMessage(reason, Messages::Icon::Critical);
    return false;
}

bool FileRun::TransferOne(const NamedFile& file) {
    const auto step = [&] {
        if (m_isFolder)
            return m_files.CopyFolder(file);
        return m_changes ? m_files.Move(file) : m_files.Copy(file);
    };
    Outcome outcome{};
    // Whatever is not missing has been dealt with in `Attempt`, so only a missing file leads to
    // the question below.
    if (const bool goesOn = Attempt(step, outcome); outcome != Outcome::Missing)
        return goesOn;
    // All three texts go into one `arg` call, so a "%1" within a file name is not replaced in its
    // turn.
    const auto answer = MsgBox(
        {.text =
             u"%1 %2 не существует! Прервать процесс, повторить попытку или пропустить %3?"_s.arg(
                 Noun(u"Файл", u"Папка"), Described(file), Noun(u"данный файл", u"данную папку")),
         .icon = QMessageBox::Question,
         .buttons = QMessageBox::Abort | QMessageBox::Retry | QMessageBox::Ignore});
    if (answer != QMessageBox::Retry)
        return answer == QMessageBox::Ignore;
    // There is one retry. If the file is still missing, the user is told and the run goes on to
    // the next one, because `Attempt` returns true for a missing file.
    const bool goesOn = Attempt(step, outcome);
    if (outcome == Outcome::Missing)
        Messages::Installed().ShowMessage(Noun(u"Файл не найден!", u"Папка не найдена!"),
                                          Messages::Icon::Information);
    return goesOn;
}

void FileRun::Transfer() {
    const bool isMove = m_changes;
    ShowStatus(u"Выберите папку, куда %1 файлы"_s.arg(isMove ? u"переместить"_s : u"копировать"_s));
    const QString folder = BrowseForFolder(u"Выберите папку"_s);
    // No folder was chosen. Nothing has been done yet, so the run ends without a report.
    if (folder.isEmpty())
        return ShowStatus(u"Готово"_s);
    m_files.SetTargetFolder(folder);
    const std::vector<NamedFile>& files = m_files.Files();
    for (size_t i = 0; i < files.size(); ++i) {
        // The percentage counts the files already handled: the third of eight shows 2 * 100 / 8 =
        // 25. It starts at 0 and does not reach 100.
        ShowStatus(u"%1 %2 ... (%3%)"_s.arg(isMove ? u"Перемещаем"_s : u"Копируем"_s,
                                            m_isSingle ? Noun(u"файл", u"папку") : u"файлы"_s,
                                            QString::number(i * 100 / files.size())));
        // Stopping leaves only the loop. The report still follows, as the files before this one
        // have been transferred.
        if (!TransferOne(files[i]))
            break;
    }
    if (!isMove)
        return Report(
            Noun(u"Файл скопирован.", u"Папка скопирована."),
            u"Копирование файлов завершено. Всего было откопировано файлов: %1"_s.arg(m_done));
    const qsizetype kept = m_files.OriginalsKept();
    Report(
        u"Файл перемещен. Путь к файлу был изменен."_s +
            (kept > 0 ? u" Прежний файл остался: на него ссылаются другие записи."_s : QString()),
        u"Перемещение файлов завершено. Всего было перемещено файлов: %1"_s.arg(m_done) +
            (m_done > 0 ? u"\nСсылки были изменены."_s : QString()) +
            (kept > 0 ? u"\nОстались и на прежнем месте, потому что на них ссылаются другие "
                        u"записи: %1"_s.arg(kept)
                      : QString()));
}

bool FileRun::ConfirmDeletion() const {
    Messages& messages = Messages::Installed();
    // Without a file in the current record there is nothing to ask, and the deletion ends
    // silently. The test has to come first, because the question reads the first item.
    if (m_scope == FileScope::Current || m_isFolder)
        return !m_files.Files().empty() &&
               messages.AskDestructive(
                   u"Удалить %1 \"%2\"?"_s.arg(Noun(u"файл", u"папку"), m_files.Files()[0].path),
                   u"Удаление "_s + Noun(u"файла", u"папки"));
    const bool isAll = m_scope == FileScope::AllShown;
    return messages.AskDestructive(
        u"Удалить %1 файлы и ссылки на них, содержащиеся в поле \"%2\"?\n(Всего %3ссылок на файлы: "
        "%4)"_s.arg(isAll ? u"ВСЕ"_s : u"все отмеченные"_s, m_caption,
                    isAll ? QString() : u"отмечено "_s, QString::number(m_files.Files().size())),
        u"Удаление файлов"_s);
}

void FileRun::Delete() {
    if (!ConfirmDeletion())
        return;
    for (const NamedFile& file : m_files.Files()) {
        ShowStatus(u"Удаление %1 %2"_s.arg(Noun(u"файла", u"папки"), file.path));
        Outcome outcome{};
        if (!Attempt([&] { return m_files.Delete(file, m_isFolder); }, outcome))
            break;
        // `Attempt` has counted the deleted files; those that were not found are counted here,
        // since their links are reported as removed too.
        m_missing += outcome == Outcome::Missing;
    }
    QString summary = u"Удаление файлов завершено. Всего было удалено файлов: %1"_s.arg(m_done);
    // With 5 files deleted and 2 not found, the summary tells of 5 deleted files, 7 removed links
    // and 2 missing files.
    if (m_missing > 0)
        summary +=
            u"\nУдалено ссылок на файлы: %1\nНе было найдено файлов: %2"_s.arg(m_done + m_missing)
                .arg(m_missing);
    Report(Noun(u"Файл удален", u"Папка удалена"), summary, u"Удаление файлов"_s);
}

// Also runs after a pass that was stopped halfway, so the records changed until then are shown.
void FileRun::Report(const QString& notice, QString summary, const QString& title) {
    m_files.Finish();
    if (m_changes && m_grid)
        ShowChangedRecords(m_owner, *m_grid);
    ShowStatus(u"Готово"_s);
    Messages& messages = Messages::Installed();
    if (m_isSingle && m_skipped > 0)
        return messages.ShowNotice(ChangeRefusal().Text(), 2);
    // The notice about a moved file is about 40 characters long and gets 2; with the sentence
    // about the original that stayed, it exceeds 60 and gets 5.
    if (m_isSingle && m_done + m_missing > 0)
        return messages.ShowNotice(notice, notice.size() > 60 ? 5 : 2);
    // The single item failed or was missing, and the user has already been told or asked about it.
    if (m_isSingle)
        return;
    if (m_skipped > 0)
        summary += u'\n' + BuildSkippedText(m_skipped);
    if (m_failed > 0)
        summary += u"\nНе удалось обработать файлов: %1"_s.arg(m_failed);
    messages.ShowMessage(summary, Messages::Icon::Information, title);
}

void Run(MyGrid& owner, GridControl& grid, const QString& field, FileScope scope, bool changes,
         void (FileRun::*command)()) {
    // The pending edit is committed first, so that the paths are read from saved rows; a refused
    // commit ends the command. The column is tested because the constructor of `FileRun` relies on
    // it.
    if (!owner.CommitPending() || !grid.DataSource() || !grid.FindColumn(field))
        return;
    try {
        RunRecordOperation(u"FieldFiles"_s, [&] {
            FileRun run(owner, grid, field, scope, changes);
            (run.*command)();
        });
    } catch (const FileError& error) {
        // Errors of single files end in `Attempt`. One that arises outside it arrives here, where
        // the status line may still show a step of the run.
        ShowStatus(u"Готово"_s);
        Messages::Installed().ShowMessage(error.Text(), Messages::Icon::Critical);
    }
}

}  // namespace

void CopyFieldFiles(MyGrid& owner, GridControl& grid, const QString& field, FileScope scope) {
    Run(owner, grid, field, scope, false, &FileRun::Transfer);
}

void MoveFieldFiles(MyGrid& owner, GridControl& grid, const QString& field, FileScope scope) {
    // `TransferOne` copies a folder whatever `m_changes` says, so a move of one would leave the
    // original in place and still be reported as a move.
    Q_ASSERT(scope != FileScope::CurrentFolder);
    Run(owner, grid, field, scope, true, &FileRun::Transfer);
}

void DeleteFieldFiles(MyGrid& owner, GridControl& grid, const QString& field, FileScope scope) {
    Run(owner, grid, field, scope, true, &FileRun::Delete);
}

void CheckFilesExistence(const GridControl& grid, const QString& field) {
    if (!grid.DataSource() || !grid.FindColumn(field))
        return;
    RunRecordOperation(u"CheckFilesExistence"_s, [&] {
        const QString title = u"Проверка существования файлов"_s;
        // Resets the status line on every way out, including an exception and the user's wish to
        // stop.
        const auto idle = qScopeGuard([] { ShowStatus(u"Готово"_s); });
        ShowStatus(title + u"..."_s);
        Messages& messages = Messages::Installed();
        const std::vector<NamedFile> files = NamedFiles(grid, field, FileScope::AllShown);
        size_t missing = 0;
        for (const NamedFile& file : files) {
            ShowStatus(u"Проверка существования файла "_s + file.path);
            // The file counts as existing if either form of the search returns a path.
            if (!file.Find().isEmpty() || !file.Find(true).isEmpty())
                continue;
            // Yes stops the check without a summary, while No counts the file as missing and goes
            // on.
            if (messages.AskYesNo(
                    u"Файл %1 не существует. Прервать процесс проверки?"_s.arg(Described(file)),
                    title))
                return;
            ++missing;
        }
        // The guard acts only after `ShowMessage` has returned, so the status line is reset here
        // before the result appears.
        ShowStatus(u"Готово"_s);
        // With 10 files of which 3 are missing, the numbers are 10, 7 and 3. Records with an empty
        // field are not among them.
        messages.ShowMessage(
            u"Проверка существования файлов завершена. Всего было проверено "
            "файлов: %1, всего существует файлов: %2, не существует файлов: %3"_s.arg(files.size())
                .arg(files.size() - missing)
                .arg(missing),
            Messages::Icon::Information, title);
    });
}
