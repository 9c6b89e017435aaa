#pragma once

#include <QString>

#include <functional>
#include <optional>
#include <vector>

/// A place in a stored text where a value is inserted: [Field], [table].[Field], or the same in
/// angle brackets.
struct Reference {
    QString table;  ///< empty when only a name is given
    QString field;
    qsizetype start = 0;
    qsizetype length = 0;
    bool isOwnWord = false;        ///< has a blank or an end of the text on each side
    bool besideAmpersand = false;  ///< joined with "&", so the value becomes part of a text

    /// Returns "Sum" for [Sum_Footer], which stands for the total under a column. Returns an empty
    /// text for any other reference.
    QString FooterField() const;
};

enum class ReferenceBrackets { Square, Angle };

struct ReferenceOptions {
    ReferenceBrackets brackets = ReferenceBrackets::Square;
    /// Treats quotation marks as plain characters, as in a path. By default the text is SQL.
    bool plainText = false;
    /// Replaces references that the resolver does not know, for instance by "NULL". Without it they
    /// stay as written.
    std::optional<QString> unresolved = {};
    /// Leaves all references behind the first unknown one as written too.
    bool unresolvedEnds = false;
};

/// Returns the references in their order. Ignores text literals.
std::vector<Reference> FindReferences(const QString& text, const ReferenceOptions& options = {});

/// Returns the text to insert, which in SQL is a literal, or null for an unknown name.
using ReferenceResolver = std::function<std::optional<QString>(const Reference&)>;

/// Replaces references by their values. Inserted values are not searched for references, so no
/// record can change what the text does.
QString SubstituteReferences(const QString& text, const ReferenceResolver& resolve,
                             const ReferenceOptions& options = {});

/// Repairs a SELECT in which references became NULL, so that it can run. Other statements stay as
/// they are.
QString RepairSubstitutedSql(const QString& sql);
