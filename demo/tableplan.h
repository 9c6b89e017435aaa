#pragma once

#include "db/settings/trigger.h"
#include "util/files/linkkind.h"

#include <QString>
#include <QStringView>

#include <vector>

namespace Demo {

/// A field with everything that an administrator has set for it. One without a type is worked out
/// by the table's view.
struct FieldPlan {
    QStringView name;
    QStringView caption;
    QStringView type = {};
    QStringView description = {};

    QStringView lookups = {};  ///< one value a line
    QStringView lookupsTable = {};
    QStringView lookupsTableField = {};
    QStringView editMask = {};
    QStringView format = {};
    QStringView defaultValue = {};
    bool required = false;
    bool dropDownList = false;
    bool addIntoList = false;
    bool multipleCheck = false;
    bool sortLookups = false;
    bool wrapText = false;
    QStringView unique = {};  ///< "1" refuses a second one, "2" warns
    LinkKind linkButton = LinkKind::None;

    QStringView formula = {};
    // Or shown from another table, which `foreignKey` finds by its ID; the user may choose there.
    QStringView otherTable = {};
    QStringView otherTableField = {};
    QStringView foreignKey = {};
};

/// Columns are named by their fields.
struct ColourRule {
    QStringView property;
    int colour;
    QStringView column;
    QStringView op;
    QStringView value;
};

struct Total {
    QStringView column;
    QStringView operation;
};

struct ColumnPlan {
    QStringView field;
    int width;  ///< in twips
};
/// The columns to see, in their order; the others are hidden behind them.
using Layout = std::vector<ColumnPlan>;

struct SubTable {
    QStringView table;
    QStringView boundField = u"ID";
    QStringView mainTableField = u"ID";
    /// Holds the pairs where many belong to many.
    QStringView linkTable = {};
    bool readOnly = false;
    QStringView sort = {};
    Layout columns = {};
};

/// A condition that stands ready in the filter bar.
struct FilterPlan {
    QStringView field;
    QStringView op;
    QStringView value = {};
    bool turnOn = false;
};

struct FormTab {
    QStringView caption;
    QStringView fields;  ///< In their order, separated by blanks.
};

/// A table whose plan has tabs is edited in the record form.
struct FormPlan {
    /// Those that differ from the defaults: "Name|value~Name|value".
    QStringView properties = {};
    std::vector<FormTab> tabs = {};
};

/// While a yes/no field is ticked, another field is not shown.
struct HidingRule {
    QStringView ticked;
    QStringView hidden;
};

struct TablePlan {
    QStringView name;
    QStringView caption;
    QStringView description;
    /// With a view of the same name, which then is what users see.
    bool hasView = false;
    std::vector<FieldPlan> fields;
    std::vector<QStringView> indexes = {};  ///< fields, parted by ", "

    std::vector<ColourRule> colourRules = {};
    std::vector<Total> totals = {};
    std::vector<QStringView> treeLevels = {};
    bool treeVisible = false;
    int treeWidth = 0;  ///< in twips; 0 as usual
    std::vector<FilterPlan> filters = {};
    std::vector<SubTable> subTables = {};
    Layout columns = {};
    QStringView sort = {};
    int subTablesHeight = 2700;                      ///< in twips: several rows and their totals
    int rowHeight = 0;                               ///< in twips; 0 as usual
    QStringView tip = {};                            ///< beside the filters
    std::vector<QStringView> rightPanelFields = {};  ///< for whoever switches the panel on
    FormPlan form = {};
    std::vector<HidingRule> hidingRules = {};
    Triggers triggers = {};

    /// What users see: the view, or the table that has none.
    QString Shown() const;
};

/// Which patient has which diagnosis.
inline constexpr QStringView diagnosisLinks = u"tblMain_tblDiagnoses";

/// In an order in which each view finds what it needs.
const std::vector<TablePlan>& TablePlans();

}  // namespace Demo
