#include "grid/filters/quicksearch.h"

#include "sql/fieldtypes.h"
#include "util/values/date.h"

using namespace Qt::StringLiterals;

FilterRow QuickSearchRow(const SearchedField& field, const QString& typed) {
    FilterRow row{.conjunction = u"И"_s, .field = field.caption, .op = u"LIKE"_s};
    row.value = typed + u'*';
    if (IsTextFieldType(field.type)) {
        row.op = u"Начинается с"_s;
        row.value = typed;
    } else if (IsDateFieldType(field.type) && Values::ReadDate(typed)) {
        row.op = u">="_s;
        row.value = typed;
    } else if (IsDateFieldType(field.type) || field.type == 0) {
        row.field = field.name;
    }
    return row;
}
