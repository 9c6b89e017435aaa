#include "db/formulas/subselects.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/tables/fields.h"
#include "sql/text/rewriting.h"
#include "util/text/literals.h"
#include "util/values/adotype.h"

using namespace Qt::StringLiterals;

namespace {

QString ValueOf(const QString& select) {
    Connection& connection = CDb::Instance().Con();
    const int type = connection.Describe(select).columns.front().type;
    // No literal holds a picture: the database copies it itself.
    if (type == Ado::LongVarBinary)
        return u'(' + select + u')';
    return ToSqlLiteral(connection.QueryValue(select), type, u"NULL");
}

}  // namespace

std::optional<QString> InlineUpdateSubselects(const QString& sql) {
    return Guarded(std::optional<QString>(), [&] {
        return std::optional(InlineSubselects(UpperCaseSqlKeywords(sql), ValueOf));
    });
}
