/*
 * Checks that the open database can exchange with another replica file, runs the exchange and
 * tells the user what came of it. ExchangeChanges notes the structure version, the orphaned
 * records and the contradicting conclusions beforehand, then synchronizes, reads everything again
 * and compares. Only what is new since those notes is reported, so they must be taken before the
 * exchange. Messages wait until the database has been reread, even when the exchange failed.
 */
#include "db/replicas/exchange.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "db/replicas/orphans.h"
#include "db/replicas/replicas.h"
#include "db/upkeep/visitpatients.h"
#include "util/messages.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

/// Returns why no exchange can start, or an empty text.
QString ProblemOf(const QString& path) {
    const QString request = u"Необходимо выбрать Файл БД - реплики, с которой синхронизировать!"_s;
    if (path.trimmed().isEmpty())
        return request;
    if (!QFileInfo(path).isFile())
        return u"Файл \"%1\" не существует! %2"_s.arg(path, request);
    if (GetRelicaType() == ReplicaType::None)
        return u"Текущая база данных \"%1\" не является репликой! Синхронизация не возможна."_s.arg(
            CDb::Instance().DbName());
    return {};
}

/// Returns -1 when it can't be read.
int StructureVersion() {
    return Quietly(-1, [] { return Replica::StateOf(CDb::Instance().Con()).structureVersion; });
}

QString SuccessText(int conflicts) {
    const QString success = u"Синхронизация баз данных прошла успешно."_s;
    if (conflicts == 0)
        return success;
    const QString table = Replica::conflictsTable.toString();
    return u"%1\n\nНекоторые записи были изменены в обеих репликах. Конфликтов: %2. Замененные "
           u"значения сохранены в таблице \"%3\" (%4)."_s.arg(
               success, QString::number(conflicts), CDb::Instance().GetTableCaption(table, true),
               table);
}

/// The report of a repeated value would advise on a field being typed, and drop the text that names
/// the records which clash.
DbError AsReported(const DbError& error) {
    const bool isClash = error.kind() == DbError::Kind::Duplicate;
    return {isClash ? DbError::Kind::Other : error.kind(), error.Text()};
}

/// One replica may have given a visit another patient while the other wrote on its conclusion.
void TellNewContradictions(const QStringList& before) {
    // Contradictions are compared by their whole text, so one whose line reads differently after
    // the exchange counts as new.
    QStringList lines = Quietly(QStringList(), ContradictingConclusions);
    lines.removeIf([&](const QString& line) { return before.contains(line); });
    TellContradictingConclusions(lines, replicationTitle);
}

}  // namespace

bool CanExchangeWith(const QString& path) {
    if (!MayReplicate())
        return false;
    const QString problem = ProblemOf(path);
    if (!problem.isEmpty())
        Messages::Installed().ShowMessage(problem, Messages::Icon::Critical, replicationTitle);
    return problem.isEmpty();
}

bool ExchangeChanges(const QString& path, Replica::Direction direction) {
    CDb& db = CDb::Instance();
    Host& host = Host::Installed();
    Messages& messages = Messages::Installed();
    // Nothing has been touched yet at this point, so a refused check or a row that can't be saved
    // simply ends the call.
    if (!CanExchangeWith(path) || !host.CommitAllGrids())
        return false;
    const Replica::Progress progress = ShowProgress(u"Идет синхронизация баз данных"_s);
    // The grid stays closed during the exchange. RereadDatabase opens it again.
    host.CloseCurrentGrid();
    // Should the version be unreadable both times, -1 equals -1 and the database is only reread.
    // If just one reading fails, the values differ and it is opened anew.
    const int structureBefore = StructureVersion();
    const std::optional<Orphans> orphansBefore = FindOrphans(path);
    const QStringList contradictionsBefore = Quietly(QStringList(), ContradictingConclusions);
    int conflicts = 0;
    std::optional<DbError> failure;
    try {
        conflicts = Replica::Synchronize(db.Con(), path, direction, progress);
    } catch (const DbError& error) {
        // The error is kept instead of shown, because one direction may already have changed data
        // and the steps below must run first.
        failure = AsReported(error);
    }

    // NewOrphansText looks up tables and fields, which the exchange may have changed.
    db.ForgetCachedValues();
    // Without a list from before there is nothing to compare with, and old orphans would be
    // reported as new.
    const QString orphansText = orphansBefore ? NewOrphansText(*orphansBefore, path) : QString();
    // Other windows may show tables and fields that are gone.
    if (StructureVersion() != structureBefore)
        db.ConnectToDb({.path = db.DbName(), .user = db.SignedIn()});
    else
        RereadDatabase();

    if (failure)
        messages.ShowErrorMessage(u"frmSynchronize.cmdOK_Click"_s, *failure);
    else
        messages.ShowMessage(SuccessText(conflicts), Messages::Icon::Information, replicationTitle);
    if (!orphansText.isEmpty())
        messages.ShowMessage(orphansText, Messages::Icon::Warning, replicationTitle);
    TellNewContradictions(contradictionsBefore);
    return !failure;
}
