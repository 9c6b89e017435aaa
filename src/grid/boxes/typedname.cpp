#include "grid/boxes/typedname.h"

#include "db/cdb.h"
#include "db/statements.h"
#include "db/tables/confidentialfield.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "grid/boxes/boxfield.h"
#include "grid/boxes/callingform.h"
#include "util/text/listedtexts.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

struct NamedRecords {
    /// At most two, since that is already too many. Null when they can't be read.
    std::shared_ptr<Recordset> rows;
    bool beginSo = false;  ///< None has this name, but theirs begin so.
};

NamedRecords FindNamed(const LookupSource& source, const QString& name) {
    NamedRecords found;
    for (const TypedMatch match :
         {TypedMatch::Spelling, TypedMatch::Whole, TypedMatch::Beginning}) {
        found = {GetRecordset(
                     source.Sql({.condition = TextCondition(source.field, name, match), .most = 2}),
                     {.cursor = Recordset::Static}),
                 match == TypedMatch::Beginning};
        if (!found.rows || found.rows->RecordCount() > 0)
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
    const auto [found, beginSo] = FindNamed(field.lookup, name);
    if (!found || found->RecordCount() == 0)
        return UnlistedText(name, field.caption);
    if (found->RecordCount() > 1) {
        const QString problem = beginSo
                                    ? u"На '%1' начинается несколько значений поля '%2'. "_s
                                    : u"Значение '%1' есть в списке поля '%2' несколько раз. "_s;
        return problem.arg(name, field.caption) +
               u"Выберите нужное клавишей F4 или кнопкой \"...\"."_s;
    }
    LinkToRecord(form, field.join.foreignKey,
                 Values::ToText(found->Fields(field.join.key).Value()));
    const QString& table = field.join.table;
    if (IsSameBaseTable(form.DbTable(), table))
        return {};
    CopyNamesakes(form, field.name,
                  [&, rows = found](const QString& caption) -> std::optional<QString> {
                      const QString theirs = CDb::Instance().GetFieldByCaption(table, caption);
                      if (rows->FieldIndex(theirs) < 0 || IsFieldHidden(table, theirs) ||
                          IsConfidentialField(table, theirs))
                          return {};
                      return Values::ToText(rows->Fields(theirs).Value());
                  });
    return {};
}
