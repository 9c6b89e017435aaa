#include "grid/cells/dataerrors.h"

#include "data/dberror.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

void HandleGridDataError(GridControl&, const DbError& error, bool& shown) {
    Messages& messages = Messages::Installed();
    if (error.kind() == DbError::Kind::Duplicate) {
        messages.ShowErrorMessage({}, error);
        shown = true;
    } else if (error.kind() == DbError::Kind::ReadOnly) {
        messages.ShowNotice(u"Обновление в таблице невозможно."_s, 3);
        shown = true;
    }
}
