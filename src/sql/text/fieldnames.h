#pragma once

#include <QString>
#include <QStringView>

#include <optional>
#include <vector>

/// What speaks against a name: a refusal, or advice that the user may overrule.
struct NameFinding {
    enum class Kind { Refusal, Advice };

    Kind kind;
    QString text;  ///< of advice, a question
};

struct FieldAndCaption {
    QString field;
    QString caption;
};

/// The rules for the internal name of a new field. `columns` are those that its table has already.
/// Refusals come before advice; nothing when the name is fine.
std::optional<NameFinding> CheckFieldName(const QString& name,
                                          const std::vector<FieldAndCaption>& columns,
                                          bool isCalculated);

/// The rules for the caption of a field that may be among `columns` itself.
std::optional<NameFinding> CheckFieldCaption(const QString& caption, const QString& field,
                                             const QString& table,
                                             const std::vector<FieldAndCaption>& columns);

/// The first of the characters that no name may hold, or an empty text.
QString GetForbiddenNameCharacters(const QString& name);

/// Words that SQL keeps for itself, in any letter case. Some are tolerated in names that exist
/// already, but not in new ones.
bool IsReservedWord(QStringView name, bool forNewName = false);
