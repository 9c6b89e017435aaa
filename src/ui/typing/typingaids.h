#pragma once

#include "util/values/adotype.h"

#include <QString>

#include <functional>

class GridColumn;
class QLineEdit;
class QObject;

/// A text while it is typed.
struct TypedText {
    QString text;
    int caret = 0;

    bool operator==(const TypedText&) const = default;
};

struct NumberRules {
    /// No range when both are 0.
    double minimum = 0;
    double maximum = 0;
    bool allowNegative = false;
    int adoType = Ado::Unknown;
};

/// What becomes of a text that was just typed into a box that had `previous` before.
struct TypingResult {
    TypedText typed;
    bool refused = false;
};
TypingResult TypeNumber(const TypedText& typed, const QString& previous, const NumberRules& rules);
/// Characters that no date has are left out.
TypingResult TypeDate(const TypedText& typed);

/// The open cell of a column or a box; the editor of a combo box is one.
struct TypingBox {
    TypingBox(QLineEdit& box);
    TypingBox(GridColumn& column);

    /// Keeps the tag `PreviousValue`: the last text that was taken.
    QObject& owner;
    std::function<TypedText()> read;
    std::function<void(const TypedText&)> write;
};

// To be called on every change of the box. A refusal is told in the status line.

/// False when the text was refused.
bool NumberTypingAid(const TypingBox& box, const NumberRules& rules = {},
                     const QString& message = QStringLiteral("Не числовой символ!"));
bool DateTypingAid(const TypingBox& box,
                   const QString& message = QStringLiteral("Не допустимый символ!"));
/// Puts the previous text back unless this one is allowed.
bool DropDownTypingAid(const TypingBox& box, bool allowed, const QString& message);
