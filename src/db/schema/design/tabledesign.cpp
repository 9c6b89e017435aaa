/*
 * Proposes, checks and creates a new table or view. `ReviewTable` and `CreateTable` both work on a
 * trimmed copy of the design, so what is checked is what is created. The review goes from the
 * required texts to the name and then to the fields or the SELECT, and a refusal at one stage ends
 * it. `CreateTable` repeats the review, so a name taken in the meantime is still refused, and then
 * makes the object and stores its captions in one `ChangeStructure`.
 */
#include "db/schema/design/tabledesign.h"

#include "db/host.h"
#include "db/schema/columns.h"
#include "db/schema/design/fielddesign.h"
#include "db/schema/design/structurechange.h"
#include "db/schema/views.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "sql/columntypes.h"
#include "util/text/trim.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;
using Input = DesignFinding::Input;

namespace {

DesignFindings Refusal(Input input, const QString& text) {
    return {{input, text, u"Проверка"_s}};
}

TableDesign Trimmed(TableDesign table) {
    table.name = table.name.trimmed();
    table.caption = table.caption.trimmed();
    table.sql = table.sql.trimmed();
    for (TableDesign::Field& field : table.fields)
        field = {field.name.trimmed(), field.caption.trimmed(), field.type.trimmed()};
    return table;
}

DesignFindings ReviewName(const TableDesign& table) {
    const QString& name = table.name;
    const auto matches = [&](const QString& pattern) {
        return QRegularExpression(pattern).match(name).hasMatch();
    };
    // Stands before the pattern below, which refuses '_' too, but with a text that doesn't explain
    // why.
    if (name.contains(u'_'))
        return Refusal(Input::Name,
                       u"Символ подчеркивания '_' недопустим во внутреннем имени таблицы, "
                       u"поскольку она тогда будет распознаваться как служебная и не будет нигде "
                       u"отображаться. Измените внутреннее имя!"_s);
    // The pattern isn't anchored: one character outside the class, anywhere in the name, is a
    // match.
    if (matches(u"[^A-Za-z0-9]"_s))
        return Refusal(Input::Name,
                       u"Внутреннее имя таблицы может содержать только латинские буквы и цифры, "
                       u"например tblMyBooks. Русское название впишите в поле \"Наименование "
                       u"таблицы (подпись)\"."_s);
    if (table.isView && !matches(u"^qdf[A-Z]"_s))
        return Refusal(Input::Name,
                       u"Внутреннее имя представления должно начинаться с префикса "
                       u"'qdf', например 'qdfMyTable'. Измените внутреннее имя!"_s);
    // Case counts: `tblMyBooks` passes, while `tblmyBooks`, `TblMyBooks` and a bare `tbl` don't.
    if (!table.isView && !matches(u"^tbl[A-Z]"_s))
        return Refusal(Input::Name,
                       u"Внутреннее имя таблицы должно начинаться с префикса tbl, после которого "
                       u"должна следовать заглавная буква,\nнапример: tblMyBooks. Измените "
                       u"внутреннее имя!"_s);
    const Catalogue& catalogue = CDb::Instance().Cat();
    if (catalogue.FindTable(name) || catalogue.FindView(name))
        return Refusal(Input::Name,
                       u"Таблица или представление с именем %1 уже существует. "
                       u"Измените внутреннее имя!"_s.arg(name));
    return {};
}

// Collects the findings of all checks on a row instead of stopping at the first. `above` holds the
// earlier rows only, so a clash of two rows is reported at the lower one.
DesignFindings ReviewRow(const TableDesign& table, const TableDesign::Field& field,
                         const std::vector<FieldAndCaption>& above) {
    DesignFindings findings = ReviewFieldName(field.name, above, false);
    const auto add = [&](const DesignFindings& more) {
        findings.insert(findings.end(), more.begin(), more.end());
    };
    add(ReviewFieldCaption(field.caption, field.name, table.name, above));
    // A type for which no DDL comes back counts as not filled in. `CreateStoredTable` builds for
    // `Engine::File` too, so the two must change together.
    if (field.type.isEmpty() ||
        GetUserFieldTypeDdl(table.name, field.name, field.type, Engine::File).isEmpty())
        add(Refusal(Input::Type, u"Заполните обязательное поле \"Тип данных\"!"_s));
    if (field.type == FieldDesign::pictureType)
        add(ReviewPictureName(field.name));
    return findings;
}

DesignFindings ReviewFields(const TableDesign& table) {
    if (table.fields.empty())
        return {{.input = Input::Name,
                 .text = u"Таблица должна иметь как минимум одно поле!"_s,
                 .title = u"Проверка"_s,
                 .row = 0}};
    DesignFindings findings;
    std::vector<FieldAndCaption> above;
    for (const TableDesign::Field& field : table.fields) {
        for (DesignFinding finding : ReviewRow(table, field, above)) {
            // The number of rows already passed is the index of this one: with two rows above, the
            // finding gets row 2.
            finding.row = int(above.size());
            findings.push_back(finding);
        }
        // Added after the review, or the row would be compared with itself.
        above.push_back({field.name, field.caption});
    }
    return findings;
}

DesignFindings ReviewSelect(const QString& sql) {
    if (sql.isEmpty())
        return Refusal(Input::Sql, u"Заполните обязательное поле \"SQL\"!"_s);
    try {
        // The database itself judges the SELECT. A failure here is put down to the typed text, so
        // it becomes a finding at the SQL input instead of leaving the function as an error.
        CDb::Instance().Con().Describe(sql);
        return {};
    } catch (const DbError& error) {
        return {{Input::Sql, u"Не удалось создать представление.\n\n"_s + error.Text(),
                 u"Создание представления"_s}};
    }
}

void CreateStoredTable(const TableDesign& table) {
    CDb& db = CDb::Instance();
    std::vector<FieldDefinition> fields;
    for (const TableDesign::Field& field : table.fields)
        fields.push_back({field.name, field.type});
    db.Con().Execute(BuildCreateTableSql(table.name, fields, Engine::File));
    // Captions are stored once the table exists. A failure here undoes the table too, because
    // `CreateTable` runs all this inside one transaction.
    for (const TableDesign::Field& field : table.fields)
        db.StoreFieldCaption(table.name, field.name, field.caption, true);
}

}  // namespace

TableDesign ProposeTable() {
    const QString name = u"tblNewTable"_s;
    int next = 0;
    // Looks for a free number. With `tblNewTable` and `tblNewTable3` present, the first gives
    // max(0, 2, 0 + 1) = 2 and the second max(2, 2, 3 + 1) = 4, so `tblNewTable4` is proposed.
    // Without such names `next` stays 0 and no number is added. Service tables are listed too, as
    // their names are just as taken.
    for (const QString& table : GetTablesList({.service = true}))
        if (table.startsWith(name))
            next =
                std::max({next, 2, table.sliced(TrimTrailingDigits(table).size()).toShort() + 1});
    const QString number = next == 0 ? QString() : QString::number(next);
    // The caption is trimmed because it would end in a blank when there is no number.
    return {.name = name + number,
            .caption = QString(u"Новая таблица "_s + number).trimmed(),
            .fields = {{u"ID"_s, u"ID"_s, u"Числовой"_s},
                       {u"SomeName"_s, u"Наименование"_s, u"Текстовый"_s}},
            .sql = u"SELECT * FROM [tblMain]\n"_s};
}

std::vector<TableDesign::Field> CopyFieldsOf(const QString& table) {
    std::vector<TableDesign::Field> fields;
    // The types are taken as users know them, which is the form that `Field::type` and the review
    // expect.
    for (const QString& field : GetTableFieldNames(table))
        fields.push_back({field, CaptionOf(table, field), GetUserFieldType(table, field)});
    return fields;
}

DesignFindings ReviewTable(const TableDesign& design) {
    const TableDesign table = Trimmed(design);
    if (table.name.isEmpty())
        return Refusal(Input::Name, u"Заполните обязательное поле \"Внутреннее имя таблицы\"!"_s);
    if (table.caption.isEmpty())
        return Refusal(Input::Caption,
                       u"Заполните обязательное поле \"Наименование таблицы (подпись)\"!"_s);
    if (DesignFindings findings = ReviewName(table); !findings.empty())
        return findings;
    return table.isView ? ReviewSelect(table.sql) : ReviewFields(table);
}

void CreateTable(const TableDesign& design) {
    const TableDesign table = Trimmed(design);
    // Questions pass silently here, so the dialog has to put them to the user before it calls.
    RequireNoRefusal(ReviewTable(table));
    // `ChangeStructure` asks for this only in a read-only database, but a new table needs it in
    // any case.
    RequireOwnStructure();
    ChangeStructure([&] {
        Messages::Installed().ShowStatus((table.isView ? u"Создаем новое представление %1..."_s
                                                       : u"Создаем новую таблицу %1..."_s)
                                             .arg(table.name));
        if (table.isView)
            ReplaceViewAsTyped(table.name, table.sql);
        else
            CreateStoredTable(table);
        CDb::Instance().StoreTableCaption(table.name, table.caption);
    });
    // Reached only when the change was committed, so the menu never shows a table that was undone.
    Host::Installed().RefreshTablesMenu();
}

QString TableCreatedText(const TableDesign& table) {
    return u"Таблица \"%1\" (%2) успешно создана."_s.arg(table.caption.trimmed(),
                                                         table.name.trimmed());
}
