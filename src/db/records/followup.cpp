#include "db/records/followup.h"

#include "data/dberror.h"
#include "db/records/history.h"
#include "db/records/lookupadditions.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

namespace {

void Unite(QStringList& texts, const QStringList& others) {
    texts += others;
    texts.removeDuplicates();
}

}  // namespace

void FollowUp::Append(const FollowUp& other) {
    Unite(changedFields, other.changedFields);
    Unite(extendedTables, other.extendedTables);
    Unite(failures, other.failures);
    listsChanged |= other.listsChanged;

    Unite(triggers.writtenTables, other.triggers.writtenTables);
    triggers.filesToOpen += other.triggers.filesToOpen;
    triggers.renames.insert(triggers.renames.end(), other.triggers.renames.begin(),
                            other.triggers.renames.end());
    if (!triggers.failure)
        triggers.failure = other.triggers.failure;
}

FollowUp RunFollowUp(const RecordChange& change, const TableSettings& settings) {
    FollowUp followUp;
    try {
        WriteUpdateHistory(change);
    } catch (const DbError& error) {
        followUp.failures += u"Изменение не записано в историю изменений. "_s + error.Text();
    }
    const ListAdditions additions = AddIntoLookupList(change, settings);
    followUp.listsChanged = additions.settingsChanged;
    followUp.extendedTables = additions.writtenTables;
    followUp.failures += additions.failures;
    followUp.triggers = RunTriggers(change);
    return followUp;
}

bool FinishFollowUp(const FollowUp& followUp) {
    if (!followUp.failures.isEmpty())
        Messages::Installed().ShowMessage(
            u"Запись сохранена.\n\n"_s + followUp.failures.join(u"\n\n"), Messages::Icon::Warning);
    return FinishTriggers(followUp.triggers);
}
