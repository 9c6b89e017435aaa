#include "db/records/storedrecord.h"

#include "db/cdb.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"

QString StoredRecord::BaseDbTable() const {
    return GetBaseTable(m_table);
}

std::optional<ViewField> StoredRecord::FindField(const QString& dataField) const {
    const int index = m_rows.FieldIndex(dataField);
    if (index < 0 || m_rows.Eof() || IsPasswordField(m_rows.Fields(index)))
        return {};
    const Field& field = m_rows.Fields(index);
    return ViewField{.dataField = field.Name(), .value = field.Value(), .type = field.Type()};
}

std::optional<ViewField> StoredRecord::FindFieldByCaption(const QString& caption) const {
    return FindField(CDb::Instance().GetFieldByCaption(m_table, caption));
}
