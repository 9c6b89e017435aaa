/*
 * Replaces the text of mismatch and length errors on confidential fields with one that names only
 * the field; other errors pass unchanged.
 */
#include "db/records/confidential.h"

using namespace Qt::StringLiterals;

DbError WithoutSecret(const DbError& error, const QString& table, const QString& field) {
    const bool quotesValue =
        error.kind() == DbError::Kind::Mismatch || error.kind() == DbError::Kind::TooLong;
    if (!quotesValue || !IsConfidentialField(table, field))
        return error;
    return {error.kind(), u"Значение не подходит к типу или размеру поля '%1'."_s.arg(field)};
}
