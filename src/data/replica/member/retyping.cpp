#include "data/replica/member/retyping.h"

#include "data/dberror.h"
#include "data/replica/member/conflicts.h"
#include "data/sqlite/database.h"
#include "data/sqlite/fieldrule.h"
#include "data/sqlite/statement.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace Replica {

namespace {

/// Returns no value when the old one doesn't fit the column.
std::optional<QVariant> Retype(const QVariant& value, const ColumnDeclaration& column) {
    try {
        return ConvertFor({column.name, column.AdoType(), column.TextSize()},
                          IsBlank(value) ? QVariant() : value);
    } catch (const DbError&) {
        return {};
    }
}

bool IsNo(const QVariant& value) {
    return value.typeId() == QMetaType::Bool && !value.toBool();
}

/// Empty becomes No, mostly in many rows, and marks on them all would cost the unsent edits of
/// other files. So that No counts as a change only once the field stops being a yes/no field.
bool ReadsDifferently(const QVariant& before, const QVariant& after) {
    if (IsNo(before) != IsNo(after))
        return !IsBlank(before);
    return Values::ToText(before) != Values::ToText(after);
}

}  // namespace

RetypedRows FindRetypedRows(const QString& table, const ColumnDeclaration& column, int oldType,
                            Database& file) {
    RetypedRows found;
    Statement rows(file, u"SELECT _rowid_, %1 FROM %2 ORDER BY _rowid_"_s
                             .arg(Bracketed(column.name), Bracketed(table))
                             .toUtf8());
    while (rows.Step()) {
        const QVariant value = rows.Value(1, oldType);
        const std::optional<QVariant> retyped = Retype(value, column);
        if (!retyped)
            found.misfits.push_back(rows.Int64(0));
        else if (ReadsDifferently(value, *retyped))
            found.changed.push_back(rows.Int64(0));
    }
    return found;
}

QString RetypeDefault(const QString& firstDefault, const ColumnDeclaration& column, int oldType,
                      Database& file) {
    if (firstDefault.isEmpty())
        return {};
    Statement value(file, "SELECT " + firstDefault.toUtf8());
    value.Step();
    const std::optional<QVariant> retyped = Retype(value.Value(0, oldType), column);
    if (!retyped || !Values::HasValue(*retyped))
        return {};
    Statement quoted(file, "SELECT quote(?)");
    quoted.Bind(1, *retyped);
    quoted.Step();
    return quoted.Text(0);
}

}  // namespace Replica
