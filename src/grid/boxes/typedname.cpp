#include "grid/boxes/typedname.h"

#include "db/cdb.h"
#include "db/statements.h"
#include "db/tables/confidentialfield.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "grid/boxes/boxfield.h"
#include "grid/boxes/callingform.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

/// Returns at most two records, since that is already too many.
std::shared_ptr<Recordset> FindNamed(const LookupSource& source, const QString& name) {
    std::shared_ptr<Recordset> found;
    for (const bool beginning : {false, true}) {
        found = GetRecordset(
            source.Sql({.condition = TextCondition(source.field, name, beginning), .most = 2}),
            {.cursor = Recordset::Static});
        if (!found || found->RecordCount() > 0)
            break;
    }
    return found;
}

}  // namespace

QString LinkToTypedName(const BoxField& field, CallingForm& form, const QString& name) {
    if (name.isEmpty()) {
        LinkToRecord(form, field.join.foreignKey, {});
        return {};
    }
    const std::shared_ptr<Recordset> found = FindNamed(field.lookup, name);
    if (!found || found->RecordCount() == 0)
        return u"Значения '%1' нет в списке поля '%2'."_s.arg(name, field.caption);
    if (found->RecordCount() > 1)
        return u"Значение '%1' есть в списке поля '%2' несколько раз. Выберите запись кнопкой \"...\"."_s
            .arg(name, field.caption);
    LinkToRecord(form, field.join.foreignKey,
                 Values::ToText(found->Fields(field.join.key).Value()));
    const QString& table = field.join.table;
    if (IsSameBaseTable(form.DbTable(), table))
        return {};
    CopyNamesakes(form, field.name, [&](const QString& caption) -> std::optional<QString> {
        const QString theirs = CDb::Instance().GetFieldByCaption(table, caption);
        if (found->FieldIndex(theirs) < 0 || IsFieldHidden(table, theirs) ||
            IsConfidentialField(table, theirs))
            return {};
        return Values::ToText(found->Fields(theirs).Value());
    });
    return {};
}
