/*
 * Replaces the values of a table's counter with 1 to N and carries the change into the fields that
 * link to it. FindKeyLinks lists those fields, MayMakeSequential tells the user early when it
 * can't be done, and MakeSequential checks again and does the work. The rows are copied out, the
 * table is emptied, the rows come back under new keys and then the links follow, with one helper
 * class for a file and another for a server. FoundRecords reads the joins before and compares them
 * after, so that a record attached to a wrong one makes the whole change fail.
 */
#include "db/upkeep/sequentialkeys.h"

#include "data/keyrenumbering.h"
#include "data/presence.h"
#include "db/exclusiveuse.h"
#include "db/records/foreignkeys.h"
#include "db/schema/design/finding.h"
#include "db/schema/design/structurechange.h"
#include "db/upkeep/administratoronly.h"
#include "db/upkeep/foundrecords.h"
#include "db/upkeep/serverkeys.h"
#include "util/messages.h"

#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace {

/// Returns why the field can't be renumbered now, or an empty text.
QString Refusal(const StoredField& key) {
    // The first reason that applies is returned. Both MayMakeSequential and MakeSequential ask,
    // because another user may have come in between the two calls.
    if (CDb::Instance().IsReplicated())
        return u"Невозможно выполнение данной операции для реплицированной БД!"_s;
    if (!IsAloneInDatabase())
        return u"Другие пользователи сейчас работают с базой данных! Выполнение данной операции "
               u"возможно только при монопольном (однопользовательском) доступе к БД. "_s +
               TellOtherUsers();
    if (!GetFieldType(key.table, key.field).counter)
        return u"Данная операция возможна только для поля-счетчика."_s;
    if (key.table == u"tblUsers")
        return u"Значения ID пользователей изменять нельзя: к ним привязаны права доступа и "
               u"личные настройки."_s;
    return {};
}

// Turns a reason into an exception, for callers that have no box to show. An empty text means that
// nothing stands in the way.
void RequireNone(const QString& refusal) {
    if (!refusal.isEmpty())
        throw DesignError({.text = refusal, .icon = Messages::Icon::Information});
}

/// A counter that holds keys of another table has links of its own, which would not follow.
QString Refusal(const std::vector<SubTableLinkRecord>& links) {
    for (const auto& [table, field] : links) {
        const auto shape = GetFieldType(table, field);
        if (shape.counter)
            return u"Поле \"%1\" таблицы \"%2\" само является счетчиком, и его значения не могут "
                   u"быть изменены."_s.arg(field, table);
        // Only a server refuses these. In a file, a field that isn't numeric goes on to
        // UpdateLinks.
        if (CDb::Instance().Con().IsOnServer() && !IsNumericFieldType(shape.type))
            return u"Поле \"%1\" таблицы \"%2\" не числовое. На сервере его значения не могут быть "
                   u"изменены."_s.arg(field, table);
    }
    return {};
}

/// No status is held: windows must not run inside the transaction.
KeyRenumbering::Progress ShowStep(const QString& text) {
    // Shows the step at once and returns a function that repeats it with a percentage.
    // RenumberOnServer ignores that function, as its steps report no progress. The text is
    // captured by value because the function outlives this call.
    Messages::Installed().ShowStatus(text + u" ..."_s);
    return [text](int percent) {
        Messages::Installed().ShowStatus(u"%1 (%2%) ..."_s.arg(text, QString::number(percent)));
    };
}

// For tblMain the temporary table is shown as "tblMain_". The texts with "%2" take the field first
// and then the table.
const QString copyingOut = u"Переливаем все данные таблицы во временную таблицу \"%1_\""_s;
const QString emptying = u"Очищаем исходную таблицу \"%1\""_s;
const QString copyingBack = u"Переливаем все данные обратно в исходную таблицу \"%1\""_s;
const QString updatingLinks = u"Изменяем значения поля \"%1\" таблицы \"%2\""_s;
const QString droppingCopy = u"Удаляем временную таблицу \"%1_\""_s;

// The order matters: the rows must be out before the table is emptied, the counter is restarted
// while the table is empty, and the copy is dropped only when all links have been updated.
RenumberedKeys RenumberInFile(const QString& table, const std::vector<SubTableLinkRecord>& links) {
    Connection& connection = CDb::Instance().Con();
    // Whoever came in meanwhile would go on working with the old keys.
    connection.Users().TakeExclusively();
    KeyRenumbering work(connection, table);
    work.CopyRowsOut(ShowStep(copyingOut.arg(table)));
    ShowStep(emptying.arg(table));
    work.EmptyTable();
    Messages::Installed().ShowStatus(u"Сжимаем БД..."_s);
    work.RestartCounter();
    work.CopyRowsBack(ShowStep(copyingBack.arg(table)));
    RenumberedKeys result;
    // If the keys 3, 7 and 12 became 1, 2 and 3, a link to 7 now says 2. A link to 9, which no
    // record has, counts as an orphan. The orphans of all fields are added up.
    for (const SubTableLinkRecord& link : links)
        result.orphans += work.UpdateLinks(link.table, link.field,
                                           ShowStep(updatingLinks.arg(link.field, link.table)));
    ShowStep(droppingCopy.arg(table));
    work.DropCopy();
    return result;
}

// Takes the same steps as RenumberInFile, but doesn't take the database exclusively and has no
// separate call to restart the counter. The helper needs the name of the key field as well as the
// table.
RenumberedKeys RenumberOnServer(const StoredField& key,
                                const std::vector<SubTableLinkRecord>& links) {
    ServerKeyRenumbering work(CDb::Instance().Con(), key.table, key.field);
    ShowStep(copyingOut.arg(key.table));
    work.CopyRowsOut();
    ShowStep(emptying.arg(key.table));
    work.EmptyTable();
    ShowStep(copyingBack.arg(key.table));
    work.CopyRowsBack();
    RenumberedKeys result;
    for (const SubTableLinkRecord& link : links) {
        ShowStep(updatingLinks.arg(link.field, link.table));
        result.orphans += work.UpdateLinks(link.table, link.field);
    }
    ShowStep(droppingCopy.arg(key.table));
    work.DropCopy();
    return result;
}

/// Replaces the keys, and throws when a record would belong to another one afterwards.
RenumberedKeys Renumber(const StoredField& key, const std::vector<SubTableLinkRecord>& links) {
    const QString checking = u"Проверяем связи таблицы \"%1\" ..."_s.arg(key.table);
    Messages::Installed().ShowStatus(checking);
    // Must be built before the first row moves, since it reads the old keys.
    const FoundRecords found(key);
    const RenumberedKeys result = CDb::Instance().Con().IsOnServer()
                                      ? RenumberOnServer(key, links)
                                      : RenumberInFile(key.table, links);
    Messages::Installed().ShowStatus(checking);
    // Catches links that the given list doesn't contain. It runs inside the function passed to
    // ChangeStructure, so that its exception reaches the change before it is complete.
    found.RequireSame();
    return result;
}

}  // namespace

// Both parts are needed: in a table named like "tblMain_tblDoctors", the field MainTableID gives
// true and any other field but BoundID gives false. Case counts.
bool SubTableLinkRecord::IsManyToMany() const {
    return table.contains(u"_tbl") && (field == u"MainTableID" || field == u"BoundID");
}

// Refusal is asked only when the user has the right to replace data at all, so he isn't given two
// reasons.
bool MayMakeSequential(const StoredField& key) {
    if (!MayReplaceData({}))
        return false;
    const QString refusal = Refusal(key);
    if (!refusal.isEmpty())
        Messages::Installed().ShowMessage(refusal, Messages::Icon::Information);
    return refusal.isEmpty();
}

std::vector<SubTableLinkRecord> FindKeyLinks(const StoredField& key) {
    std::vector<SubTableLinkRecord> links;
    // A link may lead to another field of the same table, whose values don't change, so the target
    // field is compared too. A calculated field stores nothing that could be updated. The rows of
    // the history keep the old keys.
    for (const ForeignKey& link : ProvenForeignKeysTo(key.table))
        if (link.targetField == key.field && !IsCalcField(link.field) &&
            link.table != u"tblUpdatesHistory")
            links.push_back({link.table, link.field});
    return links;
}

RenumberedKeys MakeSequential(const StoredField& key,
                              const std::vector<SubTableLinkRecord>& links) {
    CDb& db = CDb::Instance();
    // Both checks come before the guard below, so a refusal throws without touching how the file
    // is shared.
    RequireNone(Refusal(key));
    RequireNone(Refusal(links));
    RenumberedKeys result;
    // In a file, the renumbering keeps others out.
    const auto letOthersIn = qScopeGuard([&] {
        // Runs after success and after an exception alike, but not before ChangeStructure has
        // ended, so nobody gets in while keys and links disagree.
        if (!db.Con().IsOnServer())
            db.Con().Users().Share();
    });
    ChangeStructure([&] { result = Renumber(key, links); });
    // Reached only after success. The rows were written twice and deleted twice, which leaves
    // unused room behind.
    db.SetCompactNeeded(true);
    return result;
}
