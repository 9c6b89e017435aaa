/*
 * Runs a change of the structure so that it takes effect as a whole or not at all.
 * `ChangeStructure` checks the rights, saves and closes the grids, has `Commit` run the change in
 * a transaction, and opens the current grid again on success and on failure. `Commit` compares the
 * database before and after the change: views that could be opened must still open, and the fields
 * for signing in must be the same.
 */
#include "db/schema/design/structurechange.h"

#include "data/replica/replica.h"
#include "db/cdb.h"
#include "db/exclusiveuse.h"
#include "db/host.h"
#include "db/schema/design/finding.h"
#include "db/users/accounts.h"
#include "db/users/rights.h"
#include "sql/text/sqlname.h"

using namespace Qt::StringLiterals;

namespace {

const QString changeTitle = u"Изменение структуры"_s;

/// Returns why the view can't be opened, or an empty text.
QString FaultOf(const QString& view) {
    try {
        CDb::Instance().Con().Describe(u"SELECT * FROM "_s + QuoteName(view));
        return {};
    } catch (const DbError& error) {
        // A lock says nothing about the view itself. Taken for a fault, it would drop a good view
        // from the list before the change, or be blamed on the change afterwards.
        if (error.kind() == DbError::Kind::Locked)
            throw;
        return error.Text();
    }
}

void Commit(const std::function<void()>& change) {
    CDb& db = CDb::Instance();
    Transaction transaction(db.Con());
    db.RefreshDictionary();
    // The views and the sign-in fields are recorded before `change` runs, as the checks after it
    // measure against them. A throw from any step skips the commit at the end, and the transaction
    // is undone.
    const WorkingViews views;
    const QStringList signInFields = SignInFields();
    change();
    views.RequireAll();
    if (SignInFields() != signInFields)
        throw DesignError({.text = u"Изменение отменено: по этому полю сотрудники входят в "
                                   u"программу. Сначала отключите многопользовательский режим."_s,
                           .title = changeTitle});
    transaction.Commit();
}

// Refreshes the dictionary before the grid opens: after an undone change, too, it may describe a
// structure that isn't there.
void ReopenGrids() {
    CDb::Instance().RefreshDictionary();
    Host::Installed().OpenCurrentGrid();
    Messages::Installed().ShowStatus(u"Готово"_s);
}

}  // namespace

void RequireRightToChangeStructure() {
    if (!IsAdministrator())
        throw DesignError({.text = u"Изменять структуру базы данных может только администратор."_s,
                           .title = changeTitle});
    if (CDb::Instance().IsReadOnly())
        RequireOwnStructure();
    if (!IsAloneInDatabase())
        throw DesignError({.text = ExclusiveUseRefusal(u"изменения структуры БД"_s),
                           .title = changeTitle,
                           .icon = Messages::Icon::Information});
}

void RequireOwnStructure() {
    if (CDb::Instance().HasFixedStructure())
        throw DesignError(
            {.text = Replica::fixedStructureRefusal.toString(), .icon = Messages::Icon::Warning});
}

void ChangeStructure(const std::function<void()>& change) {
    RequireRightToChangeStructure();
    Host& host = Host::Installed();
    // Edited rows must be settled while their grids are still open. A refusal here leaves the
    // grids as they are.
    if (!host.CommitAllGrids())
        throw DesignError(
            {.text = u"Сначала сохраните редактируемую запись или отмените ее изменение."_s,
             .title = changeTitle,
             .icon = Messages::Icon::Information});
    Messages::Installed().ShowStatus(u"Закрываем таблицу..."_s);
    // A grid stores its layout when it closes, under the names that it was opened with.
    host.CloseCurrentGrid();
    try {
        Commit(change);
    } catch (...) {
        ReopenGrids();
        throw;
    }
    // Reached only after a commit, and done before the grids open under the new structure.
    LoadPermissions();
    ReopenGrids();
}

WorkingViews::WorkingViews() {
    // A view that is broken already is left out, so that it can't block a change that has nothing
    // to do with it.
    for (const CatalogueTable& view : CDb::Instance().Cat().Views())
        if (FaultOf(view.name).isEmpty())
            m_views += view.name;
}

void WorkingViews::RequireAll() const {
    QStringList faults;
    for (const QString& view : m_views)
        if (const QString fault = FaultOf(view); !fault.isEmpty())
            faults += view + u": "_s + fault;
    if (!faults.isEmpty())
        throw DesignError({.text = u"Изменение отменено: после него перестанут открываться "
                                   u"представления.\n\n%1\n\nСначала измените их выражения "
                                   u"SQL."_s.arg(faults.join(u'\n')),
                           .title = changeTitle});
}
