#pragma once

#include <QString>

#include <functional>
#include <optional>
#include <vector>

/// A place in a stored text that stands for a value: [Field], [table].[Field], or the same in angle
/// brackets.
struct Reference {
    QString table;  ///< empty when only a name is given
    QString field;
    qsizetype start = 0;
    qsizetype length = 0;
    bool isOwnWord = false;        ///< blanks or the ends of the text stand round it
    bool besideAmpersand = false;  ///< it becomes part of a text

    /// "Sum" for [Sum_Footer], the total under a column; else empty.
    QString FooterField() const;
};

enum class ReferenceBrackets { Square, Angle };

struct ReferenceOptions {
    ReferenceBrackets brackets = ReferenceBrackets::Square;
    /// Quotation marks mean nothing: a path, not SQL.
    bool plainText = false;
    /// Takes the place of what the resolver does not know, "NULL" for instance. Without it that
    /// stays as written.
    std::optional<QString> unresolved = {};
    /// All references behind it then stay too.
    bool unresolvedEnds = false;
};

/// In their order, outside text literals.
std::vector<Reference> FindReferences(const QString& text, const ReferenceOptions& options = {});

/// The value as it is to stand in the text, in SQL a literal; nothing for an unknown name.
using ReferenceResolver = std::function<std::optional<QString>(const Reference&)>;

/// Puts values in the place of references. One pass from left to right: an inserted value is never
/// read again, so no record can change what the text does.
QString SubstituteReferences(const QString& text, const ReferenceResolver& resolve,
                             const ReferenceOptions& options = {});

/// Makes a SELECT run whose references became NULL, and works out INSTRREV, which the engines lack.
QString RepairSubstitutedSql(const QString& sql);
