#include "grid/cells/recordcopy.h"

#include "db/host.h"
#include "db/rows/formstate.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "ui/grid/gridcontrol.h"

using namespace Qt::StringLiterals;

void CopyRecordToClipboard(const GridControl& grid) {
    const std::shared_ptr<Recordset> rows = grid.DataSource();
    if (!RecordsetIsOpen(rows.get()))
        return;
    const QString table = grid.Table().name;
    QStringList hidden;
    for (int i = 0; i < rows->FieldCount(); ++i) {
        const Field& field = rows->Fields(i);
        if (IsPasswordField(field) || IsFieldHidden(table, field.Name()))
            hidden += field.Name();
    }
    Host::Installed().CopyToClipboard(
        RecordsetToXml(rows.get(), {.onlyCurrentRecord = true, .without = hidden}));
}
