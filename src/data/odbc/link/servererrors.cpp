#include "data/odbc/link/servererrors.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;
using Kind = DbError::Kind;

namespace {

/// Returns the reason, followed by the messages without the "[driver][server]" before each.
QString WithMessages(const QString& reason, const OdbcFailure& failure) {
    static const QRegularExpression origin(uR"(^(\[[^\]]*\])+)"_s);
    QStringList lines{reason};
    for (const OdbcFailure::Record& record : failure.records)
        lines += QString(record.text).remove(origin).trimmed();
    lines.removeDuplicates();
    return lines.join(u'\n');
}

/// Returns a reason without quotes, since callers take the first quoted name from the server's
/// message.
QString ReasonOf(Kind kind) {
    switch (kind) {
        case Kind::NoTable:
            return u"База данных не может найти таблицу или запрос."_s;
        case Kind::NoField:
            return u"База данных не может найти поле."_s;
        case Kind::Syntax:
            return u"Сервер не принял команду."_s;
        case Kind::Duplicate:
            return u"Изменения не были успешно внесены из-за повторяющихся значений в индексе."_s;
        case Kind::Locked:
            return DbError::Locked({}).Text();
        case Kind::Mismatch:
            return u"Значение не подходит к типу поля."_s;
        case Kind::TooLong:
            return u"Значение слишком длинное для поля."_s;
        case Kind::Required:
            return u"Обязательное поле должно быть заполнено."_s;
        case Kind::ReadOnly:
            return DbError::ReadOnly().Text();
        default:
            return u"Сервер сообщил об ошибке."_s;
    }
}

/// Returns whether the ODBC driver is missing. The driver manager reports this as IM002 when the
/// driver is not listed, and as a warning when its library does not exist.
bool IsDriverMissing(const OdbcFailure::Record& record) {
    return record.state == u"IM002" || record.state == u"IM003" ||
           record.text.contains(u"Can't open lib");
}

}  // namespace

DbError LoginError(const OdbcFailure& failure, const ServerLogin& login, const ServerTexts& texts) {
    QString reason =
        u"Не удалось подключиться к серверу '%1'. Проверьте его имя, сеть и то, что он запущен."_s
            .arg(login.server);
    if (std::ranges::any_of(failure.records, IsDriverMissing))
        reason = u"На этом компьютере не установлен драйвер ODBC для сервера (пакет tdsodbc)."_s;
    else if (std::ranges::any_of(failure.records, texts.isLoginRefused))
        reason =
            u"Сервер '%1' отказал во входе. Проверьте имя пользователя, пароль и название базы "
            u"данных."_s.arg(login.server);
    return {Kind::Disconnected, WithMessages(reason, failure)};
}

DbError StatementError(const OdbcFailure& failure, const ServerTexts& texts) {
    if (failure.isStopped)
        return DbError::Stopped();
    if (failure.isConnectionLost)
        return {Kind::Disconnected, WithMessages(u"Связь с сервером потеряна."_s, failure)};
    Kind kind = Kind::Other;
    for (const OdbcFailure::Record& record : failure.records) {
        if (kind == Kind::Other)
            kind = texts.kindOf(record);
    }
    return {kind, WithMessages(ReasonOf(kind), failure)};
}
