#pragma once

#include <QStringList>

class ComboBox;

/// Asks for a formula in place of a value of a combo box.
struct FormulaPrompt {
    /// The item of the box that asks.
    static constexpr QStringView item = u"<Формула...>";
    /// Stands before a formula in the box and in the settings.
    static constexpr QStringView prefix = u"FORMULA: ";

    QString title;
    QString request;
    QStringList examples;

    /// Makes the box ask whenever `item` is chosen in it. A formula that works on `table` goes into
    /// the box; otherwise the box is emptied. The next question starts with the last formula.
    void AttachTo(ComboBox* box, const QString& table) const;
};
