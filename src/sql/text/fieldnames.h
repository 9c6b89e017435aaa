#pragma once

#include <QString>
#include <QStringView>

#include <optional>
#include <vector>

/// An objection to a name: either a refusal, or advice that the user may ignore.
struct NameFinding {
    enum class Kind { Refusal, Advice };

    Kind kind;
    QString text;  ///< advice is worded as a question
};

struct FieldAndCaption {
    QString field;
    QString caption;
};

/// Checks the internal name of a new field. `columns` are those that its table has already.
/// Refusals come before advice. Returns null when there is no objection.
std::optional<NameFinding> CheckFieldName(const QString& name,
                                          const std::vector<FieldAndCaption>& columns,
                                          bool isCalculated);

/// Checks the caption of a field, which may itself be among `columns`.
std::optional<NameFinding> CheckFieldCaption(const QString& caption, const QString& field,
                                             const QString& table,
                                             const std::vector<FieldAndCaption>& columns);

/// Returns the first character of the name that is not allowed in names, or an empty text.
QString GetForbiddenNameCharacters(const QString& name);

/// Returns whether SQL reserves the word, in any letter case. Some reserved words are accepted in
/// existing names, but not in new ones.
bool IsReservedWord(QStringView name, bool forNewName = false);
