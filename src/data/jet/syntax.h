#pragma once

#include <QString>
#include <QVariant>

#include <memory>
#include <optional>
#include <variant>
#include <vector>

/// A statement as it was written, before any name in it is looked up.
namespace Jet {

struct Query;

enum class Operator {
    // Loose to tight.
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

/// A run of And, Or, Concat or Add is one operation with all its arguments, from left to right, so
/// that thousands of conditions make a wide tree and no deep one. The parser bounds the depth:
/// walking a tree by recursion is safe.
struct Expression {
    enum class Kind {
        Literal,    ///< `value`; bound as number `literal` unless that is -1
        Column,     ///< [`qualifier`.]`name`
        Star,       ///< `*` or `qualifier`.*, only as a select item and in COUNT(*)
        Operation,  ///< `op` on one or two arguments; And, Or, Concat and Add on two or more
        Between,    ///< argument 0 between 1 and 2; `negated`
        InList,     ///< argument 0 in the others; `negated`
        InQuery,    ///< argument 0 in `query`; `negated`
        IsNull,     ///< argument 0; `negated`
        Exists,     ///< `query`
        Subselect,  ///< `query` as a value
        Function,   ///< `name`, upper case, with any number of arguments
        Identity,   ///< @@IDENTITY
    };

    Kind kind = Kind::Literal;
    Operator op = Operator::Equal;
    bool negated = false;
    /// A function written without brackets (NOW, DATE, TIME): a column of that name goes first.
    bool bare = false;
    int literal = -1;
    /// A number is an int or a double, a date a QDateTime, True and False a bool.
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

/// One SELECT, or several joined by UNION; the order is that of the whole.
struct Query {
    std::vector<Select> selects;
    /// Between select i and i + 1: whether ALL rows are kept.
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
    std::vector<QString> primaryKey;  ///< of a CONSTRAINT .. PRIMARY KEY (a, b) behind the columns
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
    std::vector<std::pair<QString, bool>> columns;  ///< name, descending
};

struct DropIndex {
    QString name;
    QString table;
};

struct CreateView {
    QString name;
    QString text;  ///< the SELECT word for word, without a final ";"
    std::shared_ptr<Query> query;
};

struct Drop {
    bool view = false;
    QString name;
};

using Statement = std::variant<Query, Insert, Update, Delete, CreateTable, AddColumn, DropColumn,
                               CreateIndex, DropIndex, CreateView, Drop>;

}  // namespace Jet
