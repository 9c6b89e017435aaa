/*
 * Carries the change of a column, be it a new name, a new caption or a removal, through the
 * settings that are kept as text in the database and on this machine. A pass picks a function by
 * the last part of a setting's name. That function parses the text, offers each mention to the
 * ColumnChange and writes the text anew. The results gather in an Outcome and reach the database
 * only through its Write, so the same pass can also just tell which settings need a column.
 */
#include "db/schema/design/fieldmentions.h"

#include "db/currenterror.h"
#include "db/dictionary.h"
#include "db/queries/sort.h"
#include "db/rows/formstate.h"
#include "db/schema/design/columnchange.h"
#include "db/schema/design/fieldplaces.h"
#include "db/schema/views.h"
#include "db/settings/colourrule.h"
#include "db/settings/formtabs.h"
#include "db/settings/subtabledefinition.h"
#include "db/settings/totalslines.h"
#include "db/settings/treelevels.h"
#include "db/settings/trigger.h"
#include "db/settings/visibilityrule.h"
#include "db/tables/tables.h"
#include "sql/filters/filterrows.h"
#include "sql/text/fieldscope.h"
#include "sql/text/selectlist.h"
#include "util/machine/regstore.h"
#include "util/text/listedtexts.h"
#include "util/text/quote.h"
#include "util/values/compare.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// One setting on its way through a change. Its name ends in "table.Key" or "table.field.Key".
struct Setting {
    // Shared by the settings of one pass. It also notes whether a text mentioned the column, which
    // OutcomeOf asks after each setting.
    ColumnChange& change;
    QString name;
    QString value;
    /// What the user is told about it when it needs a column that goes.
    QStringList needs = {};

    // Counts the dotted parts from the end, starting at 0. In "tblA.Phone.Formula" part 0 is
    // "Formula", part 1 "Phone" and part 2 "tblA". An index beyond the first part gives an empty
    // text.
    QString PartFromEnd(int index) const { return name.section(u'.', -1 - index, -1 - index); }
    QString Key() const { return PartFromEnd(0); }
    // Table and Field read the same part. Which of them is right depends on the format of the
    // name, so each changer must pick the one that fits its keys.
    QString Table() const { return PartFromEnd(1); }
    QString Field() const { return PartFromEnd(1); }
    QString TableOfField() const { return PartFromEnd(2); }

    /// The layout of a many-to-many sub-table is kept under its link table, "tblA_tblB", and holds
    /// the columns of the table at the far end.
    QString TableOfLayout() const {
        // In "tblA.tblA_tblB.GridSort" the part before the link table is tblA, which is ends[0],
        // so the layout holds columns of tblB. Under tblB it is the other way round. A name that
        // doesn't split into exactly two parts is taken as the table itself.
        const QStringList ends = Table().split(u'_');
        if (ends.size() != 2)
            return Table();
        return IsSameBaseTable(ends[0], PartFromEnd(2)) ? ends[1] : ends[0];
    }
};

QString Quoted(const QString& table) {
    return u'"' + CDb::Instance().GetTableCaption(table, true) + u'"';
}

/// Runs `isLost` on each item, which it may change, and removes those for which it returns true.
template <class Items, class IsLost>
Items Kept(Items items, IsLost isLost) {
    Items kept;
    // The items are a copy, and each is added after the call, so what `isLost` changed in it
    // reaches the result.
    for (auto& item : items)
        if (!isLost(item))
            kept.push_back(item);
    return kept;
}

// Each of these returns the new text of a setting of one format.

QString ChangeSort(Setting& s) {
    // As everywhere below, the ColumnChange returns true when the text needs a column that goes,
    // and otherwise may have put the new name into its argument.
    return SortToText(Kept(SortFromText(s.value), [&](SortField& level) {
        return s.change.Field(s.TableOfLayout(), level.field);
    }));
}

/// "ID=430 Phone=2080", or the names alone.
QString ChangeNumbers(Setting& s) {
    return Kept(s.value.split(u' '),
                [&](QString& item) {
                    // "Phone=2080" splits into "Phone" and "=2080". A bare "Phone" leaves an empty
                    // number, so both formats are put together again as they were.
                    QString field = item.section(u'=', 0, 0);
                    const QString number = item.sliced(field.size());
                    const bool isLost = s.change.Field(s.TableOfLayout(), field);
                    item = field + number;
                    return isLost;
                })
        .join(u' ');
}

QString ChangePanelFields(Setting& s) {
    return Kept(s.value.split(u';'),
                [&](QString& field) { return s.change.Column(s.Table(), field); })
        .join(u';');
}

/// A tab of the record form lists its fields as words: "Group1Fields|LastName, Phone".
QString ChangeFormLayout(Setting& s) {
    static const QRegularExpression tabFields(u"^Group\\d+Fields\\|"_s);
    // Without Unicode properties \b takes Cyrillic letters for non-word characters and would find
    // no edges around such names.
    static const QRegularExpression wordEdge(u"\\b"_s,
                                             QRegularExpression::UseUnicodePropertiesOption);
    // Splits behind a separator and leaves it at the end of its property, so joining with nothing
    // restores the text exactly.
    static const QRegularExpression afterProperty(u"(?<=[~\\r\\n])"_s);
    QStringList properties = s.value.split(afterProperty);
    for (QString& property : properties) {
        // The match includes the bar, as in "Group1Fields|", so the rest of the property is the
        // list alone. Properties of other kinds pass untouched.
        const QString name = tabFields.match(property).captured();
        if (name.isEmpty())
            continue;
        // The pieces between the words are items too: "LastName, Phone~" gives "LastName", ", ",
        // "Phone" and "~". That way commas, blanks and the closing separator survive the join.
        const QStringList words = property.sliced(name.size()).split(wordEdge, Qt::SkipEmptyParts);
        property = name + Kept(words, [&](QString& word) {
                              return s.change.Field(s.Table(), word);
                          }).join(QString());
    }
    return properties.join(QString());
}

QString ChangeFilters(Setting& s) {
    std::vector<FilterRow> rows = FilterRowsFromText(s.value);
    return FilterRowsToText(Kept(rows, [&](FilterRow& row) {
        if (!s.change.Column(s.Table(), row.field))
            return false;
        // With the rows "(A = 1" and "B = 2)", dropping the first would leave a closing bracket
        // alone. Such a row stays, but without field, operator and value.
        if (row.leftBracket.isEmpty() && row.rightBracket.isEmpty())
            return true;
        // Its brackets have partners in other rows.
        row.field.clear();
        row.op.clear();
        row.value.clear();
        return false;
    }));
}

/// Returns whether the rule can't be kept.
bool ChangeFormula(const Setting& s, FormulaText& formula) {
    QString text = formula;
    const bool isLost = s.change.Formula(s.Table(), text);
    formula = formula.As(text);
    return isLost;
}

QString ChangeTotals(Setting& s) {
    return TotalsToText(Kept(TotalsFromText(s.value), [&](TotalsLine& total) {
        // The operation is looked at only if the column stays. If the column goes, the whole line
        // is dropped with it.
        return s.change.Column(s.Table(), total.column) || ChangeFormula(s, total.operation);
    }));
}

QString ChangeColourRules(Setting& s) {
    return ColourRulesToText(Kept(ColourRulesFromText(s.value), [&](ColourRule& rule) {
        return s.change.Column(s.Table(), rule.column) || ChangeFormula(s, rule.value);
    }));
}

QString ChangeTreeLevels(Setting& s) {
    return TreeLevelsToText(Kept(TreeLevelsFromText(s.value), [&](TreeLevel& level) {
        return s.change.Field(s.Table(), level.field);
    }));
}

QString ChangeVisibilityRules(Setting& s) {
    // A column that goes just leaves the list of shown fields. The rule itself is dropped only
    // when its own field goes.
    return VisibilityRulesToText(Kept(VisibilityRulesFromText(s.value), [&](VisibilityRule& rule) {
        rule.shown =
            Kept(rule.shown, [&](QString& field) { return s.change.Field(s.Table(), field); });
        return s.change.Field(s.Table(), rule.field);
    }));
}

QString ChangeTriggers(Setting& s) {
    const QString table = s.Table();
    Triggers triggers = TriggersFromText(s.value);
    for (Trigger& trigger : triggers) {
        // The same member holds either an SQL text, read with the table as its record, or a path
        // to a field. The operation tells which.
        const bool isSql = trigger.operation == Trigger::Operation::Sql;
        if (s.change.Field(table, trigger.field) ||
            (isSql ? s.change.Sql(trigger.sql, {.record = table})
                   : s.change.Path(table, trigger.sql)))
            s.needs += u"триггер таблицы "_s + Quoted(table);
    }
    // A removal drops no trigger and changes none. The old text is returned, and the user learns
    // of the trigger through `needs`.
    return s.change.IsRemoval() ? s.value : TriggersToText(triggers);
}

QString ChangeSubTables(Setting& s) {
    std::vector<SubTableDefinition> subTables = SubTableDefinition::FromText(s.value);
    for (SubTableDefinition& sub : subTables) {
        // The definition names its sub-table by caption, while the change is asked by table name.
        const QString table = CDb::Instance().GetTableByCaption(sub.table);
        // The bound field belongs to the sub-table and the other one to the main table, while the
        // condition may use both. After a first loss the remaining parts are skipped, which does
        // no harm, as a removal returns the old text.
        if (s.change.Column(table, sub.boundField) ||
            s.change.Column(s.Table(), sub.mainTableField) ||
            s.change.Sql(sub.addCondition, {.tables = {{.table = table}}, .record = s.Table()}))
            s.needs += u"подчиненная таблица %1 таблицы %2"_s.arg(Quoted(table), Quoted(s.Table()));
    }
    return s.change.IsRemoval() ? s.value : SubTableDefinition::ToText(subTables);
}

QString UserOf(const Setting& s) {
    // The name starts with the user's ID, as in "12.Menu".
    return CDb::Instance().GetUserNameByID(s.name.section(u'.', 0, 0).toInt());
}

QString ChangeFieldPermissions(Setting& s) {
    // Field rules and record rules are two settings. The other half is passed as empty, and only
    // this half is written back.
    PermissionRules rules = PermissionRules::FromText(s.value, {});
    rules.fields = Kept(rules.fields, [&](FieldPermissionRule& rule) {
        const bool isLost = s.change.Column(rule.table, rule.field);
        // The rule is dropped along with its field, but the user is still told, because a
        // permission changes.
        if (isLost)
            s.needs += u"права пользователя \"%1\" на поле"_s.arg(UserOf(s));
        return isLost;
    });
    return rules.FieldRulesToText();
}

/// A rule whose field goes stays: dropping it would open the records that it protects.
QString ChangeRecordPermissions(Setting& s) {
    PermissionRules rules = PermissionRules::FromText({}, s.value);
    for (RecordPermissionRule& rule : rules.records)
        if (s.change.Column(rule.table, rule.field) || s.change.Formula(rule.table, rule.value))
            s.needs += u"права пользователя \"%1\" на записи таблицы %2"_s.arg(UserOf(s),
                                                                               Quoted(rule.table));
    return s.change.IsRemoval() ? s.value : rules.RecordRulesToText();
}

void NoteFieldProperty(Setting& s, const QString& property) {
    s.needs += u"%1 поля \"%2\" таблицы %3"_s.arg(property, CaptionOf(s.TableOfField(), s.Field()),
                                                  Quoted(s.TableOfField()));
}

QString ChangeListField(Setting& s) {
    // Without its last word "tblA.City.LookupsTableField" is "tblA.City.LookupsTable", the setting
    // that says which table the column belongs to. It can be looked up under its old name because
    // nothing is written before the pass ends.
    const QString table = CDb::Instance().GetDbSetting(s.name.chopped(u"Field"_s.size()));
    QString field = s.value;
    if (s.change.Column(table, field))
        NoteFieldProperty(s, u"список значений"_s);
    return field;
}

QString ChangeFieldFormula(Setting& s) {
    QString value = s.value;
    // The list of values and the default value share this path. The key only decides how the user
    // is told.
    if (s.change.Formula(s.TableOfField(), value))
        NoteFieldProperty(
            s, s.Key() == u"DefaultValue" ? u"значение по умолчанию"_s : u"список значений"_s);
    return value;
}

/// The stored copy of a calculated field's expression.
QString ChangeCalculation(Setting& s) {
    const QString table = s.TableOfField();
    // The expression may use the tables that the view joins as well as the view's own columns, so
    // both go into the context. For a "tbl" table the view is its pair.
    const QString view = table.startsWith(u"tbl") ? PairName(table) : table;
    TextContext context{.tables = GetJoinedTables(GetViewDefinition(view))};
    context.tables.push_back({.table = view});
    QString formula = s.value;
    // The result is not used: a copy that needs a removed column is not reported from here.
    s.change.Sql(formula, context);
    return formula;
}

void NoteDocuments(Setting& s, const QString& table) {
    s.needs += u"документы по шаблону таблицы "_s + Quoted(table);
}

/// An expression over the record that names its document.
QString ChangeNameFormula(Setting& s) {
    const QString table = s.TableOfField();
    QString formula = s.value;
    if (s.change.Sql(formula, {.tables = {{.table = table}}, .record = table}))
        NoteDocuments(s, table);
    return formula;
}

/// The field that gets a document's path: "[tblExams].[File]", or "[File]" of the table itself or
/// of a sub-table. Returns true when the place needs a column that goes.
bool ChangeLinkPlace(ColumnChange& change, const QString& table, QString& place) {
    // Takes "[File]" as well as "File".
    const auto bare = [](const QString& name) {
        return RemoveEnclosing(name.trimmed(), u"[", u"]");
    };
    CDb& db = CDb::Instance();
    const QString field = bare(place.section(u'.', -1));
    // A place with a dot names its table by caption, and only that one is tried. Without a dot it
    // is the table itself and, if that lacks the field, also the sub-tables that the current user
    // has there.
    QStringList tables{table};
    if (place.contains(u'.'))
        tables = {db.GetTableByCaption(bare(place.section(u'.', 0, 0)))};
    else if (!FieldExistsInTable(table, field))
        for (const SubTableDefinition& sub :
             SubTableDefinition::FromText(db.GetSubTables(db.UserID(), table)))
            tables += db.GetTableByCaption(sub.table);
    // The first table for which the change has an effect settles the matter.
    for (const QString& each : tables) {
        QString name = field;
        if (change.Column(each, name))
            return true;
        if (name != field) {
            // Replaces the last occurrence only. In "[Files].[File]" the first "File" is part of
            // the table's caption and must stay. The brackets stay as well.
            place.replace(place.lastIndexOf(field), field.size(), name);
            return false;
        }
    }
    return false;
}

QString ChangeDocumentLink(Setting& s) {
    QString place = s.value;
    if (ChangeLinkPlace(s.change, s.TableOfField(), place))
        NoteDocuments(s, s.TableOfField());
    return place;
}

/// The rows of a packet end in a formula, a flag and the place of the link.
QString ChangePacket(Setting& s) {
    const QString table = s.Table();
    // The rows are joined again with the separator that they were split by.
    const QChar separator = s.value.contains(u'\r') ? u'\r' : u'~';
    QStringList rows = s.value.split(separator);
    for (QString& row : rows) {
        QStringList cells = row.split(u'|');
        // Rows with another number of cells are put back unchanged. The single | runs both calls,
        // so the place of the link is handled even when the formula already needs a column that
        // goes.
        if (cells.size() == 6 &&
            (s.change.Sql(cells[3], {.tables = {{.table = table}}, .record = table}) |
             ChangeLinkPlace(s.change, table, cells[5])))
            s.needs += u"пакет документов таблицы "_s + Quoted(table);
        row = cells.join(u'|');
    }
    return rows.join(separator);
}

/// Buttons and menu items pass "[table].[field]" to programs.
QString ChangeToolbar(Setting& s) {
    QString buttons = s.value;
    // No table is given, since each path names its own.
    if (s.change.Path({}, buttons))
        s.needs += u"кнопки таблицы "_s + Quoted(s.Table());
    return buttons;
}

QString ChangeMenu(Setting& s) {
    QString menu = s.value;
    if (s.change.Path({}, menu))
        s.needs += u"меню пользователя \"%1\""_s.arg(UserOf(s));
    return menu;
}

/// The columns that a report offers. Its lists and filters name them by caption.
class ReportColumns {
public:
    explicit ReportColumns(const FormState& report) {
        // A report with a named view needs only that name. Its SQL is read only when there is
        // none, and m_fields stays empty otherwise.
        m_source = NameInItem(report.Value(u"cboView"_s));
        if (m_source.isEmpty())
            ReadSql(report.Value(u"txtSql"_s));
    }

    bool Change(ColumnChange& change, QString& caption) const {
        return change.Column(TableOf(change, caption), caption);
    }

private:
    void ReadSql(const QString& sql) {
        m_source = GetSqlSourceTable(sql);
        const std::vector<JoinedTable> tables = GetJoinedTables(sql);
        const FieldScope scope(tables, GetTableFieldNames);
        const std::vector<SelectItem> items = SplitSelectList(sql, GetTableFieldNames);
        for (const SelectItem& item : items) {
            // An item is listed only if it uses exactly one field and the owner of that field is
            // known. "A.Price * B.Amount" uses two and belongs to neither table.
            const std::vector<FieldUse> uses = scope.FindUses(SqlText(item.expression));
            if (uses.size() == 1 && uses[0].owner)
                m_fields.push_back({uses[0].owner->table, item.ColumnName()});
        }
        // With no items to go by, the fields of all joined tables are offered, in the order of the
        // join.
        if (items.empty())
            for (const JoinedTable& table : tables)
                for (const QString& field : GetTableFieldNames(table.table))
                    m_fields.push_back({table.table, field});
    }

    /// Several tables of a join may have a field with that caption. The first one that is shown
    /// keeps it; the report numbers the others.
    QString TableOf(const ColumnChange& change, const QString& caption) const {
        // The order of m_fields matters, because the first field that fits the caption decides.
        // With a named view the list is empty and m_source is the answer.
        for (const StoredField& field : m_fields) {
            QString changed = caption;
            // Tried on a copies of the change, so that a mere question leaves no trace in the one
            // that OutcomeOf asks about mentions.
            const bool isChanged =
                Values::SameText(field.field, change.OldName()) &&
                (ColumnChange(change).Column(field.table, changed) || changed != caption);
            if (isChanged)
                return field.table;
            // An earlier field that has this caption and isn't changed is the one the report
            // means, so no table is named for the change.
            if (CaptionOf(field.table, field.field) == caption)
                return {};
        }
        return m_source;
    }

    QString m_source;
    /// Only for a report on SQL.
    std::vector<StoredField> m_fields;
};

/// Changes the cell that names the column in each row of a report's list or grid.
bool ChangeReportRows(ColumnChange& change, const ReportColumns& columns, QString& text,
                      QChar separator) {
    bool isLost = false;
    QStringList rows = text.split(separator);
    for (QString& row : rows) {
        QStringList cells = row.split(u'|');
        // The column's cell has no fixed place, so the cells are tried from the left until one
        // changes.
        for (QString& cell : cells) {
            const QString before = cell;
            // A column that is not ticked is not missed.
            isLost |= columns.Change(change, cell) && !(cells.size() == 2 && cells[1] == u"0");
            if (cell != before)
                break;
        }
        row = cells.join(u'|');
    }
    text = rows.join(separator);
    return isLost;
}

QString ChangeReport(Setting& s) {
    const FormState state = XmlToForm(s.value);
    const ReportColumns columns(state);
    // The text is patched in place, not built again from the parsed state, so all that isn't
    // replaced stays as it was.
    QString xml = s.value;
    for (const auto& [control, before] : state) {
        QString value = before;
        bool isLost = false;
        if (control == u"txtSql")
            isLost = s.change.Sql(value, {});
        else if (control == u"cboGroup" || control == u"cboSort")
            isLost = columns.Change(s.change, value);
        else if (control.startsWith(u"lst") || control == u"grdFilters")
            isLost = ChangeReportRows(s.change, columns, value, control[0] == u'l' ? u';' : u'~');
        if (isLost)
            s.needs += u"отчет \"%1\""_s.arg(state.Value(u"txtReportTitle"_s));
        // The old value is searched for together with its tags, so the same value in another
        // control is left alone. Both arguments go into one call of arg, so a "%1" within a value
        // isn't taken for a placeholder.
        const QString element = u"<%1>%2</%1>"_s;
        xml.replace(element.arg(control, before), element.arg(control, value));
    }
    return xml;
}

using Changer = QString (*)(Setting&);
// Keys are compared whole, so "LookupsTable" doesn't catch "LookupsTableField" and the order of
// the rows is free. The text of a setting without a row here is never changed, though the setting
// still moves or goes with its field.
constexpr std::pair<QStringView, Changer> changers[] = {
    {u"GridSort", ChangeSort},
    {u"Sort", ChangeSort},
    {u"GridColWidth", ChangeNumbers},
    {u"GridColVisible", ChangeNumbers},
    {u"GridColOrder", ChangeNumbers},
    {u"GridColMerge", ChangeNumbers},
    {u"LinkButtons", ChangeNumbers},
    {u"RightPanelFields", ChangePanelFields},
    {u"EditProperties", ChangeFormLayout},
    {u"Filters", ChangeFilters},
    {u"Totals", ChangeTotals},
    {u"ColorizeRools", ChangeColourRules},
    {u"TreeLevels", ChangeTreeLevels},
    {u"ConditionalVisibility", ChangeVisibilityRules},
    {u"Triggers", ChangeTriggers},
    {u"SubTables", ChangeSubTables},
    {u"FieldsPermissions", ChangeFieldPermissions},
    {u"RecordsPermissions", ChangeRecordPermissions},
    {u"LookupsTableField", ChangeListField},
    {u"LookupsTable", ChangeFieldFormula},
    {u"DefaultValue", ChangeFieldFormula},
    {u"Formula", ChangeCalculation},
    {u"FileFormula", ChangeNameFormula},
    {u"DocumentCaptionFormula", ChangeNameFormula},
    {u"SaveFileNameInField", ChangeDocumentLink},
    {u"Documents", ChangePacket},
    {u"ToolbarFullString", ChangeToolbar},
    {u"Menu", ChangeMenu},
};

Changer ChangerOf(const Setting& setting) {
    // Reports are known by their whole name, such as "Report12", and not by a key.
    static const QRegularExpression report(u"^Report\\d+$"_s);
    if (report.match(setting.name).hasMatch())
        return ChangeReport;
    const QString key = setting.Key();
    for (const auto& [each, changer] : changers)
        if (key == each)
            return changer;
    return nullptr;
}

/// "qdfMain.Filters.GridColWidth" is the layout of a pane, even if a field is called so.
bool IsSettingOf(const Setting& setting, const QString& field) {
    // For "tblA.Phone.DefaultValue" the table is tblA and the field Phone.
    return setting.change.Concerns(setting.TableOfField()) &&
           Values::SameText(setting.Field(), field) && !setting.Key().startsWith(u"Grid");
}

/// What a change does to the settings.
struct Outcome {
    QStringList deleted;
    SettingsList written;
    QStringList needs;

    void Write() const {
        // Deleting must come first. When a field takes the name of a dead one, the same setting
        // may be in both lists: deleted as a leftover, then written with the moved text. The other
        // order would wipe it.
        CDb& db = CDb::Instance();
        for (const QString& name : deleted)
            db.StoreOwnSetting(name, {});
        for (const auto& [name, value] : written)
            db.StoreOwnSetting(name, value);
    }
};

/// Returns the names of this machine's settings that hold formulas over the tables' records.
QStringList FormulasHere(const QStringList& tables) {
    QStringList names;
    for (const QString& table : tables) {
        // The table stands where the changers look for it: second from the end before "Documents",
        // third from the end before the two formulas.
        const QString own = u"%1.%2."_s.arg(CDb::Instance().UserID()).arg(table);
        names << own + u"Documents"_s << own + u"ExportToCsv.FileFormula"_s;
        for (const QString& kind : {u"Word"_s, u"Excel"_s})
            for (const QString& key : {u"FileFormula"_s, u"DocumentCaptionFormula"_s})
                names << u"%1.ExportTableTo%2.%3"_s.arg(table, kind, key);
    }
    return names;
}

// The change is taken by value because a pass leaves marks in it, and FindSettingsThatNeed uses
// the same one for two passes.
Outcome OutcomeOf(ColumnChange change) {
    SettingsList settings;
    Require(TableToDictionary(settings, u"SELECT SettingName, SettingValue FROM tblSettings"_s));
    // With equal names nothing is moved or deleted, and the change only goes through the texts.
    const bool movesSettings = change.OldName() != change.NewName();
    Outcome outcome;
    for (const auto& [name, value] : settings) {
        Setting setting{change, name, value};
        const bool moves = movesSettings && IsSettingOf(setting, change.OldName());
        // What a dead field has left under the new name must not come to life.
        const bool isLeftOver = movesSettings && !moves && IsSettingOf(setting, change.NewName());
        // A setting that fits both names counts as moved and not as a leftover, so it is written
        // again under the new name.
        if (moves || isLeftOver)
            outcome.deleted += name;
        // Settings that go for good skip the changer, so a column's own settings are not reported
        // as needing it.
        if (isLeftOver || (moves && change.IsRemoval()))
            continue;

        const Changer changer = ChangerOf(setting);
        // The changer must run before the change is asked for mentions, since it is the changer's
        // calls that leave them.
        const QString changed = changer ? changer(setting) : value;
        // A text that doesn't name the column keeps its spelling.
        const QString kept = change.TakeMentioned() ? changed : value;
        // "tblA.Phone.DefaultValue" becomes "tblA.Mobile.DefaultValue": all but the last two parts
        // are kept in front. A moved setting is written even if its text is the same, because its
        // old name is deleted.
        if (moves)
            outcome.written.Set(
                name.section(u'.', 0, -3) + u'.' + change.NewName() + u'.' + setting.Key(), kept);
        else if (kept != value)
            outcome.written.Set(name, kept);
        outcome.needs += setting.needs;
    }
    return outcome;
}

/// Does the same for this machine's settings. Those of other machines are out of reach, and their
/// formulas fail aloud.
Outcome OutcomeHere(ColumnChange change) {
    Outcome outcome;
    for (const QString& name : FormulasHere(change.Tables())) {
        Setting setting{change, name, GetRegSetting(name)};
        // The changer can't be null here: the names from FormulasHere end in "Documents",
        // "FileFormula" or "DocumentCaptionFormula", and each of these has a row in the table of
        // changers.
        const QString changed = ChangerOf(setting)(setting);
        if (changed != setting.value)
            outcome.written.Set(name, changed);
        outcome.needs += setting.needs;
    }
    return outcome;
}

/// A rule without a list changes nothing, and would hide all other fields if it got one.
QString WithShownField(const QString& rules, const QString& field) {
    VisibilityRules changed = VisibilityRulesFromText(rules);
    for (VisibilityRule& rule : changed)
        if (!rule.shown.isEmpty())
            rule.shown += field;
    return VisibilityRulesToText(changed);
}

}  // namespace

void AddFieldToSettings(const QString& table, const QString& field) {
    CDb& db = CDb::Instance();
    const auto change = [&](const QString& name, QString (*with)(const QString&, const QString&)) {
        // A table that has no such setting gets none.
        const QString before = db.ReadOwnSetting(name);
        const QString after = before.isEmpty() ? before : with(before, field);
        if (after != before)
            db.StoreOwnSetting(name, after);
    };
    // Other views may pass the field on. A renaming finds them, even one to the same name.
    const ColumnChange shown = ColumnChange::Renamed(RenamingOf(table, field, field));
    for (const QString& each : shown.Tables()) {
        change(each + u".EditProperties"_s, WithFormField);
        change(each + u".ConditionalVisibility"_s, WithShownField);
    }
}

void RenameFieldInSettings(const FieldRenaming& renaming) {
    OutcomeOf(ColumnChange::Renamed(renaming)).Write();
}

SettingsList RenamedSettingsHere(const FieldRenaming& renaming) {
    return OutcomeHere(ColumnChange::Renamed(renaming)).written;
}

void RenameCaptionInSettings(const FieldRenaming& field, const QString& oldCaption,
                             const QString& newCaption) {
    // Tables whose caption now differs from the new one drop out. If the new caption weren't
    // stored yet, CaptionOf would still give the old one, and these tables would be passed over.
    FieldRenaming shown = field;
    shown.tables.removeIf(
        [&](const QString& table) { return CaptionOf(table, field.from) != newCaption; });
    OutcomeOf(ColumnChange::Recaptioned(shown, oldCaption, newCaption)).Write();
}

void RemoveColumnsFromSettings(const std::vector<StoredField>& columns) {
    // Captions are looked up before the first of them is deleted.
    std::vector<ColumnChange> changes;
    for (const StoredField& column : columns)
        changes.push_back(ColumnChange::Removed(column.table, column.field));
    // Each pass reads the settings again and so builds on what the one before has written.
    // Outcomes gathered first and written later would bring back columns that an earlier one took
    // out.
    for (const ColumnChange& change : changes)
        OutcomeOf(change).Write();
}

QStringList FindSettingsThatNeed(const std::vector<StoredField>& columns) {
    QStringList needs;
    for (const StoredField& column : columns) {
        const ColumnChange change = ColumnChange::Removed(column.table, column.field);
        // Only the words are taken and Write isn't called, so asking changes nothing.
        needs += OutcomeOf(change).needs + OutcomeHere(change).needs;
    }
    // One report or trigger may need several of the columns, but is named once.
    needs.removeDuplicates();
    return needs;
}
