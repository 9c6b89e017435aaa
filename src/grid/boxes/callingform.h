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
    /// For a box that shows another table's field, the field that holds the other record's key.
    QString foreignKey = {};
};

/// The record form that opened a pick list. A choice may fill several of its boxes.
class CallingForm {
public:
    virtual ~CallingForm() = default;

    virtual QString DbTable() const = 0;
    /// Returns the boxes in tab order.
    virtual QList<FieldBox> Boxes() const = 0;
    /// Types a text into a box, so that the user sees what changes.
    virtual void Fill(const QString& dataField, const QString& text) = 0;
    /// Sets a key field that no box shows, to be saved with the record. A later call replaces the
    /// key.
    virtual void SetForeignKey(const QString& field, const QString& key) = 0;
};

/// Sets a foreign key, in its box when the form has one, and makes the joined boxes show the record
/// that it points to. An empty key unlinks the record.
void LinkToRecord(CallingForm& form, const QString& foreignKey, const QString& key);

/// Returns the chosen record's text in the column with this caption, or no value without such a
/// column.
using ChosenText = std::function<std::optional<QString>(const QString& caption)>;

/// A box that has the same caption as a column of the chosen record, but a different value.
struct Namesake {
    FieldBox box;
    QString text;
    bool overwrites = false;  ///< The box holds a value that the user may want to keep.
};
/// Returns the namesakes among the boxes that show fields of the chosen record and the boxes that
/// follow `chosenFor` in tab order.
QList<Namesake> FindNamesakes(const QList<FieldBox>& boxes, const QString& chosenFor,
                              const ChosenText& textOf);

/// Fills in the namesakes. Asks before it overwrites a value, unless the user has switched that
/// question off.
void CopyNamesakes(CallingForm& form, const QString& chosenFor, const ChosenText& textOf);
