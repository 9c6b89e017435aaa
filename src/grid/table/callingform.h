#pragma once

#include <QList>
#include <QString>
#include <QVariant>

#include <functional>
#include <optional>

/// A field box of a record form.
struct FieldBox {
    QString dataField;
    QString caption;
    int type = 0;  ///< ADO type
    QVariant value = {};
    bool enabled = true;
    /// Of a calculated field that shows another table's text: the field that links to the record.
    QString foreignKey = {};
};

/// The record form from which a pick list was opened. The choice may fill more than one of its
/// boxes.
class CallingForm {
public:
    virtual ~CallingForm() = default;

    virtual QString DbTable() const = 0;
    /// In tab order.
    virtual QList<FieldBox> Boxes() const = 0;
    /// Types a text into a box, so that the user sees what changes.
    virtual void Fill(const QString& dataField, const QString& text) = 0;
    /// Saved with the record, though no box shows the field. The last key counts.
    virtual void SetForeignKey(const QString& field, const QString& key) = 0;
};

/// What the chosen record has under a caption; nothing when there is no such column.
using ChosenText = std::function<std::optional<QString>(const QString& caption)>;

/// A box that bears the caption of a column of the chosen record, and holds something else.
struct Namesake {
    FieldBox box;
    QString text;
    bool overwrites = false;  ///< what the user may want to keep
};
/// Fields that show the chosen record itself, and those behind the box that it was chosen for.
QList<Namesake> FindNamesakes(const QList<FieldBox>& boxes, const QString& chosenFor,
                              const ChosenText& textOf);

/// Fills them in, and asks before it overwrites, unless the user wants to be asked no more.
void CopyNamesakes(CallingForm& form, const QString& chosenFor, const ChosenText& textOf);
