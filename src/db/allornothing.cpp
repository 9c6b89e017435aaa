#include "db/allornothing.h"

#include "db/cdb.h"
#include "util/messages.h"

bool AllOrNothing(const QString& place, const std::function<void()>& work) {
    try {
        Transaction transaction(CDb::Instance().Con());
        work();
        transaction.Commit();
        return true;
    } catch (const DbError& error) {
        Messages::Installed().ShowErrorMessage(place, error);
        return false;
    }
}
