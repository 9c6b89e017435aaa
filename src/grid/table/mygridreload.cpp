#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "db/rows/navigation.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "grid/columns/columnstate.h"
#include "grid/rules/totals.h"
#include "grid/table/mygridparts.h"
#include "sql/text/clauses.h"
#include "ui/windows/heldinput.h"
#include "ui/windows/runlater.h"
#include "util/machine/regstore.h"
#include "util/messages.h"
#include "util/text/numbers.h"
#include "util/text/quote.h"
#include "util/values/value.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QScopeGuard>
#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

namespace {

/// Stays above the rows until the next reload, or the next entry could be made for a stranger.
const QString recordIsUnseen =
    u"Запись сохранена, но здесь её не видно: её скрывают фильтры, условие таблицы или права. "
    u"Проверьте, какая запись выбрана сейчас!"_s;

/// What is told while the table is read. Of the main table everybody knows which one it is.
QString StatusFor(const QString& text, const OpenTable& table) {
    if (text != u"Обновление..." || table.identity.name == u"qdfMain" || table.caption.isEmpty() ||
        table.chooseMode)
        return text;
    return u"Обновление таблицы "_s + QuoteValue(table.caption, u'"') + u"..."_s;
}

}  // namespace

bool MyGrid::Refresh(const GridReload& reload) {
    if (!CDb::Instance().IsOpen()) {
        SetTableCaption({});
        return false;
    }
    if (!d->m_table.IsOpen()) {
        OpenGrid();
        return !IsClosed();
    }
    if (d->reading || !CommitPending())
        return false;
    const ReadBatch batch(CDb::Instance().Con());
    QElapsedTimer time;
    time.start();
    const std::optional<QVariantList> before = d->RowsOnScreen();
    const QVariant place =
        reload.keepPoz && reload.goToId == 0 ? d->grdMain->Bookmark() : QVariant();
    bool done = false;
    {
        const QScopedValueRollback reading(d->reading, true);
        Messages& messages = Messages::Installed();
        if (!reload.statusText.isEmpty())
            messages.ShowStatus(StatusFor(reload.statusText, d->m_table));
        const auto idle = qScopeGuard([&] { messages.ShowStatus(u"Готово"_s); });
        done = d->m_table.IsOpen() && d->ReadTable(reload);
    }
    // Whatever is told lets events run, and they may close the table.
    if (!done || !d->m_table.IsOpen())
        return false;
    if (!ChooseMode())
        d->filters->Save();
    // The start shows its window only when the rows are there.
    d->loadAfterFirstPaint = Host::Installed().IsStarting() && !isVisible();
    if (d->loadAfterFirstPaint)
        return true;
    d->PaintRows();
    // Who has clicked at a patient or button meanwhile meant the rows before.
    const bool isLong = time.hasExpired(HeldInput::longEnoughToClick) ||
                        (reload.afterSave && HeldInput::WasLongEnoughToClick());
    if (before && isLong && (before->isEmpty() || d->RowsOnScreen() != before))
        HeldInput::DropClicksAt({d->grdMain, d->subTables, d->pictures, d->rightPanel, d->tbrMain});
    if (!d->LoadTotalsAndTree(reload))
        return false;
    // The record had left its branch, and is back because the branch is gone.
    if (Values::HasValue(place) && d->grdMain->Bookmark() != place)
        d->grdMain->SetBookmark(place);
    return true;
}

void MyGrid::RefreshIfWritten() {
    CDb& db = CDb::Instance();
    // A server doesn't tell who has written what, so there the number of records decides.
    if (!db.Con().IsOnServer() || db.CountTotal(DbTable(), d->sums) != d->total)
        Refresh({.keepPoz = true, .keepSaved = true, .ifWritten = true});
    else if (!SubTables().isEmpty())
        RquerySub();
}

/// What may take long comes when the rows are on screen already.
bool MyGrid::Private::LoadTotalsAndTree(const GridReload& reload) {
    Count();
    // Behind the last status, or nobody could read what is wrong with a formula.
    ShowTotalsOfAll();
    bool branchIsGone = false;
    try {
        branchIsGone = reload.refreshTree && state.tree && !tree->Refresh();
    } catch (const DbError& error) {
        ShowReadError(error);
        return false;
    }
    return !branchIsGone || owner.Refresh({.statusText = reload.statusText,
                                           .keepPoz = reload.keepPoz,
                                           .goToId = reload.goToId,
                                           .keepSaved = reload.afterSave || reload.keepSaved});
}

void MyGrid::Private::PaintRows() {
    if (!owner.isVisible())
        return;
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    owner.repaint();
}

void MyGrid::paintEvent(QPaintEvent* event) {
    QWidget::paintEvent(event);
    if (!std::exchange(d->loadAfterFirstPaint, false))
        return;
    // Its panes are painted after it.
    const auto show = [this] {
        if (!IsClosed())
            d->LoadTotalsAndTree({.refreshTree = true});
    };
    RunLater(this, show);
}

bool MyGrid::Private::ReadTable(const GridReload& reload) {
    m_problem->hide();
    m_readAgain.stop();
    m_areSumsMissing = false;
    if (!reload.afterSave && !reload.ifWritten)
        sums.Clear();
    const bool isNewSearch =
        !filters->AreApplied() || (state.tree && tree->Condition() != m_table.query.branch);
    try {
        // One that others hold locked is not missing.
        const ReadLock lock(CDb::Instance().Con());
        if (!FindTable())
            return false;
    } catch (const DbError& error) {
        ShowReadFailure(error, isNewSearch);
        return false;
    }
    const bool first = !grdMain->DataSource();
    const bool keepsPlace = reload.keepPoz || CDb::Instance().KeepPoz();
    const QVariant place = keepsPlace ? grdMain->Bookmark() : QVariant();
    const bool wasOnNewLine =
        keepsPlace && grdMain->GetAddState() == GridControl::OnEmptyLine && owner.RecordCount() > 0;
    const int line = grdMain->Row();
    const int leftColumn = HasOwnColumns() ? grdMain->LeftCol() : -1;
    if (first)
        m_table.sort = SortFromText(m_sortPlace.settings->UserValue(m_sortPlace.key));
    try {
        const std::optional<TypedQuery> query = QueryInSqlBox();
        if (query || !reload.afterSave)
            CDb::Instance().Con().FindOthersWrites();
        const std::shared_ptr<Recordset> rows = query ? query->Open() : ReadRows(reload);
        if (!m_table.IsOpen())
            return false;
        panesAreCurrent = false;
        // Who marked three patients must not print all when he comes back to them.
        // The marks of a typed query may belong to other records.
        const bool keepsMarks =
            (reload.keepSaved || reload.afterSave) && reload.goToId == 0 && !typed && !query;
        const QVariantList marked = keepsMarks ? MarksIn(rows) : QVariantList();
        if (!keepsMarks)
            for (GridControl* below : subTables->Grids())
                below->SetSelBookmarks({});
        {
            const HoldEvents hold(*grdMain);
            ShowResult(rows, query);
            if (!marked.isEmpty())
                grdMain->SetSelBookmarks(marked);
            if (first)
                PrepareFirstPaint();
            else if (!wasOnNewLine || reload.goToId != 0 || !grdMain->GoToNewLine())
                GoToPlace(reload, place, line);
            // The user may have scrolled away from the current cell, which new rows bring into
            // view.
            if (HasOwnColumns() && grdMain->LeftCol() != leftColumn)
                grdMain->SetLeftCol(leftColumn);
        }
        QStringList problems{GetRecordRulesProblem(m_table.identity.name),
                             query ? QString() : filters->Problem(), ProblemOfPlace(reload, place)};
        problems.removeAll(QString());
        if (!problems.isEmpty())
            m_problem->ShowProblem(problems.join(u'\n'));
        // The current record may be the same, and what belongs to it another.
        if (!panesAreCurrent)
            FollowRecord();
    } catch (const DbError& error) {
        ShowReadFailure(error, isNewSearch);
        return false;
    }
    return reload.goToId == 0 || GoToNewRecord(reload.goToId);
}

/// Returns the warning that another record than the user's own, `place`, has become current, or an
/// empty text.
QString MyGrid::Private::ProblemOfPlace(const GridReload& reload, const QVariant& place) {
    const bool keepsRecord = reload.goToId == 0 && Values::HasValue(place);
    const bool isLost = keepsRecord && grdMain->Bookmark() != place;
    // The user may come back to the table after several reloads that he has not asked for.
    const bool isUnchosen = reload.keepSaved && keepsRecord && (isLost || place == unchosen);
    unchosen = isUnchosen ? grdMain->Bookmark() : QVariant();
    // The user has not asked for the reload, and would go on with whoever stands first now.
    if (isUnchosen)
        return DbError::ChosenRowGone().Text();
    // The view's own condition or a rule may now leave out what was saved.
    return isLost && reload.afterSave ? recordIsUnseen : QString();
}

/// Patients who were found before must not stand under the name that is searched for now.
void MyGrid::Private::ShowReadFailure(const DbError& error, bool isNewSearch) {
    using enum DbError::Kind;
    const bool isPassing =
        error.kind() == Locked || error.kind() == Disconnected || error.kind() == Stopped;
    if (isNewSearch && isPassing && grdMain->DataSource()) {
        ShowRows(nullptr);
        captions->SetCount({});
        ClearTotals(*grdMain);
        Step([this] { FollowRecord(); });
    }
    ShowReadError(error);
}

void MyGrid::Private::ReadAgain() {
    // A query that is still being typed must not run for the sake of some totals.
    const bool isTypingQuery = m_areSumsMissing && owner.ActiveControlName() == u"txtSql";
    if (!owner.HasPendingEdit() && !isTypingQuery)
        owner.Refresh({.keepPoz = true,
                       .refreshTree = true,
                       .keepSaved = true,
                       .ifWritten = m_areSumsMissing});
}

/// A view that was deleted leaves its table behind. Throws when the database can't be read.
bool MyGrid::Private::FindTable() {
    TableIdentity& identity = m_table.identity;
    if (FindTableOrThrow(identity.name))
        return true;
    if (identity.name.startsWith(u"qdf") && FindTableOrThrow(PairName(identity.name))) {
        identity = {.name = PairName(identity.name)};
        // The view's own fields went with it.
        grdMain->SetDataSource(nullptr);
        grdMain->ClearFields();
        updatable.reset();
        owner.RefreshSettings();
        ReadIdentity();
        return true;
    }
    m_problem->ShowProblem(u"Таблица "_s + QuoteValue(identity.name, u'"') +
                           u" в базе данных не найдена!"_s);
    return false;
}

// The query.

ViewQuery MyGrid::Private::QueryNow() {
    const QString& name = m_table.identity.name;
    ViewQuery query{.table = name,
                    .filters = filters->Condition(),
                    .branch = state.tree ? tree->Condition() : QString()};
    // An import is shown in the order of its file.
    if (name == u"_TmpImport")
        return query;
    query.sort = UsableSort();
    const QString key = Quietly(QString(), [&] { return KeyFieldOf(name); });
    if (!IsMemoFieldType(GetFieldType(name, key).type))
        query.key = key;
    return query;
}

QString MyGrid::GetWhere() {
    return d->QueryNow().Where();
}

QString MyGrid::GetViewSql() {
    return d->QueryNow().Sql();
}

/// Returns nothing while the box is closed or holds the table's own query.
std::optional<TypedQuery> MyGrid::Private::QueryInSqlBox() {
    const QString sql = filters->SqlVisible() ? filters->Sql().trimmed() : QString();
    if (sql.isEmpty() || sql == QueryNow().Sql())
        return {};
    return TypedQuery::For(m_table.identity.name, sql);
}

std::shared_ptr<Recordset> MyGrid::Private::ReadRows(const GridReload& reload) {
    m_table.query = QueryNow();
    m_table.sort = m_table.query.sort;
    filters->SetSql(m_table.query.Sql());
    if (reload.afterSave || reload.keepSaved)
        Keep(CurrentKey());
    else
        kept.Clear();
    // For a new record that only the tree hides, the whole table is shown instead.
    if (reload.goToId != 0 && filters->ActiveCount() > 0)
        Keep(reload.goToId);
    const auto shown = grdMain->DataSource();
    if ((reload.afterSave || reload.ifWritten) && shown && shown->Source() == RowsSql() &&
        shown->IsUpToDate()) {
        filters->MarkApplied();
        return shown;
    }
    // The rows include those of others now, so the count and the totals must include them too.
    CDb::Instance().Con().FindOthersWrites();
    const auto [rows, problem] = OpenRows();
    if (!problem) {
        filters->MarkApplied();
        return rows;
    }
    filters->SetSql(m_table.query.Sql());
    ForgetSort();
    Messages::Installed().ShowStatus(u"ОШИБКА: "_s + problem->description, 1.5);
    Messages::Installed().ShowStatus(u"Отключаем сортировку..."_s, 0.5);
    return rows;
}

QString MyGrid::Private::SimplerRowsSql() {
    const std::vector<ViewQuery> retries = m_table.query.Retries();
    if (retries.empty())
        return {};
    m_table.query = retries.front();
    return RowsSql();
}

void MyGrid::Private::ReadSorted() {
    // A typed query gives way.
    if (owner.SqlVisible())
        filters->SetSql(owner.GetViewSql());
    owner.Refresh({.statusText = u"Сортировка..."_s});
}

// Its rows.

void MyGrid::Private::ShowResult(std::shared_ptr<Recordset> rows,
                                 const std::optional<TypedQuery>& query) {
    const bool wasTyped = typed.has_value();
    const bool hadOwnColumns = HasOwnColumns();
    typed = query;
    if (typed)
        SetSort(SortFromText(SplitSelectClauses(typed->sql).orderBy));
    if (!hadOwnColumns || !HasOwnColumns())
        grdMain->ClearFields();
    const bool first = !grdMain->HasDataColumns();
    if (areTotalsSlow && rows != grdMain->DataSource())
        ClearTotals(*grdMain);
    ShowRows(std::move(rows), typed ? typed->sql : m_table.query.Sql());
    if (first && m_table.chooseMode)
        GoToColumnOfPickList();
    ShowSortMarks();
    SetExtendRightColumn(*grdMain, false);
    if (typed || wasTyped)
        FollowTypedQuery();
}

/// A typed query may take away editing and the sub-tables, and the next query may bring them back.
void MyGrid::Private::FollowTypedQuery() {
    updatable.reset();
    owner.SetAllowAddNewAndUpdatable();
    EnableRecordButtons();
    Arrange();
}

/// What the rows are shown with has its place before they are painted.
void MyGrid::Private::PrepareFirstPaint() {
    owner.SetAllowAddNewAndUpdatable();
    Arrange();
    ReserveTotals(*grdMain, m_totals, m_view);
    if (state.tree)
        tree->ShowLevels();
}

void MyGrid::Private::AdjustColumns() {
    // The table's layout must not hide a column that a typed query has asked for.
    if (!HasOwnColumns())
        for (GridColumn* column : grdMain->ColumnsInOrder())
            SetColumnVisible(*column, true);
}

/// A pick list opens in the column where it was left.
void MyGrid::Private::GoToColumnOfPickList() {
    const QString stored = GetRegSetting(m_table.identity.name + u".ChooseCol"_s);
    if (stored.isEmpty())
        return;
    grdMain->SetCol(int(TextToLong(stored)));
    grdMain->SetLeftCol(grdMain->Col());
}

/// The same record on the same line of the screen.
void MyGrid::Private::GoToPlace(const GridReload& reload, const QVariant& place, int line) {
    if (reload.goToId == 0 && place.isValid() && grdMain->SetBookmark(place) && line >= 0)
        grdMain->Scroll(0, grdMain->Row() - line);
}

QVariant MyGrid::Private::CurrentKey() const {
    return Quietly(QVariant(), [&] {
        Recordset* rows = m_view.Rows();
        const int key = rows ? rows->FieldIndex(m_table.query.key) : -1;
        return key < 0 || RecordsetPosition(rows) == 0 ? QVariant() : rows->Fields(key).Value();
    });
}

void MyGrid::Private::Keep(const QVariant& key) {
    Step([&] { kept.Keep(m_table.query, key); });
}

bool MyGrid::Private::GoToNewRecord(int id) {
    const QString key = owner.KeyField();
    if (key.isEmpty() || FindRecordByKey(grdMain->DataSource().get(), key, id))
        return true;
    if (filters->ActiveCount() > 0)
        Messages::Installed().ShowStatus(
            u"Добавленная запись не найдена из-за включенных фильтров..."_s, 1);
    if (filters->ActiveCount() > 0 || !state.tree || tree->IsAllChosen()) {
        m_problem->ShowProblem(recordIsUnseen);
        return true;
    }
    tree->ChooseAll();
    if (!ReadTable({.goToId = id}))
        return false;
    // The new record may have a value that the tree has no branch for yet.
    tree->Refresh();
    return true;
}
