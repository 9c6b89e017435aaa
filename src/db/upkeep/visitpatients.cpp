/*
 * Keeps a conclusion and the visit it was written for on the same patient, by means of triggers
 * stored in the settings. When a visit changes its patient, its conclusions follow; when a
 * conclusion changes its patient or visit, it lets go of a visit of somebody else.
 * AddVisitPatientTriggers stores the triggers and marks a check of the existing records as due.
 * TellOldContradictions later reports what it finds to an administrator and clears the mark.
 * UpgradeVisitPatientTriggers replaces earlier wordings of the same statements.
 */
#include "db/upkeep/visitpatients.h"

#include "db/cdb.h"
#include "db/host.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "sql/text/sqlname.h"
#include "util/messages.h"
#include "util/text/literals.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

// Number fields of older tables hold 0 where nobody was chosen.

const Trigger conclusionsFollowTheirVisit = {
    .when = Trigger::When::FieldUpdate,
    .field = u"PatientID"_s,
    .sql =
        u"UPDATE tblConclusions SET PatientID = <PatientID> WHERE ExamID = <ID> AND "
        u"<PatientID> & '' NOT IN ('', '0')"_s};

namespace {

// Clears the visit unless it has the same patient or none. With patient 5 in the conclusion and 7
// in the visit, the subquery finds no row and ExamID becomes NULL; with 0 or nothing in the visit,
// the link stays. Appending '' turns NULL into an empty text, which can be compared, and lets
// numbers and texts match.
Trigger LeaveForeignVisitAfterChangeOf(const QString& field) {
    return {.when = Trigger::When::FieldUpdate,
            .field = field,
            .sql =
                u"UPDATE tblConclusions SET ExamID = NULL WHERE ID = <ID> AND "
                u"PatientID & '' NOT IN ('', '0') AND ExamID NOT IN "
                u"(SELECT ID FROM tblExams WHERE ID = <ExamID> AND "
                u"PatientID & '' IN ('', '0', tblConclusions.PatientID & ''))"_s};
}

/// The statements of version 42, which took an empty patient for another one.
const QString formerFollowing =
    u"UPDATE tblConclusions SET PatientID = <PatientID> WHERE ExamID = <ID>"_s;
// For a visit without a patient this compared '' with '5' and dropped the link. Both former texts
// must stay exactly as they are, because UpgradeVisitPatientTriggers finds stored triggers by
// comparing the whole statement.
const QString formerLeaving =
    u"UPDATE tblConclusions SET ExamID = NULL WHERE ID = <ID> AND ExamID NOT IN "
    u"(SELECT ID FROM tblExams WHERE ID = <ExamID> AND PatientID & '' = "
    u"tblConclusions.PatientID & '')"_s;

// The name of a setting that holds "1" from the adding of the triggers until an administrator has
// been told of old contradictions.
const QString checkIsDue = u"CheckConclusionPatients"_s;

bool HasFields(const QString& table, const QStringList& fields) {
    return std::ranges::all_of(
        fields, [&](const QString& field) { return FieldExistsInTable(table, field); });
}

/// A table and its view read each other's triggers unless both have some.
void AddTrigger(const QString& view, const Trigger& trigger) {
    CDb& db = CDb::Instance();
    QStringList settings{view + u".Triggers"_s, PairName(view) + u".Triggers"_s};
    // Keeps only the settings that already hold triggers. Filling an empty one beside a filled one
    // would end the sharing, and the triggers of the other would no longer apply to both. When
    // both are empty, the view alone gets the trigger.
    settings.removeIf([&](const QString& name) { return db.ReadOwnSetting(name).isEmpty(); });
    if (settings.isEmpty())
        settings += view + u".Triggers"_s;
    for (const QString& name : settings) {
        Triggers triggers = TriggersFromText(db.ReadOwnSetting(name));
        // An equal trigger is not added again, so this can be repeated.
        if (std::ranges::find(triggers, trigger) != triggers.end())
            continue;
        triggers.push_back(trigger);
        db.StoreOwnSetting(name, TriggersToText(triggers));
    }
}

/// Returns a value of the record with this ID, which another table may hold as text, or Null when
/// there is none.
QVariant ValueOf(const QString& table, const QString& field, const QVariant& id) {
    // The literal follows the type of ID in this table, not the type of `id`. For a missing value
    // the condition becomes ID = NULL, which holds for no record.
    const QString literal = ToSqlLiteral(id, GetFieldType(table, u"ID"_s).type, u"NULL");
    return CDb::Instance().Con().QueryValue(
        u"SELECT %1 FROM %2 WHERE ID = %3"_s.arg(QuoteName(field), QuoteName(table), literal));
}

/// Returns the day and the patient of a visit or conclusion, as far as the table still tells them.
QString Describe(const QString& table, const QString& dateField, const QVariant& key,
                 const QVariant& patient) {
    QStringList parts;
    // A missing or empty date gives an empty text, which is removed below.
    if (FieldExistsInTable(table, dateField))
        parts += ValueOf(table, dateField, key).toDateTime().toString(u"dd.MM.yyyy"_s);
    const QString patients = u"qdfMain"_s;
    if (const QString name = GetFirstTextField(patients, false, u"FullNameCalc"_s); !name.isEmpty())
        parts += Values::ToText(ValueOf(patients, name, patient));
    parts.removeAll(QString());
    // With neither a day nor a name, the record's number has to do, as in "№ 12".
    return parts.isEmpty() ? u"№ "_s + Values::ToText(key) : parts.join(u", ");
}

}  // namespace

// Changing either the patient or the visit can make the two disagree, so each field has its own
// trigger. Both run the same statement.
const Triggers conclusionLeavesForeignVisit = {LeaveForeignVisitAfterChangeOf(u"PatientID"_s),
                                               LeaveForeignVisitAfterChangeOf(u"ExamID"_s)};

bool HasConclusionsOfVisits() {
    // The triggers name these fields, so this must hold before AddVisitPatientTriggers is called,
    // which does not ask itself.
    return HasFields(u"tblExams"_s, {u"ID"_s, u"PatientID"_s}) &&
           HasFields(u"tblConclusions"_s, {u"ID"_s, u"PatientID"_s, u"ExamID"_s});
}

void AddVisitPatientTriggers() {
    AddTrigger(u"qdfExams"_s, conclusionsFollowTheirVisit);
    for (const Trigger& trigger : conclusionLeavesForeignVisit)
        AddTrigger(u"qdfConclusions"_s, trigger);
    // Triggers act only on later changes. Contradictions that are already stored have to be looked
    // for separately.
    CDb::Instance().StoreOwnSetting(checkIsDue, u"1"_s);
}

QString UpgradeVisitPatientTriggers(const QString& text) {
    Triggers triggers = TriggersFromText(text);
    const Triggers former = triggers;
    // Only the statement is exchanged, and only where it equals a former one, so triggers with
    // other statements are kept. One text serves both triggers of a conclusion, hence front().
    for (Trigger& trigger : triggers) {
        if (trigger.sql == formerFollowing)
            trigger.sql = conclusionsFollowTheirVisit.sql;
        else if (trigger.sql == formerLeaving)
            trigger.sql = conclusionLeavesForeignVisit.front().sql;
    }
    return triggers == former ? text : TriggersToText(triggers);
}

QStringList ContradictingConclusions() {
    if (!HasConclusionsOfVisits())
        return {};
    Recordset rows;
    // The patient may be a number in one table and a text in the other, so VAL compares them as
    // numbers: '07' equals 7. Records without a patient contradict nothing and are left out. The
    // loop below reads the four columns by their position.
    rows.Open(
        u"SELECT c.ID, c.PatientID, e.ID, e.PatientID FROM tblConclusions AS c INNER JOIN "
        u"tblExams AS e ON c.ExamID = e.ID WHERE VAL(c.PatientID & '') <> VAL(e.PatientID & '') "
        u"AND c.PatientID & '' NOT IN ('', '0') AND e.PatientID & '' NOT IN ('', '0') "
        u"ORDER BY c.ID"_s,
        CDb::Instance().Con(), Recordset::Static);
    QStringList lines;
    for (; !rows.Eof(); rows.MoveNext())
        lines += u"• %1 (осмотр: %2)"_s.arg(
            Describe(u"tblConclusions"_s, u"ConclusionDate"_s, rows.Fields(0).Value(),
                     rows.Fields(1).Value()),
            Describe(u"tblExams"_s, u"ExamDate"_s, rows.Fields(2).Value(), rows.Fields(3).Value()));
    return lines;
}

void TellContradictingConclusions(const QStringList& lines, const QString& title) {
    if (lines.isEmpty())
        return;
    // More would hide the button on a small screen with large letters.
    constexpr qsizetype mostShown = 7;
    // The total counts all lines, even those not shown. The limit is needed because first() must
    // not ask for more lines than there are.
    QString text =
        u"Эти заключения написаны по осмотрам других пациентов (всего %1). Проверьте, чьи они, "
        u"и исправьте пациента в заключении или в осмотре:\n\n"_s.arg(lines.size()) +
        lines.first(std::min(lines.size(), mostShown)).join(u'\n');
    // With 9 lines, 7 are shown and all 9 go to the clipboard.
    if (lines.size() > mostShown) {
        Host::Installed().CopyToClipboard(lines.join(u'\n'));
        text += u"\n...\n\nВесь список скопирован в буфер обмена. Вставьте его в документ."_s;
    }
    Messages::Installed().ShowMessage(text, Messages::Icon::Warning, title);
}

void TellOldContradictions() {
    CDb& db = CDb::Instance();
    // For another user or a read-only database the mark stays, so the report waits for an
    // administrator who can also clear it.
    if (!IsAdministrator() || db.IsReadOnly() || db.ReadOwnSetting(checkIsDue).isEmpty())
        return;
    TellContradictingConclusions(ContradictingConclusions(), u"Сообщение администратору"_s);
    // Cleared only after the report, so an error on the way leaves the check due. It is also
    // cleared when nothing was found.
    db.StoreOwnSetting(checkIsDue, {});
}
