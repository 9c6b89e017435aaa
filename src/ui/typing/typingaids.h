#pragma once

#include "util/values/adotype.h"

#include <QString>

#include <functional>

class GridColumn;
class QLineEdit;
class QObject;

/// The text of a box and the place of its caret while the user types.
struct TypedText {
    QString text;
    int caret = 0;

    bool operator==(const TypedText&) const = default;
};

struct NumberRules {
    /// There is no limit when both are 0.
    double minimum = 0;
    double maximum = 0;
    bool allowNegative = false;
    int adoType = Ado::Unknown;
};

/// The corrected text after the user has typed something. The functions get the text before that as
/// `previous`.
struct TypingResult {
    TypedText typed;
    bool refused = false;
};
TypingResult TypeNumber(const TypedText& typed, const QString& previous, const NumberRules& rules);
/// Removes characters that a date can't contain.
TypingResult TypeDate(const TypedText& typed);

/// A text box, which may belong to a combo box, or the open cell of a column.
struct TypingBox {
    TypingBox(QLineEdit& box);
    TypingBox(GridColumn& column);

    /// The object with the tag `PreviousValue`, which contains the last accepted text.
    QObject& owner;
    std::function<TypedText()> read;
    std::function<void(const TypedText&)> write;
};

// Call these whenever the text of the box has changed. They show the message in the status bar when
// the text was refused.

/// Returns false when the text was refused.
bool NumberTypingAid(const TypingBox& box, const NumberRules& rules = {},
                     const QString& message = QStringLiteral("Не числовой символ!"));
bool DateTypingAid(const TypingBox& box,
                   const QString& message = QStringLiteral("Не допустимый символ!"));
/// Restores the previous text unless `allowed` is true.
bool DropDownTypingAid(const TypingBox& box, bool allowed, const QString& message);
