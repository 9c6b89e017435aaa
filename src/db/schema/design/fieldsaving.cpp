/*
 * Writes the design of a field to the database. SaveField checks the rights and the design, merges
 * the typed properties with the present ones and runs AddField or UpdateField inside
 * ChangeStructure. UpdateField works under the old name through the properties, the unique index
 * and the type, and renames last. Texts of views are collected before a column changes and written
 * afterwards, by ReplaceViews, which finds a workable order by trying.
 */
#include "db/schema/design/fieldsaving.h"

#include "data/recordset.h"
#include "db/host.h"
#include "db/schema/design/fieldmentions.h"
#include "db/schema/design/fieldplaces.h"
#include "db/schema/design/structurechange.h"
#include "db/schema/indexes.h"
#include "db/schema/views.h"
#include "db/tables/confidentialfield.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"
#include "sql/columntypes.h"
#include "sql/text/sqlname.h"
#include "sql/text/viewcolumns.h"
#include "util/machine/regstore.h"
#include "util/text/words.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;
using Input = DesignFinding::Input;
using Kind = FieldDesign::Kind;
using Uniqueness = FieldProperties::Uniqueness;

namespace {

/// Returns the properties that a field of this kind can have, and the others as they were.
FieldProperties PropertiesToSave(const FieldDesign& field, const FieldDesign& before) {
    const FieldProperties& typed = field.properties;
    // Only a stored field takes over everything that was typed. Other kinds start from what the
    // database has and then take the properties set one by one below.
    FieldProperties saved = before.kind == Kind::Stored ? typed : before.properties;
    // A caption that wasn't touched keeps its outer blanks, so it doesn't pass for a change later.
    // A changed one is trimmed.
    saved.caption =
        typed.caption == before.properties.caption ? typed.caption : typed.caption.trimmed();
    saved.description = typed.description;
    saved.format = typed.format;
    saved.linkButton = typed.linkButton;
    saved.wrapText = typed.wrapText;
    saved.formula = before.properties.formula;
    // An unchanged formula isn't tidied, since WriteChangedProperties compares the texts and would
    // rewrite the view for a difference in blanks.
    if (before.kind == Kind::Calculated && typed.formula != saved.formula)
        saved.formula = TidyFormula(typed.formula);
    saved.otherTableFieldInput =
        (before.kind == Kind::Joined ? typed : before.properties).otherTableFieldInput;
    // The key is unique and filled by nature.
    if (const auto index = FindFieldIndex(field.table, field.oldName); index && index->primary) {
        saved.unique = before.properties.unique;
        saved.required = before.properties.required;
    }
    return saved;
}

/// Lists the first rows whose value stands in another row too: "A (ID=3)".
QStringList RepeatedValues(const QString& table, const QString& field) {
    const QString key = KeyFieldOf(table);
    Recordset rows;
    // LEN leaves out empty values and nulls. Ordering by value and then by key puts equal values
    // side by side: "A (ID=3)", then "A (ID=7)".
    rows.Open(
        u"SELECT TOP 11 %1, %2 AS RepeatedValue FROM %3 WHERE %2 IN (SELECT %2 FROM %3 WHERE "
        u"LEN(%2) > 0 GROUP BY %2 HAVING COUNT(*) > 1) ORDER BY %2, %1"_s.arg(
            QuoteName(key), QuoteName(field), QuoteName(table)),
        CDb::Instance().Con(), Recordset::Static);
    QStringList lines;
    // All three texts go into one call of arg, so a "%2" inside a value isn't taken for a place to
    // fill.
    for (; !rows.Eof(); rows.MoveNext())
        lines += u"%1 (%2=%3)"_s.arg(Values::ToText(rows.Fields(1).Value()).left(255), key,
                                     Values::ToText(rows.Fields(0).Value()));
    return lines;
}

void WriteChangedProperties(const FieldDesign& field, const FieldDesign& before) {
    FieldProperties properties = field.properties;
    // What was loaded from the index and the view is not written back unless the user changed it.
    const FieldProperties stored = ReadFieldProperties(field.table, field.oldName);
    if (properties.unique == before.properties.unique)
        properties.unique = stored.unique;
    if (properties.formula == before.properties.formula)
        properties.formula = stored.formula;
    else
        ReplaceView(field.table, WithColumn(GetEditableViewText(field.table),
                                            FormulaColumn(field.oldName, properties.formula)));
    WriteFieldProperties(field.table, field.oldName, properties);
    // Renaming the field to its own name changes no name. It serves to carry the list of the table
    // and views whose settings are to get the new caption.
    if (properties.caption != stored.caption)
        RenameCaptionInSettings(RenamingOf(field.table, field.oldName, field.oldName),
                                stored.caption, properties.caption);
}

using ViewTexts = std::vector<std::pair<QString, QString>>;

/// Writes the views in an order in which each finds the new names in those that it stands on. One
/// that is refused to the end keeps its text.
void ReplaceViews(ViewTexts texts) {
    // Each pass drops the views that were created and keeps those refused. If B stands on A and
    // comes first, pass one creates A, pass two creates B, and pass three finds nothing left and
    // ends the loop.
    const auto replace = [](const auto& view) { return CreateView(view.first, view.second); };
    while (std::erase_if(texts, replace) > 0) {
    }
}

/// Returns the views of a server whose formulas may use the field. How they are translated depends
/// on its type.
ViewTexts TranslatedViewsNaming(const QString& field) {
    ViewTexts texts;
    if (!CDb::Instance().Con().IsOnServer())
        return texts;
    for (const QString& view : GetTablesList({.tables = false, .service = true})) {
        const QString text = GetEditableViewText(view);
        // A text that differs from the stored definition was translated. The word may belong to
        // another table's field of the same name; such a view is merely written again with its own
        // text.
        if (text != GetViewDefinition(view) && ContainsWord(text, field))
            texts.emplace_back(view, text);
    }
    return texts;
}

void ChangeFieldType(const FieldDesign& field) {
    CDb& db = CDb::Instance();
    const QString base = GetBaseTable(field.table);
    // Read before the type changes and written back after it, so that the formulas are translated
    // for the new type.
    ViewTexts views = TranslatedViewsNaming(field.oldName);
    try {
        db.Cat().RetypeColumn(base,
                              GetUserFieldTypeDdl(base, field.oldName, field.type, Engine::File));
    } catch (const DbError& error) {
        using enum DbError::Kind;
        // These kinds mean that the values don't fit the new type. Duplicate is one of them
        // because conversion can make values equal: 1.2 and 1.4 both round to 1, which a unique
        // index refuses. Other errors go on unchanged.
        if (error.kind() != Mismatch && error.kind() != TooLong && error.kind() != Duplicate)
            throw;
        // The error quotes the value.
        const QString reason = IsConfidentialField(base, field.oldName)
                                   ? u"Записанные в нём значения к этому типу не подходят."_s
                                   : error.Text();
        throw DesignError({Input::Type,
                           u"Тип поля '%1' нельзя изменить на '%2'.\n\n%3"_s.arg(
                               field.oldName, field.type, reason),
                           u"Изменение типа поля"_s});
    }
    ReplaceViews(std::move(views));
    db.SetCompactNeeded(true);
}

}  // namespace

QStringList UniqueFieldsOf(const FieldDesign& field) {
    if (field.properties.unique != Uniqueness::Index)
        return {};
    // The index is handled before the rename, so the list has to use the present name. With Code
    // renamed to Number, both "Number, Year" and "Year" become "Code, Year".
    const QString own = field.IsNew() ? field.name : field.oldName;
    QStringList fields = field.uniqueFields;
    std::replace(fields.begin(), fields.end(), field.name, own);
    if (!fields.contains(own))
        fields.prepend(own);
    return fields;
}

void MakeUnique(const QString& table, const QStringList& fields) {
    try {
        AddUniqueIndex(table, fields);
    } catch (const DbError& error) {
        // Only repeated values are explained to the user. The rows are listed for a single field;
        // for a combination only the names of the fields are given.
        if (error.kind() != DbError::Kind::Duplicate)
            throw;
        const QString refusal = u"Создание уникального индекса невозможно, поскольку "_s;
        throw DesignError(
            {Input::Unique,
             fields.size() > 1
                 ? refusal + u"сочетания значений полей %1 повторяются."_s.arg(fields.join(u", "))
                 : refusal + u"поле '%1' уже содержит повторяющиеся значения:\n%2"_s.arg(
                                 fields[0], RepeatedValues(table, fields[0]).join(u'\n'))});
    }
}

void RenameField(const QString& table, const QString& field, const QString& newName) {
    Catalogue& catalogue = CDb::Instance().Cat();
    // Has to be asked before anything is renamed, while the database still knows the old name.
    const bool isStored = IsStoredField(table, field);
    const FieldRenaming renaming = RenamingOf(table, field, newName);
    // All texts are read while their names still mean what they meant.
    ViewTexts texts;
    for (const CatalogueTable& view : catalogue.Views()) {
        const QString before = catalogue.ViewText(view.name);
        QString after = RenameFieldInSql(before, renaming, {.tables = {{.table = view.name}}});
        // A field that isn't stored gets its name from the alias in its own view, so the alias has
        // to change there.
        if (!isStored && view.name == table)
            after = RenameColumnAlias(after, field, newName);
        if (after != before)
            texts.emplace_back(view.name, after);
    }
    RenameFieldInSettings(renaming);
    // The column is renamed before the views are written, because their new texts already use the
    // new name.
    if (isStored)
        catalogue.RenameColumn(GetBaseTable(table), field, newName);
    ReplaceViews(std::move(texts));
    // ReplaceViews says nothing about views that were refused, so the result is checked here for
    // the table or view that the user is working on.
    if (!GetTableFieldNames(table).contains(newName))
        throw DesignError({Input::Name,
                           u"Не удалось изменить имя поля в представлении %1. Вы можете сделать "
                           u"это, изменив его выражение SQL."_s.arg(table),
                           u"Изменение имени поля"_s});
}

SavedField UpdateField(FieldDesign field) {
    Messages& messages = Messages::Installed();
    const FieldDesign before = LoadField(field.table, field.oldName);
    const QString base = GetBaseTable(field.table);
    SavedField saved{.table = field.table, .name = field.name};
    messages.ShowStatus(
        u"Изменяем свойства поля \"%1\" (%2) ..."_s.arg(field.properties.caption, field.oldName));
    WriteChangedProperties(field, before);

    const bool indexChanges =
        before.kind == Kind::Stored && field.uniqueFields != before.uniqueFields;
    // The old index goes before the type changes and the new one is made after it, so the new
    // index is checked against the converted values.
    if (indexChanges && !before.uniqueFields.isEmpty())
        DropUniqueIndexes(base, field.oldName);
    if (before.kind == Kind::Stored && !before.type.isEmpty() && !field.type.isEmpty() &&
        field.type != before.type) {
        messages.ShowStatus(
            u"Изменяем тип поля с \"%1\" на \"%2\"..."_s.arg(before.type, field.type));
        ChangeFieldType(field);
        saved.messages.push_back({u"Тип поля '%1' успешно изменен с '%2' на '%3'."_s.arg(
                                      field.name, before.type, field.type),
                                  u"Изменение типа поля"_s});
    }
    if (indexChanges && !field.uniqueFields.isEmpty())
        MakeUnique(base, field.uniqueFields);
    // Comes last because all steps above find the field by its old name.
    if (field.IsRenamed()) {
        messages.ShowStatus(
            u"Изменяем имя поля с \"%1\" на \"%2\"..."_s.arg(field.oldName, field.name));
        RenameField(field.table, field.oldName, field.name);
        // Put in front, so that the user reads about the name before the type, although the type
        // was changed first.
        saved.messages.insert(saved.messages.begin(),
                              {u"Внутреннее имя поля успешно изменено с '%1' на '%2'."_s.arg(
                                   field.oldName, field.name),
                               u"Изменение имени поля"_s});
    }
    return saved;
}

SavedField SaveField(const FieldDesign& design) {
    RequireRightToChangeStructure();
    if (design.IsNew() || design.IsRenamed())
        RequireOwnStructure();
    RequireNoRefusal(ReviewField(design));
    // A new field is compared with an empty design of the same kind, so what was typed counts as
    // changed.
    const FieldDesign before = design.IsNew()
                                   ? FieldDesign{.table = design.table, .kind = design.kind}
                                   : LoadField(design.table, design.oldName);
    FieldDesign field = design;
    field.properties = PropertiesToSave(design, before);
    // Reads the merged properties, so it has to follow PropertiesToSave; otherwise a primary key
    // could lose its stored uniqueness.
    field.uniqueFields = UniqueFieldsOf(field);

    SettingsList settingsHere;
    // Collected while the views still show the old name, since RenamingOf searches their texts.
    // The settings are saved only after ChangeStructure has returned, so an exception from it
    // leaves them as they were.
    if (field.IsRenamed())
        settingsHere = RenamedSettingsHere(RenamingOf(field.table, field.oldName, field.name));
    SavedField saved;
    ChangeStructure([&] { saved = field.IsNew() ? AddField(field) : UpdateField(field); });
    for (const auto& [name, value] : settingsHere)
        SaveRegSetting(name, value);
    if (saved.viewWasCreated) {
        Host::Installed().RefreshTabs();
        Host::Installed().RefreshTablesMenu();
    }
    return saved;
}
