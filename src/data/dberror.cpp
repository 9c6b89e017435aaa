/*
 * Builds the database errors, pairing a kind with a text for the user. The kind is also the index
 * into a table that gives the name for logs and the number for older callers, so neither is stored
 * in the error. The static functions fill names and values into the texts, and leave the SQL empty
 * for SetSql to add later.
 */
#include "data/dberror.h"

#include <iterator>

using namespace Qt::StringLiterals;

namespace {

// The number is unsigned because values such as 0x80040E37 don't fit into an int, and the braces
// below would not compile with one.
struct KindRow {
    const char* name;
    quint32 number;
};

// In the order of `DbError::Kind`. Callers and error messages use these numbers.
constexpr KindRow kinds[] = {
    {"noTable", 0x80040E37},   {"noField", 0x80040E10},      {"syntax", 0x80040E14},
    {"duplicate", 0x80004005}, {"locked", 0x80004005},       {"tooComplex", 0x80004005},
    {"mismatch", 0x80040E07},  {"tooLong", 0x80040E07},      {"required", 0x80040E2F},
    {"readOnly", 0x80040E09},  {"reentrance", 0x80040E53},   {"rowGone", 0x80040E23},
    {"fileInUse", 70},         {"denied", 0x80040E09},       {"stopped", 0x80004005},
    {"damaged", 0x80004005},   {"disconnected", 0x80004005}, {"other", 0x80004005},
};
// Catches a missing or surplus row, but not two rows in the wrong order. Other must stay the last
// kind.
static_assert(std::size(kinds) == size_t(DbError::Kind::Other) + 1);

const KindRow& RowOf(DbError::Kind kind) {
    return kinds[size_t(kind)];
}

// Exactly 60 characters stay as they are; from 61 on, the first 60 and an ellipsis remain.
QString Shortened(const QString& value) {
    return value.size() > 60 ? value.first(60) + u"…"_s : value;
}

}  // namespace

// The last initializer reads the member, since the parameter has been moved from by then. This
// relies on m_text being declared before m_what.
DbError::DbError(Kind kind, QString text, QString sql)
    : m_kind(kind), m_text(std::move(text)), m_sql(std::move(sql)), m_what(m_text.toUtf8()) {}

QString DbError::KindName() const {
    return QString::fromLatin1(RowOf(m_kind).name);
}

// The conversion wraps around, so 0x80040E37 becomes -2147217865, while 70 for a file in use stays
// positive. Several kinds share 0x80004005, so only the kind tells a duplicate from a lock.
int DbError::Number() const {
    return int(RowOf(m_kind).number);
}

DbError DbError::NoTable(const QString& name) {
    return {Kind::NoTable, u"База данных не может найти таблицу или запрос '%1'."_s.arg(name)};
}

DbError DbError::NoField(const QString& name) {
    return {Kind::NoField, u"База данных не может найти поле '%1'."_s.arg(name)};
}

DbError DbError::Syntax(const QString& reason) {
    return {Kind::Syntax, u"Ошибка синтаксиса в команде: %1"_s.arg(reason)};
}

// Passing both strings to one call of arg keeps a "%2" inside the value from being taken for a
// placeholder.
DbError DbError::Mismatch(const QString& field, const QString& value) {
    return {Kind::Mismatch,
            u"Значение '%1' не подходит к типу поля '%2'."_s.arg(Shortened(value), field)};
}

DbError DbError::TooLong(const QString& field, const QString& value, int size) {
    const QString text =
        u"Значение '%1' слишком длинное для поля '%2': в нём %3 знаков, а поле вмещает %4."_s;
    // The length is that of the whole value, even if its text is cut: 80 characters for a field of
    // 50 are reported as 80, with 60 of them shown.
    return {Kind::TooLong, text.arg(Shortened(value), field, QString::number(value.size()),
                                    QString::number(size))};
}

DbError DbError::Required(const QString& field) {
    return {Kind::Required, u"Поле '%1' должно быть заполнено."_s.arg(field)};
}

DbError DbError::ReadOnly(const QString& reason) {
    const QString text = u"Данные доступны только для чтения."_s;
    return {Kind::ReadOnly, reason.isEmpty() ? text : text + u' ' + reason};
}

DbError DbError::Duplicate(const QString& index, const QString& table) {
    return {Kind::Duplicate,
            u"Изменения не были успешно внесены из-за повторяющихся значений в "
            u"индексе '%1' таблицы '%2'."_s.arg(index, table)};
}

DbError DbError::Locked(const QString& table) {
    return {Kind::Locked,
            (table.isEmpty() ? u"База данных"_s : u"Таблица '%1'"_s.arg(table)) +
                u" не может быть заблокирована; она уже используется другим пользователем или "
                u"процессом."_s};
}

DbError DbError::TooComplex() {
    return {Kind::TooComplex, u"Query is too complex"_s};
}

DbError DbError::Reentrance() {
    return {Kind::Reentrance, u"Сохранение записи уже выполняется."_s};
}

DbError DbError::RowGone() {
    return {Kind::RowGone, u"Запись удалена другим пользователем или процессом."_s};
}

DbError DbError::ChosenRowGone() {
    // Code that decides by the kind treats this like RowGone; only the text differs.
    return {Kind::RowGone,
            u"Выбранной записи здесь больше нет: её удалили или скрыли. "
            "Проверьте, какая запись выбрана сейчас!"_s};
}

DbError DbError::FileInUse(const QString& path) {
    return {Kind::FileInUse, u"Файл \"%1\" используется другим приложением."_s.arg(path)};
}

DbError DbError::TransactionLost(const QString& reason) {
    const QString text = u"Из-за сбоя при записи все изменения этой операции отменены."_s;
    // Trimming removes the space that an empty reason would leave in front.
    return {Kind::Other, (reason + u' ' + text).trimmed()};
}

DbError DbError::Stopped(bool inTransaction) {
    const QString text = u"Запрос остановлен по вашему требованию."_s;
    return {Kind::Stopped,
            inTransaction ? text + u" Все изменения этой операции отменены."_s : text};
}

// Denied has the same number as ReadOnly, so only the kind tells missing rights from read-only
// data.
DbError DbError::ChangeDenied() {
    return {Kind::Denied, u"Изменение запрещено"_s};
}

DbError DbError::DeletionDenied() {
    return {Kind::Denied, u"Удаление запрещено"_s};
}
