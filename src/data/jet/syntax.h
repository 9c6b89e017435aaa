#pragma once

#include <QString>
#include <QVariant>

#include <memory>
#include <optional>
#include <variant>
#include <vector>

/// These types describe a statement as it was written. The names in it have not been looked up yet.
namespace Jet {

struct Query;

enum class Operator {
    // Ordered by precedence, the lowest first.
    Imp,
    Eqv,
    Xor,
    Or,
    And,
    Not,
    Equal,
    NotEqual,
    Less,
    Greater,
    LessOrEqual,
    GreaterOrEqual,
    Like,
    Concat,
    Add,
    Subtract,
    Mod,
    IntegerDivide,
    Multiply,
    Divide,
    Minus,
    Power,
};

/// An expression tree. A series of And, Or, Concat or Add is one operation with all its arguments,
/// from left to right, so that thousands of conditions make the tree wide and not deep. The parser
/// limits the depth, so recursive functions are safe.
struct Expression {
    enum class Kind {
        Literal,    ///< `value`; a bound literal has its number in `literal`
        Column,     ///< [`qualifier`.]`name`
        Star,       ///< `*` or `qualifier`.*, only as a select item and in COUNT(*)
        Operation,  ///< `op` on one or two arguments; And, Or, Concat and Add on two or more
        Between,    ///< whether argument 0 is between 1 and 2; `negated`
        InList,     ///< whether argument 0 is equal to one of the others; `negated`
        InQuery,    ///< whether `query` returns argument 0; `negated`
        IsNull,     ///< whether argument 0 is Null; `negated`
        Exists,     ///< whether `query` returns any row
        Subselect,  ///< the value that `query` returns
        Function,   ///< `name`, upper case, with any number of arguments
        Identity,   ///< @@IDENTITY
    };

    Kind kind = Kind::Literal;
    Operator op = Operator::Equal;
    bool negated = false;
    /// True for a function without brackets (NOW, DATE, TIME) and for the constants YES and NO. A
    /// column of that name takes precedence.
    bool bare = false;
    int literal = -1;
    /// Numbers are int or double, dates QDateTime, True and False bool.
    QVariant value;
    QString qualifier;
    QString name;
    std::vector<Expression> arguments;
    std::shared_ptr<Query> query;
};

struct Source {
    enum class Kind { Table, Subselect, Join };
    enum class Join { Inner, Left, Right, Full, Comma };

    Kind kind = Kind::Table;
    QString name;   ///< of the table or view
    QString alias;  ///< empty when none was given
    std::shared_ptr<Query> query;
    Join join = Join::Inner;
    std::vector<Source> sides;  ///< left and right
    std::optional<Expression> on;
};

struct SelectItem {
    Expression expression;
    QString alias;
};

struct SortItem {
    Expression expression;
    bool descending = false;
};

struct Select {
    bool distinct = false;
    std::optional<int> top;
    std::vector<SelectItem> items;
    std::optional<Source> from;
    std::optional<Expression> where;
    std::vector<Expression> groupBy;
    std::optional<Expression> having;
};

/// One SELECT, or several joined by UNION. The order applies to the whole result.
struct Query {
    std::vector<Select> selects;
    /// Element i says whether UNION ALL joins the SELECTs i and i + 1.
    std::vector<bool> unionAll;
    std::vector<SortItem> orderBy;
};

struct Insert {
    QString table;
    std::vector<QString> fields;
    std::vector<Expression> values;  ///< empty when the rows come from `query`
    std::shared_ptr<Query> query;
};

struct Update {
    QString table;
    QString alias;
    std::vector<std::pair<QString, Expression>> assignments;
    std::optional<Expression> where;
};

struct Delete {
    QString table;
    QString alias;
    std::optional<Expression> where;
};

struct ColumnDefinition {
    QString name;
    QString type;  ///< the type's word in upper case: TEXT, AUTOINCREMENT, ...
    int size = 0;  ///< 0 when none was given
    bool notNull = false;
    bool primaryKey = false;
    bool unique = false;
    std::optional<Expression> defaultValue;
};

struct CreateTable {
    QString table;
    std::vector<ColumnDefinition> columns;
    std::vector<QString> primaryKey;  ///< from a CONSTRAINT .. PRIMARY KEY (a, b) behind the
                                      ///< columns
};

struct AddColumn {
    QString table;
    ColumnDefinition column;
};

struct DropColumn {
    QString table;
    QString column;
};

struct CreateIndex {
    QString name;
    QString table;
    bool unique = false;
    std::vector<std::pair<QString, bool>> columns;  ///< the name, and whether the order is
                                                    ///< descending
};

struct DropIndex {
    QString name;
    QString table;
};

struct CreateView {
    QString name;
    QString text;  ///< the SELECT as it was written, without a final ";"
    std::shared_ptr<Query> query;
};

struct Drop {
    bool view = false;
    QString name;
};

using Statement = std::variant<Query, Insert, Update, Delete, CreateTable, AddColumn, DropColumn,
                               CreateIndex, DropIndex, CreateView, Drop>;

}  // namespace Jet
