/*
 * Checks a file database for settings without an owner and for columns, tables and views that
 * break the program's rules. The catalogue is read once; settings are checked against it first,
 * then each object, and last the link fields are indexed. What can be mended is mended on the
 * spot, and the rest is collected as texts for one message. Work is cut into `Step` calls whose
 * results decide whether the check was complete. Only a complete check without problems is noted
 * with program version and day, which puts off the next one.
 */
#include "db/upkeep/structurecheck.h"

#include "data/duecopy.h"
#include "data/replica/replica.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/openingscreen.h"
#include "db/schema/columns.h"
#include "db/schema/dropping.h"
#include "db/schema/indexes.h"
#include "db/schema/views.h"
#include "db/settings/linkindexes.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "sql/fieldtypes.h"
#include "sql/text/fieldnames.h"
#include "sql/text/rewriting.h"
#include "sql/text/sqlname.h"
#include "util/messages.h"
#include "util/text/patterns.h"
#include "util/text/quote.h"
#include "util/text/words.h"
#include "util/values/clock.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Settings of tables and fields that are gone.

/// Each owner is a table, or a field as "table.field".
void DeleteSettingsOf(const QStringList& owners) {
    // Spares a transaction and a reload of the settings when nothing is to be deleted.
    if (owners.isEmpty())
        return;
    CDb& db = CDb::Instance();
    Transaction transaction(db.Con());
    for (const QString& owner : owners) {
        // The dot at the end keeps "tblVisit" from also matching the settings of "tblVisits". LEFT
        // is used instead of LIKE, so that an underscore in a name stands for itself. For
        // "tblVisits.Room" the first 15 characters are compared.
        const QString start = owner + u'.';
        db.Con().Execute(u"DELETE FROM tblSettings WHERE LEFT(SettingName, %1) = %2"_s.arg(
            QString::number(start.size()), QuoteValue(start)));
    }
    transaction.Commit();
    // Comes after the commit, so that the settings in memory follow what was really deleted.
    db.RefreshDictionary();
}

/// What has settings but no longer exists.
struct Orphans {
    QStringList fields;  ///< As "table.field".
    QStringList tables;
};

/// What settings "table.field.property" name, by table.
KeyedList<QStringList> FieldsWithSettings() {
    KeyedList<QStringList> tables;
    for (const auto& [name, value] : CDb::Instance().Settings()) {
        // "tblVisits.Room.Caption" gives the table "tblVisits" and the field "Room". A name of two
        // parts belongs to the table itself and is passed over, as are the column layouts with
        // "GridCol".
        const QStringList parts = name.split(u'.');
        if (parts.size() < 3 || !IsLike(name, u"[tq][bd][lf]*") || name.contains(u"GridCol"))
            continue;
        // The list is taken out, extended and set again. A field with several settings is entered
        // once, whatever the case of its letters.
        QStringList fields = tables.Value(parts[0]);
        if (!fields.contains(parts[1], Qt::CaseInsensitive))
            tables.Set(parts[0], fields += parts[1]);
    }
    return tables;
}

/// A table and its view share their settings: what either of them has keeps its own.
void CheckSettingsOf(const QString& table, const QStringList& fieldsWithSettings,
                     const KeyedList<>& objects, Orphans& orphans) {
    // Second parts of a name that are not taken for fields, so their settings are kept.
    static const QStringList notFields = {u"*_*"_s, u"tbl*"_s, u"qdf*"_s};
    // A view that is missing can be made anew, from the formulas among its settings.
    if (table.startsWith(u"qdf") && !objects.Contains(table))
        return;
    CDb& db = CDb::Instance();
    // Filled from the table and from its pair before anything is judged. If reading either one
    // throws, `orphans` stays as it was and no setting is lost.
    QStringList present;
    bool exists = false;
    for (const QString& name : {table, PairName(table)}) {
        if (!objects.Contains(name))
            continue;
        // One of the pair is enough: the settings of a missing table stay as long as its view
        // exists.
        exists = true;
        // Raises when a view can't be opened. Its fields are only away then, and formulas live
        // nowhere but in settings.
        for (const auto& column : db.Con().Describe(u"SELECT * FROM "_s + QuoteName(name)).columns)
            present += column.name;
    }
    if (exists) {
        // A field counts as gone when neither the table nor the view has it.
        for (const QString& field : fieldsWithSettings)
            if (!present.contains(field, Qt::CaseInsensitive) && !IsLikeAny(field, true, notFields))
                orphans.fields += table + u'.' + field;
    } else {
        // Views don't get here, because a missing one has returned above.
        orphans.tables += table;
    }
}

/// Asks once for all tables, since a damaged or foreign database can name thousands.
void OfferToDeleteSettingsOf(const QStringList& missing) {
    // With 12 missing tables the question gives the number 12, ten names and then dots.
    constexpr qsizetype mostNamed = 10;
    const QString question =
        missing.size() == 1
            ? u"Таблица \"%1\" в базе данных не существует, однако для нее имеются настройки в "
              u"\"tblSettings\". Удалить их?"_s.arg(missing.first())
            : u"В \"tblSettings\" имеются настройки таблиц, которых нет в базе данных "
              u"(%1).\n\n%2%3\n\nУдалить их?"_s.arg(missing.size())
                  .arg(missing.first(std::min(missing.size(), mostNamed)).join(u'\n'),
                       missing.size() > mostNamed ? u"\n..."_s : QString());
    // The answer holds for all of the tables, also for those that the question doesn't name.
    if (Messages::Installed().AskYesNo(question, u"Сообщение администратору"_s))
        DeleteSettingsOf(missing);
}

void CheckSettings(const std::vector<CatalogueTable>& tables) {
    // Used as a set of names; the values stay empty.
    KeyedList<> objects;
    for (const CatalogueTable& table : tables)
        objects.Add(table.name, {});
    Orphans orphans;
    // Each table is a step of its own, so that a view that can't be opened doesn't keep the other
    // tables from being checked.
    for (const auto& [table, fields] : FieldsWithSettings())
        Step([&] { CheckSettingsOf(table, fields, objects, orphans); });
    // Settings of missing fields go without a question. Those of whole tables need the
    // administrator's consent.
    Step([&] { DeleteSettingsOf(orphans.fields); });
    if (!orphans.tables.isEmpty())
        Step([&] { OfferToDeleteSettingsOf(orphans.tables); });
}

// Columns of tables.

struct Column : SchemaColumn {
    // Carried along because the rules get nothing but the column, and some must look up or change
    // it in its table.
    QString table;

    // A counter has a numeric type too, but the rules on defaults and Null are not meant for it.
    bool IsNumber() const { return IsNumericFieldType(type) && !counter; }
    bool IsYesNo() const { return type == Ado::Boolean; }
    /// A unique index ignores Null, and would refuse a second empty text.
    bool IsFreeText() const { return IsTextFieldType(type) && !HasUniqueIndex(table, name); }
};

// One row of the table of rules below. `isBroken` is asked before a repair and again after it, so
// it must judge the column it is given and not remember anything.
struct ColumnRule {
    bool (*isBroken)(const Column& column);
    /// What the program mends by itself. Without it the administrator must.
    void (*repair)(const Column& column);
    QStringView problem;  ///< %1 the field, %2 the table
};

// Two quote characters, the default as the database writes it. A `defaultValue` without any
// characters means that there is no default.
constexpr QStringView emptyText = u"\"\"";

// Also the repair of rules that ask for a default. Whether that was enough is decided by
// `CheckColumn`, which tests the rule again.
void ForbidNull(const Column& column) {
    SetFieldNullable(column.table, column.name, false);
}

// The rules run from top to bottom, and a later one sees the column as earlier repairs left it.
// Those with `nullptr` are just reported. Field positions count from 0, so a counter above 0 is
// not in the first place. In the texts %1 is the field and %2 the table, in whatever order they
// appear.
const ColumnRule columnRules[] = {
    {[](const Column& c) { return IsReservedWord(c.name); }, nullptr,
     u"Имя поля '%1' в таблице '%2' является недопустимым, т.к. это зарезервированное слово!"},
    {[](const Column& c) {
         return std::ranges::any_of(c.name, [](QChar each) { return IsCyrillicChar(each); });
     },
     nullptr, u"Имя поля '%1' в таблице '%2' является недопустимым, т.к. содержит русские буквы!"},
    {[](const Column& c) { return c.name.contains(u' '); }, nullptr,
     u"Имя поля '%1' в таблице '%2' является недопустимым, т.к. содержит пробелы!"},
    {[](const Column& c) { return c.counter && GetFieldPosition(c.table, c.name) > 0; }, nullptr,
     u"Ключевое поле-счетчик '%1' в таблице '%2' должно обязательно находиться на первом месте!"},
    {[](const Column& c) { return c.IsNumber() && !c.defaultValue.isEmpty(); },
     [](const Column& c) { SetFieldDefault(c.table, c.name, {}); },
     u"Числовые поля НЕ должны иметь значения по умолчанию на уровне СУБД (таблица '%2' поле "
     u"'%1')!"},
    {[](const Column& c) { return c.IsNumber() && !c.nullable; },
     [](const Column& c) { SetFieldNullable(c.table, c.name, true); },
     u"Числовые поля НЕ должны быть обязательными на уровне СУБД (таблица '%2' поле '%1')!"},
    {[](const Column& c) { return IsDateFieldType(c.type) && !c.nullable; }, nullptr,
     u"Поля даты и времени не должны быть обязательными на уровне СУБД (таблица %2 поле %1)! "
     u"Настройки по структуре рекомендуется делать только из программы."},
    {[](const Column& c) { return c.IsYesNo() && (c.nullable || c.defaultValue.isEmpty()); },
     ForbidNull,
     u"Логические поля должны быть обязательными на уровне СУБД и иметь значение по умолчанию 0 "
     u"(таблица '%2' поле '%1')!"},
    {[](const Column& c) { return c.defaultValue != emptyText && c.IsFreeText(); }, ForbidNull,
     u"Текстовое поле '%1' в таблице '%2' должно иметь свойство 'Значение по умолчанию' равное "
     u"\"\" (пустая строка)!"},
    {[](const Column& c) { return c.nullable && c.IsFreeText(); }, ForbidNull,
     u"Текстовое поле '%1' в таблице '%2' должно иметь свойство 'Обязательное поле' равное 'Да'!"},
};

// Takes a copy, since the column is replaced by its new state after a repair.
QStringList CheckColumn(Column column) {
    QStringList problems;
    for (const ColumnRule& rule : columnRules) {
        if (!rule.isBroken(column))
            continue;
        if (rule.repair) {
            rule.repair(column);
            // Reads the column again, because a repair changes the database and not this object.
            // If it can't be found, the old state stays, the rule still counts as broken and the
            // problem is reported.
            column = {FindTableColumn(column.table, column.name).value_or(column), column.table};
            if (!rule.isBroken(column))
                continue;
        }
        problems += rule.problem.toString().arg(column.name, column.table);
    }
    return problems;
}

// Tables and views.

QStringList CheckTable(const QString& table) {
    // Tables that a failed paste leaves behind. One that can't be dropped goes through the checks
    // like any other, and is reported for its name.
    static const QStringList leftBehind = {u"Paste*Errors"_s, u"Ошибки вставки"_s};
    if (IsLikeAny(table, true, leftBehind) && DropDbTable(table))
        return {};
    QStringList problems;
    if (!table.startsWith(u"tbl"))
        problems +=
            u"Внутреннее имя таблицы должно обязательно начинаться на 'tbl' (таблица '%1')!"_s.arg(
                table);
    for (const SchemaColumn& column : CDb::Instance().Cat().Columns(table))
        problems += CheckColumn({column, table});
    return problems;
}

QStringList CheckView(const QString& view) {
    QStringList problems;
    if (!view.startsWith(u"qdf"))
        problems +=
            u"Внутреннее имя представления должно обязательно начинаться на 'qdf' "
            u"(представление '%1')!"_s.arg(view);
    // The first column is skipped, so "ID" is a problem from the second place on. A view without
    // "ID" passes.
    if (GetTableFieldNames(view).mid(1).contains(u"ID", Qt::CaseInsensitive))
        problems +=
            u"Ключевое поле 'ID' представления '%1' должно обязательно находиться на первом "
            u"месте!"_s.arg(view);
    // The view is created anew only when its text changes, so that the others are left untouched.
    const QString text = GetViewDefinition(view);
    if (const QString plain = CollapseDoubleParentheses(text); plain != text)
        CreateView(view, plain);
    return problems;
}

QStringList CheckObject(const CatalogueTable& object) {
    // These are passed over without any check. A name ending in an underscore is that of a working
    // copy, such as key renumbering makes.
    static const QStringList service = {u"MSys*"_s, u"~*"_s, u"*_"_s, u"_TmpImport"_s};
    // The exchange of replicas stores Null in the text fields of its conflicts.
    if (IsLikeAny(object.name, false, service) || object.name == Replica::conflictsTable)
        return {};
    // Whatever is not a view is checked as a table.
    return object.type == u"VIEW" ? CheckView(object.name) : CheckTable(object.name);
}

void Tell(const QStringList& problems) {
    // The limit for problems and advice together; the title is not counted.
    constexpr qsizetype longest = 1024;
    const QString advice =
        u"\n\nРешите указанные проблемы из программы! Проблемы с полями часто можно решить их "
        u"пересозданием."_s;
    const QString mark = u"• "_s;
    const QString more = u" ..."_s;
    QString text = mark + problems.join(u'\n' + mark);
    // Room is kept for the dots and the advice, so a shortened message has exactly 1024 characters
    // and the advice is never cut.
    if (text.size() + advice.size() > longest)
        text = text.first(longest - advice.size() - more.size()) + more;
    // Marks are counted after the shortening, so the number is that of the problems shown.
    const QString title =
        u"Сообщение администратору: проблемы со структурой базы данных (%1)"_s.arg(
            text.count(mark));
    Messages::Installed().ShowMessage(text + advice, Messages::Icon::Warning, title);
}

}  // namespace

void CheckDbStructureWhenDue(const QString& running) {
    CDb& db = CDb::Instance();
    if (!IsAdministrator() || db.HasFixedStructure() || db.IsReadOnly())
        return;
    const QString setting = u"LastSuccessStructureCheck"_s;
    const QString last = db.GetDbSetting(setting);
    const QDate today = Values::Today().date();
    // The setting holds the version, a bar and the day. When it is empty the day is invalid, and
    // the check runs.
    const QDate day = QDate::fromString(last.section(u'|', 1), Qt::ISODate);
    // Six days after a clean check by the same version nothing happens; on the seventh it runs
    // again.
    if (last.section(u'|', 0, 0) == running && day.isValid() && day.daysTo(today) < 7)
        return;
    // Nothing is stored after a check with problems, so the next opening checks again.
    if (CheckDbStructure())
        Step([&] {
            const ProgramNotes notes(db.Con());
            db.StoreSetting(setting, running + u'|' + today.toString(Qt::ISODate));
        });
}

bool CheckDbStructure() {
    // Remembers just the database checked last.
    static QString lastChecked;
    CDb& db = CDb::Instance();
    // False also means that no check took place, so the caller doesn't store a day for it.
    if (db.DbEngine() == Engine::SqlServer || db.DbName() == lastChecked)
        return false;
    // Set before the work, so that a check that fails halfway isn't started again for the same
    // database.
    lastChecked = db.DbName();
    OpeningScreen::Installed().ShowProgressStep(u"Проверка структуры БД..."_s);

    std::vector<CatalogueTable> tables;
    // Without the list every table would seem to be missing, and its settings would be offered for
    // deletion.
    if (!Step([&] { tables = db.Cat().Tables(); }))
        return false;
    CheckSettings(tables);
    QStringList problems;
    bool isComplete = true;
    // `&=` always runs the step, also after an earlier one has failed.
    for (const CatalogueTable& table : tables)
        isComplete &= Step([&] { problems += CheckObject(table); });
    isComplete &= Step([&] { IndexAllLinkFields(db); });
    if (!problems.isEmpty())
        Tell(problems);
    // A step that failed may hide a problem, so an empty list alone is not enough.
    return isComplete && problems.isEmpty();
}
