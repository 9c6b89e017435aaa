#include "db/upkeep/sequentialkeys.h"

#include "data/keyrenumbering.h"
#include "data/presence.h"
#include "db/records/foreignkeys.h"
#include "db/schema/design/finding.h"
#include "db/schema/design/structurechange.h"
#include "db/upkeep/administratoronly.h"
#include "util/messages.h"

#include <QScopeGuard>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Returns why the field can't be renumbered now, or an empty text.
QString Refusal(const StoredField& key) {
    if (!CDb::Instance().Con().Users().IsAlone())
        return u"Другие пользователи сейчас работают с базой данных! Выполнение данной операции "
               u"возможно только при монопольном (однопользовательском) доступе к БД."_s;
    if (!GetFieldType(key.table, key.field).counter)
        return u"Данная операция возможна только для поля-счетчика."_s;
    if (key.table == u"tblUsers")
        return u"Значения ID пользователей изменять нельзя: к ним привязаны права доступа и "
               u"личные настройки."_s;
    return {};
}

void RequireNone(const QString& refusal) {
    if (!refusal.isEmpty())
        throw DesignError({.text = refusal, .icon = Messages::Icon::Information});
}

/// A counter that holds keys of another table has links of its own, which would not follow.
QString Refusal(const std::vector<SubTableLinkRecord>& links) {
    for (const auto& [table, field] : links)
        if (GetFieldType(table, field).counter)
            return u"Поле \"%1\" таблицы \"%2\" само является счетчиком, и его значения не могут "
                   u"быть изменены."_s.arg(field, table);
    return {};
}

/// No status is held: windows must not run inside the transaction.
KeyRenumbering::Progress ShowStep(const QString& text) {
    Messages::Installed().ShowStatus(text + u" ..."_s);
    return [text](int percent) {
        Messages::Installed().ShowStatus(u"%1 (%2%) ..."_s.arg(text, QString::number(percent)));
    };
}

RenumberedKeys Renumber(const QString& table, const std::vector<SubTableLinkRecord>& links) {
    KeyRenumbering work(CDb::Instance().Con(), table);
    work.CopyRowsOut(
        ShowStep(u"Переливаем все данные таблицы во временную таблицу \"%1_\""_s.arg(table)));
    ShowStep(u"Очищаем исходную таблицу \"%1\""_s.arg(table));
    work.EmptyTable();
    Messages::Installed().ShowStatus(u"Сжимаем БД..."_s);
    work.RestartCounter();
    work.CopyRowsBack(
        ShowStep(u"Переливаем все данные обратно в исходную таблицу \"%1\""_s.arg(table)));
    RenumberedKeys result;
    for (const SubTableLinkRecord& link : links)
        result.orphans +=
            work.UpdateLinks(link.table, link.field,
                             ShowStep(u"Изменяем значения поля \"%1\" таблицы \"%2\""_s.arg(
                                 link.field, link.table)));
    ShowStep(u"Удаляем временную таблицу \"%1_\""_s.arg(table));
    work.DropCopy();
    return result;
}

}  // namespace

bool SubTableLinkRecord::IsManyToMany() const {
    return table.contains(u"_tbl") && (field == u"MainTableID" || field == u"BoundID");
}

bool MayMakeSequential(const StoredField& key) {
    if (!MayReplaceData({}))
        return false;
    const QString refusal = Refusal(key);
    if (!refusal.isEmpty())
        Messages::Installed().ShowMessage(refusal, Messages::Icon::Information);
    return refusal.isEmpty();
}

std::vector<SubTableLinkRecord> FindKeyLinks(const StoredField& key) {
    const std::vector<ForeignKey> found = ForeignKeysTo(key.table);
    std::vector<SubTableLinkRecord> links;
    for (const ForeignKey& link : found) {
        // A name such as "PatientID" suggests the key even where a sub-table links by a card
        // number.
        const auto holdsOtherField = [&](const ForeignKey& other) {
            return other.table == link.table && other.field == link.field &&
                   other.targetField != key.field;
        };
        if (std::ranges::none_of(found, holdsOtherField) && !IsCalcField(link.field) &&
            link.table != u"tblUpdatesHistory")
            links.push_back({link.table, link.field});
    }
    return links;
}

RenumberedKeys MakeSequential(const StoredField& key,
                              const std::vector<SubTableLinkRecord>& links) {
    CDb& db = CDb::Instance();
    RequireNone(Refusal(key));
    RequireNone(Refusal(links));
    // Whoever came in meanwhile would go on working with the old keys.
    const auto letOthersIn = qScopeGuard([&] { db.Con().Users().Share(); });
    RenumberedKeys result;
    ChangeStructure([&] {
        db.Con().Users().TakeExclusively();
        result = Renumber(key.table, links);
    });
    db.SetCompactNeeded(true);
    return result;
}
