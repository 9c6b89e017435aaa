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

struct NamedRecord {
    ListedAnswer::Kind kind = ListedAnswer::None;
    bool beginsSo = false;  ///< None has this name, but theirs begin so.
    /// Stands on the one record.
    std::shared_ptr<Recordset> rows = {};
};

NamedRecord FindNamed(const LookupSource& source, const QString& name) {
    constexpr int enough = 100;
    for (const TypedMatch match : {TypedMatch::Whole, TypedMatch::Beginning}) {
        const bool beginning = match == TypedMatch::Beginning;
        const std::shared_ptr<Recordset> rows = GetRecordset(
            source.Sql({.condition = TextCondition(source.field, name, match), .most = enough}),
            {.cursor = Recordset::Static});
        QStringList names;
        for (; rows && !rows->Eof(); rows->MoveNext())
            names += Values::ToText(rows->Fields(source.field).Value());
        const ListedAnswer answer =
            AnswerFor(name, names, {.beginning = beginning, .ofRecords = true});
        if (answer.kind == ListedAnswer::One)
            rows->SetAbsolutePosition(names.indexOf(answer.text) + 1);
        if (answer.kind != ListedAnswer::None)
            return {answer.kind, beginning, rows};
    }
    return {};
}

}  // namespace

QString LinkToTypedName(const BoxField& field, CallingForm& form, const QString& name) {
    if (name.isEmpty()) {
        LinkToRecord(form, field.join.foreignKey, {});
        return {};
    }
    const auto [kind, beginsSo, found] = FindNamed(field.lookup, name);
    if (kind == ListedAnswer::None)
        return UnlistedText(name, field.caption);
    if (kind == ListedAnswer::Several) {
        const QString problem = beginsSo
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
