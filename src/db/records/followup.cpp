#include "db/records/followup.h"

#include "db/records/history.h"
#include "db/records/lookupadditions.h"

FollowUp RunFollowUp(const RecordChange& change, const TableSettings& settings) {
    WriteUpdateHistory(change);
    FollowUp followUp;
    followUp.listsChanged = AddIntoLookupList(change, settings);
    followUp.triggers = RunTriggers(change);
    return followUp;
}

bool FinishFollowUp(const FollowUp& followUp) {
    return FinishTriggers(followUp.triggers);
}
