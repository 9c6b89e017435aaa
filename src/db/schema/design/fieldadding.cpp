/*
 * Adds a new field and makes it known to the settings. A stored field becomes a column of the base
 * table and is then put into the views; a calculated or joined one goes into a view alone, which
 * is created first when the table has none. After the column come its properties, its place in the
 * settings, a unique index if wanted, and the message. The result collects what was really done,
 * above all in which table or view the field ended up. Failures leave as exceptions, and nothing
 * here undoes the steps before them.
 */
#include "db/schema/columns.h"
#include "db/schema/design/fieldmentions.h"
#include "db/schema/design/fieldsaving.h"
#include "db/schema/views.h"
#include "db/settings/formtabs.h"
#include "db/settings/linkindexes.h"
#include "db/settings/settingscopy.h"
#include "db/settings/subtabledefinition.h"
#include "db/settings/tablesettings.h"
#include "db/settings/visibletabs.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "sql/columntypes.h"
#include "sql/fieldtypes.h"
#include "sql/text/sqlname.h"
#include "sql/text/viewcolumns.h"

using namespace Qt::StringLiterals;
using Kind = FieldDesign::Kind;

namespace {

/// Adds the column to the base table, to the view in which the user works, and to the table's own
/// view.
void AddStoredColumn(const QString& table, const QString& field, const QString& type) {
    CDb& db = CDb::Instance();
    // The column can only be added to the base table, even when the user works in a view.
    const QString base = GetBaseTable(table);
    db.Con().Execute(u"ALTER TABLE %1 ADD COLUMN %2"_s.arg(
        QuoteName(base), GetUserFieldTypeDdl(base, field, type, Engine::File)));
    for (const QString& view : {GetCounterpartTable(base), table}) {
        // The paired view and the view in which the user works may be the same one; the second
        // pass then finds the field already there and skips it.
        if (view.isEmpty() || view == base || FieldExistsInTable(view, field))
            continue;
        try {
            ReplaceView(view,
                        WithTableField(GetEditableViewText(view), base, field, GetTableFieldNames));
        } catch (const DbError&) {
            // A view that groups rows can't show the field; that matters only to who works in it.
            if (view == table)
                throw;
        }
    }
}

/// Lets the tabs and sub-tables of all users show the view instead of its table.
void ShowViewInstead(const QString& table, const QString& view) {
    CDb& db = CDb::Instance();
    // This is a copy, as the loop stores settings while it goes through them.
    const SettingsList settings = db.Settings();
    for (const auto& [name, value] : settings) {
        // Only a quick test: "tblA|" is also found in "XtblA|1". The parsed entries are compared
        // with the whole name below.
        if (!value.contains(table + u'|'))
            continue;
        if (name.endsWith(u".VisibleTabs")) {
            VisibleTabs tabs = VisibleTabs::FromText(value);
            std::replace(tabs.others.begin(), tabs.others.end(), table, view);
            db.StoreOwnSetting(name, tabs.ToText());
        } else if (name.endsWith(u".SubTables")) {
            std::vector<SubTableDefinition> subTables = SubTableDefinition::FromText(value);
            for (SubTableDefinition& subTable : subTables)
                if (subTable.table == table)
                    subTable.table = view;
            db.StoreOwnSetting(name, SubTableDefinition::ToText(subTables));
        }
    }
}

void CreateViewForTable(const QString& table, const QString& view) {
    // The name comes from `PairName`; when that is empty, there is nothing to call the view.
    if (view.isEmpty())
        throw DesignError({.text = u"Вычисляемое поле можно добавить только в таблицу, имя которой "
                                   u"начинается с префикса tbl."_s});
    // The view starts with all columns of the table, listed by name, so it shows the same fields
    // before the new one is added.
    QStringList columns;
    for (const QString& field : GetTableFieldNames(table))
        columns += QuoteName(field);
    ReplaceView(view, u"SELECT %1 FROM %2"_s.arg(columns.join(u", "), QuoteName(table)));
    // Settings outlive a view that was lost.
    CopyMissingSettings(table, view);
    ShowViewInstead(table, view);
}

void AddFieldFromOtherTable(const QString& view, const FieldDesign& field) {
    const ViewFieldSource& source = field.source;
    // A database error becomes a finding tied to the input of the other table, so that the dialog
    // can lead the user there; the original error text follows the advice.
    try {
        ReplaceView(view, WithJoinedField(GetEditableViewText(view), source, field.name,
                                          GetTableFieldNames));
    } catch (const DbError& error) {
        throw DesignError({DesignFinding::Input::OtherTable,
                           u"Не удалось добавить поле из другой таблицы. Вы можете попробовать "
                           u"сделать это, изменив выражение SQL представления.\n\n"_s +
                               error.Text(),
                           u"Добавление поля из другой таблицы"_s});
    }
    // The join looks up records of the other table by this key, so the key is indexed once the
    // view has been accepted.
    IndexLinkField(CDb::Instance(), source.otherTable, source.otherTableKey);
}

void AddViewColumn(const FieldDesign& field, SavedField& saved) {
    const ViewFieldSource& source = field.source;
    const QString base = GetBaseTable(field.table);
    // The key is created only for a joined field that asks for it, and only when neither the table
    // in use nor its base table has it.
    saved.foreignKeyWasCreated = field.kind == Kind::Joined && field.createForeignKey &&
                                 !FieldExistsInTable(field.table, source.foreignKey) &&
                                 !FieldExistsInTable(base, source.foreignKey);
    // The new key takes the type of the key to which it points. It must exist before the join, and
    // before a new view is made, so that the view lists it too.
    if (saved.foreignKeyWasCreated)
        AddStoredColumn(field.table, source.foreignKey,
                        GetUserFieldType(source.otherTable, source.otherTableKey));
    // A field added while the user works in the base table moves to the paired view, and
    // `saved.table` with it. When the user already works in a view, that view is kept.
    if (field.table == base) {
        saved.table = PairName(base);
        saved.viewWasCreated = !TableExists(saved.table);
        if (saved.viewWasCreated)
            CreateViewForTable(base, saved.table);
    }
    if (field.kind == Kind::Joined)
        AddFieldFromOtherTable(saved.table, field);
    else
        ReplaceView(saved.table, WithColumn(GetEditableViewText(saved.table),
                                            FormulaColumn(field.name, field.properties.formula)));
}

void NameAsPicture(FieldDesign& field) {
    // A name that already counts as a picture's stays; any other is replaced by a free one built
    // on "FieldPic".
    if (!IsPictureField(field.name))
        field.name = GetNewFieldName(GetBaseTable(field.table), u"FieldPic"_s, false);
    // Only the beginning of a proposed caption is exchanged, so "Новое поле 3" becomes "Картинка
    // 3". A caption that begins otherwise is left alone.
    const QString proposed = u"Новое поле "_s;
    if (QString& caption = field.properties.caption; caption.startsWith(proposed))
        caption.replace(0, proposed.size(), u"Картинка "_s);
}

}  // namespace

SavedField AddField(FieldDesign field) {
    const bool isStored = field.kind == Kind::Stored;
    // This comes first because it may change the name and the caption, which all later steps use.
    if (isStored && field.type == FieldDesign::pictureType)
        NameAsPicture(field);
    Messages::Installed().ShowStatus(isStored ? u"Добавляем новое поле \"%1\" типа \"%2\"..."_s.arg(
                                                    field.properties.caption, field.type)
                                              : u"Добавляем новое вычисляемое поле..."_s);

    // `AddViewColumn` may put the view in place of the table, so properties and settings are
    // written for `saved.table` and not for `field.table`.
    SavedField saved{.table = field.table, .name = field.name};
    if (isStored)
        AddStoredColumn(field.table, field.name, field.type);
    else
        AddViewColumn(field, saved);
    WriteFieldProperties(saved.table, field.name, field.properties);
    // Where a joined field takes input, it stands for its foreign key.
    if (saved.foreignKeyWasCreated && !field.properties.otherTableFieldInput)
        AddFieldToSettings(field.table, field.source.foreignKey);
    AddFieldToSettings(saved.table, field.name);
    // The index belongs to the base table, even when `saved.table` is a view.
    if (field.properties.unique == FieldProperties::Uniqueness::Index)
        MakeUnique(GetBaseTable(field.table), field.uniqueFields);

    // The tab is looked up in the form layout of the table that got the field. When none is found,
    // the message leaves out its last sentence.
    const QString tab =
        FormTabWith(TableSettings(saved.table).Value(u"EditProperties"_s), field.name);
    saved.messages.push_back(
        {u"Новое %1поле \"%2\" (%3) успешно добавлено в таблицу \"%4\" (%5)."_s.arg(
             isStored ? QString() : u"вычисляемое "_s, field.properties.caption, field.name,
             CDb::Instance().GetTableCaption(saved.table, true), saved.table) +
             (tab.isEmpty() ? tab : u" В форме записи оно на вкладке \"%1\"."_s.arg(tab)),
         u"Добавление поля"_s});
    return saved;
}
