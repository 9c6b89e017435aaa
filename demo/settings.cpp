/*
 * Turns the table plans and the report texts into the settings of tabs, grids, filters, toolbars
 * and forms. WriteSettings makes one Administrator, which first stores what concerns the whole
 * database and then walks the plans in their order. Lists become text on the way, rows of fields
 * through RowsText and name=number pairs through Item, and the settings pass through Set, which
 * drops empty values. Setting names are built from the shown name of a table, so a table with a
 * view is set up under the name of its view.
 */
#include "db/cdb.h"
#include "db/upkeep/upgrade.h"
#include "demo/storedreports.h"
#include "demo/structure.h"
#include "demo/tableplan.h"
#include "demo/templates.h"
#include "demo/toolbar.h"
#include "sql/filters/filterrows.h"
#include "util/product.h"

#include <QStringBuilder>
#include <QStringList>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using namespace Demo;

// Written for a field that the layout leaves out. Its visible flag is 0 in that case, so the width
// matters once the column is made visible.
constexpr int usualWidth = 1440;

/// Small tables are kept in one setting: a row a line, its fields parted by "|".
template <class Plans, class Fields>
QString RowsText(const Plans& plans, const Fields& fields) {
    // Nothing escapes the separators, so a field may contain neither "|" nor a carriage return.
    QStringList rows;
    for (const auto& plan : plans)
        rows += QStringList(fields(plan)).join(u'|');
    // No plans give an empty text, which Set then leaves without a row.
    return rows.join(u'\r');
}

// Expects the name that Shown() gives, such as qdfMain and not tblMain. The result of the search
// is dereferenced at once, so the name must belong to one of the plans.
const TablePlan& PlanOf(QStringView shown) {
    return *std::ranges::find_if(TablePlans(),
                                 [&](const TablePlan& plan) { return plan.Shown() == shown; });
}

/// Rules and totals name columns as users see them.
QString CaptionOf(const TablePlan& plan, QStringView field) {
    // The field must be among the plan's own fields, since the result is used unchecked. For the
    // examinations "Paid" gives "Оплачено".
    return std::ranges::find(plan.fields, field, &FieldPlan::name)->caption.toString();
}

// Takes calculated fields too, in the order of the plan. ViewSql selects its columns in the same
// order, so the layouts built from this list match the query.
QStringList FieldNames(const TablePlan& plan) {
    QStringList names;
    for (const FieldPlan& field : plan.fields)
        names += field.name.toString();
    return names;
}

// The plan names a field, but the stored row holds its caption, so renaming a caption changes this
// text as well.
QString FiltersText(const TablePlan& plan) {
    std::vector<FilterRow> rows;
    for (const FilterPlan& filter : plan.filters)
        rows.push_back({.turnOn = filter.turnOn,
                        .conjunction = u"И"_s,
                        .field = CaptionOf(plan, filter.field),
                        .op = filter.op.toString(),
                        .value = filter.value.toString()});
    return FilterRowsToText(rows);
}

/// The practice's own details, for its letterhead and its invoices.
const QString constants =
    u"НАША_ОРГАНИЗАЦИЯ|Медицинский центр «Липовая аллея»~НАШ_АДРЕС|г. Ржев, Липовая аллея, д. 7~"
    u"НАШ_ТЕЛЕФОН|(48232) 0-00-07~НАШ_ИНН|6900000007~НАШ_КПП|690000001~НАШ_БАНК|Учебный банк~"
    u"НАШ_БИК|040000007~НАШ_РАСЧЕТНЫЙ_СЧЕТ|40702810000000000007~"
    u"НАШ_КОРР_СЧЕТ|30101810000000000007~ФИО_РУКОВОДИТЕЛЯ|Липатова Вера Андреевна~"
    u"ДОЛЖНОСТЬ_РУКОВОДИТЕЛЯ|главный врач~"
    u"CURRENCY_LEVEL1|рубль,рубля,рублей~CURRENCY_LEVEL2|копейка,копейки,копеек"_s;

/// Writes what the user finds set when he opens the program, and stops at the first failure.
class Administrator {
public:
    // Keeps a reference, so the database must outlive the object.
    explicit Administrator(CDb& db) : m_db(db) {}

    void SetUpDatabase() {
        Set(u"AppTitle"_s, ApplicationName);
        Set(u"DbVersion"_s, QString::number(NewestDbVersion));
        QStringList tabs;
        // Only tables with a view get a tab. The present plans give
        // qdfMain|1~qdfExams|1~qdfConclusions|1.
        for (const TablePlan& plan : TablePlans())
            if (plan.hasView)
                tabs += plan.Shown() + u"|1"_s;
        Set(u"1.VisibleTabs"_s, tabs.join(u'~'));
        Set(u"1.ScalePictures"_s, u"1"_s);
        Set(u"Constants"_s, constants);
        // Raised before use, so the names run from Report1 in the order of ReportTexts().
        int number = 0;
        for (const QString& report : ReportTexts())
            Set(u"Report%1"_s.arg(++number), report);
    }

    void SetUpTable(const TablePlan& plan) {
        const QString table = plan.Shown();
        m_db.StoreTableCaption(table, plan.caption.toString(), true);
        Set(table + u".TableDescription"_s, plan.description);
        for (const FieldPlan& field : plan.fields)
            SetUpField(table, field);

        // A rule becomes five fields, the colour as a decimal number. The pink rule of the
        // examinations is stored as BackColor|14804223|Оплачено|=|Нет.
        Set(table + u".ColorizeRools"_s, RowsText(plan.colourRules, [&](const ColourRule& rule) {
                return QStringList{rule.property.toString(), QString::number(rule.colour),
                                   CaptionOf(plan, rule.column), rule.op.toString(),
                                   rule.value.toString()};
            }));
        Set(table + u".Totals"_s, RowsText(plan.totals, [&](const Total& total) {
                return QStringList{CaptionOf(plan, total.column), total.operation.toString()};
            }));
        // Tree levels keep the field name, whereas the rules and totals above turn it into a
        // caption.
        Set(table + u".TreeLevels"_s, RowsText(plan.treeLevels, [](QStringView field) {
                return QStringList{field.toString(), u"Ascending"_s, u"FromTable"_s};
            }));
        // An empty link table is what makes a relation one-to-many. The patients of a town come
        // out as qdfMain|Один-ко-многим|City|=|CityName||1, where the empty field keeps the
        // read-only flag in seventh place.
        Set(table + u".SubTables"_s, RowsText(plan.subTables, [](const SubTable& sub) {
                const bool isOneToMany = sub.linkTable.isEmpty();
                return QStringList{sub.table.toString(),
                                   isOneToMany ? u"Один-ко-многим"_s : u"Многие-ко-многим"_s,
                                   sub.boundField.toString(),
                                   u"="_s,
                                   sub.mainTableField.toString(),
                                   QString(),
                                   QString::number(sub.readOnly)};
            }));
        Set(table + u".Triggers"_s, TriggersToText(plan.triggers));
        SetUpGrid(plan);
        for (const DocumentPlan& document : DocumentsOf(plan)) {
            // The name tells Word from Excel but not one document from another, so two documents
            // of the same kind for one table would share these names.
            const QString choices =
                u"1.%1.ExportTo%2."_s.arg(table, document.IsWord() ? u"Word"_s : u"Excel"_s);
            Set(choices + u"Template"_s, document.file);
            Set(choices + u"FileFormula"_s, document.FileFormula());
        }
        SetUpForm(plan);
    }

private:
    /// What is empty has no row.
    void Set(const QString& name, const QString& value) {
        // Callers rely on this test: they pass an empty text for a flag that is off instead of
        // checking it themselves.
        if (!value.isEmpty())
            m_db.StoreSetting(name, value);
    }
    // Lets literals and plan members go in directly. A null view becomes an empty QString and so
    // ends without a row.
    void Set(const QString& name, QStringView value) { Set(name, value.toString()); }

    void SetUpField(const QString& table, const FieldPlan& field) {
        // Each entry pairs the end of a setting name with the member that holds its value, so a
        // further text setting needs one more entry and no new code.
        static constexpr std::pair<QStringView, QStringView FieldPlan::*> texts[] = {
            {u".Description", &FieldPlan::description},
            {u".Lookups", &FieldPlan::lookups},
            {u".LookupsTable", &FieldPlan::lookupsTable},
            {u".LookupsTableField", &FieldPlan::lookupsTableField},
            {u".EditMask", &FieldPlan::editMask},
            {u".Format", &FieldPlan::format},
            {u".DefaultValue", &FieldPlan::defaultValue},
            {u".Unique", &FieldPlan::unique},
            {u".Formula", &FieldPlan::formula},
        };
        // A flag that is on is stored as 1, and one that is off has no row.
        static constexpr std::pair<QStringView, bool FieldPlan::*> flags[] = {
            {u".Required", &FieldPlan::required},
            {u".DropDownList", &FieldPlan::dropDownList},
            {u".AddIntoList", &FieldPlan::addIntoList},
            {u".MultipleCheck", &FieldPlan::multipleCheck},
            {u".SortLookups", &FieldPlan::sortLookups},
            {u".WrapText", &FieldPlan::wrapText},
        };
        const QString name = field.name.toString();
        // Gives names such as qdfMain.City.Lookups.
        const QString prefix = table + u'.' + name;
        // The table knows only the fields that it stores.
        m_db.StoreFieldCaption(table, name, field.caption.toString(), !field.type.isEmpty());
        for (const auto& [key, text] : texts)
            Set(prefix % key, field.*text);
        for (const auto& [key, flag] : flags)
            Set(prefix % key, field.*flag ? u"1" : u"");
        // On for a name fetched from another table, such as PatientNameCalc. A field with a
        // formula alone gets no row.
        Set(prefix % u".OtherTableFieldInput", field.otherTable.isEmpty() ? u"" : u"1");
        // Bypasses Set, so the kind is passed on as a number for every field.
        m_db.StoreLinkButton(table, name, int(field.linkButton));
    }

    // Without tabs none of the form settings is written, and the plan's hiding rules are left out
    // with them.
    void SetUpForm(const TablePlan& plan) {
        if (plan.form.tabs.empty())
            return;
        // The tabs choose the fields, so a sub-table with few columns opens the same form.
        QString layout =
            u"Left|240~Top|180~BelowControl|120~ShowHiddenFields|1~ShowApplyButton|1~"
            u"OkByEnter|1~CancelByEscape|1~" %
            plan.form.properties;
        // The count starts at 1, and the leading "~" parts a tab from what precedes it, as in
        // ~Group1Caption|Карта~Group1Fields|LastName FirstName and so on.
        for (int number = 1; const FormTab& tab : plan.form.tabs)
            layout += u"~Group%1Caption|%2~Group%1Fields|%3"_s.arg(QString::number(number++),
                                                                   tab.caption, tab.fields);
        Set(plan.Shown() + u".EditInForm"_s, u"1"_s);
        Set(plan.Shown() + u".EditProperties"_s, layout);
        Set(plan.Shown() + u".ConditionalVisibility"_s,
            RowsText(plan.hidingRules, [&](const HidingRule& rule) {
                // The setting lists what stays visible when the box is ticked, not what
                // disappears. For Archived that is the patients' columns without Observed.
                QStringList shown;
                for (const ColumnPlan& column : plan.columns)
                    if (column.field != rule.hidden)
                        shown += column.field.toString();
                // PhotoPic isn't a column of the grid, so the loop above misses it; without this
                // line it would be absent from the list.
                shown += FieldNames(plan).filter(u"Pic"_s);
                return QStringList{rule.ticked.toString(), u"="_s, u"Да"_s, shown.join(u", ")};
            }));
    }

    void SetUpGrid(const TablePlan& plan) {
        const QString grid = u"1."_s + plan.Shown();
        SetLayout(grid, FieldNames(plan), plan.columns);
        // A sub-table has its own layout under the name of the main grid, for example
        // 1.qdfMain.qdfExams.
        for (const SubTable& sub : plan.subTables) {
            QStringList fields = FieldNames(PlanOf(sub.table));
            // Rows of a many-to-many relation also carry the two columns of the link table. No
            // layout names them, so they are written as hidden.
            if (!sub.linkTable.isEmpty())
                fields += {u"MainTableID"_s, u"BoundID"_s};
            // With a link table the layout is stored under that table's name, not under the name
            // of the table it leads to.
            const QString rows =
                grid % u'.' % (sub.linkTable.isEmpty() ? sub.table : sub.linkTable);
            SetLayout(rows, fields, sub.columns);
            Set(rows + u".GridSort"_s, sub.sort);
        }
        Set(plan.Shown() + u".GridTip"_s, plan.tip);
        Set(plan.Shown() + u".GridTipVisible"_s, plan.tip.isEmpty() ? u"" : u"1");
        QStringList besideRows;
        for (const QStringView field : plan.rightPanelFields)
            besideRows += field.toString();
        Set(grid + u".RightPanelFields"_s, besideRows.join(u';'));
        Set(grid + u".GridTipWidth"_s, plan.tip.isEmpty() ? u"" : u"3900");
        // A number is never an empty text, so Set wouldn't hold back the height and the test has
        // to stand here.
        if (!plan.subTables.empty())
            Set(grid + u".SubTablesHeight"_s, QString::number(plan.subTablesHeight));
        if (std::ranges::count(plan.fields, u"Картинка", &FieldPlan::type) > 0)
            Set(grid + u".PicturesTabWidth"_s, u"2400"_s);
        Set(grid + u".ToolbarFullString"_s, ToolbarText(plan));
        Set(grid + u".ToolbarCaptionsVisible"_s, u"2"_s);
        SetUpFilters(grid, plan);
        Set(grid + u".GridSort"_s, plan.sort);
        Set(grid + u".TreeVisible"_s, plan.treeVisible ? u"1" : u"");
        // Zero means that no height was chosen. It is turned into an empty text, because "0" would
        // be stored.
        Set(grid + u".GridRowHeight"_s,
            plan.rowHeight ? QString::number(plan.rowHeight) : QString());
    }

    /// The bar is as high as its rows and the empty line below them, and its columns leave room for
    /// the value on a laptop.
    void SetUpFilters(const QString& grid, const TablePlan& plan) {
        if (plan.filters.empty())
            return;
        constexpr int headings = 600;
        constexpr int row = 255;
        Set(grid + u".Filters"_s, FiltersText(plan));
        Set(grid + u".FilterBarVisible"_s, u"1"_s);
        // The examinations have three filters, which gives 600 + 255 * 4 = 1620; a single filter
        // gives 1110.
        Set(grid + u".FilterBarHeight"_s,
            QString::number(headings + row * (plan.filters.size() + 1)));
        Set(grid + u".Filters.GridColWidth"_s, u"Field=1800 Op=1600 Value=1500"_s);
    }

    /// `fields` in the order of the query.
    void SetLayout(const QString& grid, const QStringList& fields, const Layout& layout) {
        QStringList widths;
        QStringList flags;
        for (const QString& field : fields) {
            // Looks each query field up in the layout. One that isn't found gets the usual width
            // and the flag 0.
            const auto shown = std::ranges::find(layout, field, &ColumnPlan::field);
            const bool isShown = shown != layout.end();
            widths += Item(field, isShown ? shown->width : usualWidth);
            flags += Item(field, isShown);
        }
        // Places ID first, then the layout's columns, then the rest of the query. Conclusions get
        // ID=1, ConclusionDate=2 and so on to ScanFile=9, followed by the hidden PatientID=10,
        // ExamID=11, DoctorID=12 and DiagnosisID=13.
        QStringList order = {u"ID"_s};
        for (const ColumnPlan& column : layout)
            order += column.field.toString();
        order += fields;
        // Keeps the first of equal names, so a shown column holds its place from the layout. It
        // must come before the numbering, or the numbers would have gaps.
        order.removeDuplicates();
        for (qsizetype i = 0; i < order.size(); ++i)
            order[i] = Item(order[i], int(i) + 1);
        Set(grid + u".GridColWidth"_s, widths.join(u' '));
        Set(grid + u".GridColVisible"_s, flags.join(u' '));
        Set(grid + u".GridColOrder"_s, order.join(u' '));
    }
    // A bool passed as the value turns into 1 or 0, which serves the visible flags.
    static QString Item(const QString& field, int value) {
        return field + u'=' + QString::number(value);
    }

    CDb& m_db;
};

}  // namespace

void Demo::WriteSettings(CDb& db) {
    Administrator administrator(db);
    administrator.SetUpDatabase();
    for (const TablePlan& plan : TablePlans())
        administrator.SetUpTable(plan);
}
