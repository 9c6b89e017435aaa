#pragma once

#include "db/schema/design/finding.h"
#include "db/settings/fieldproperties.h"
#include "sql/text/selectlist.h"

#include <QString>
#include <QStringList>

// A field as an administrator designs it. A dialog goes this way:
//
//     FieldDesign field = name.isEmpty() ? ProposeField(table) : LoadField(table, name);
//     ... the user edits it and presses OK ...
//     if (const auto stop = PresentFindings(ReviewField(field)))  // go to stop->input
//     try { SavedField saved = SaveField(field); } catch (...) { ReportDesignError(...) }
//
// The position of a field is part of a grid's layout; the dialog sets it in the reopened grid.

struct FieldDesign {
    /// A calculated field and one from another table exist only in a view.
    enum class Kind { Stored, Calculated, Joined };

    static constexpr QStringView textType = u"Текстовый";
    static constexpr QStringView dateType = u"Дата и время";
    static constexpr QStringView pictureType = u"Картинка";

    /// The table or view in which the user works.
    QString table;
    /// The name that the field has in the database; empty for a new one. Leave it as it was loaded.
    QString oldName = {};
    /// Another name than `oldName` renames the field.
    QString name = {};
    /// Counts for a new field only.
    Kind kind = Kind::Stored;
    /// One of the seven types that users know. Another one than was loaded converts a stored field.
    QString type = textType.toString();
    /// Those that don't belong to the field's kind are not saved.
    FieldProperties properties = {};
    /// All fields of the unique index. Empty stands for this field alone.
    QStringList uniqueFields = {};

    /// Where a `Joined` field comes from. Counts for a new field only.
    ViewFieldSource source = {};
    /// `source.foreignKey` is added as a stored field first, unless the table has it.
    bool createForeignKey = false;

    bool IsNew() const { return oldName.isEmpty(); }
    bool IsRenamed() const { return !IsNew() && name != oldName; }
};

/// Returns a new stored text field with a free name and caption: "Field3", "Новое поле 3".
FieldDesign ProposeField(const QString& table);
/// Returns an existing field. Its uniqueness is told by the indexes and its formula by the view,
/// whatever the settings say. Throws when there is no such field.
FieldDesign LoadField(const QString& table, const QString& field);

/// Returns the formula as it is stored: on one line, without "=" or "•" in front, a SELECT in
/// brackets.
QString TidyFormula(const QString& typed);

/// Returns the refusals and questions for the user, the confirmation of a new name or type among
/// them. Changes nothing. Throws when the database can't be read.
DesignFindings ReviewField(const FieldDesign& field);

/// Returns the table from which a new field should be taken when the user has chosen its view, or
/// an empty text. It has the same values, and is read faster.
QString FindTableOfSource(const FieldDesign& field);

struct SavedField {
    /// The table's view instead of the table, when a new field went there.
    QString table;
    /// A new picture field gets a name that ends in "Pic".
    QString name;
    /// The view was made for this field. Tabs and sub-tables show it from now on; the caller opens
    /// it when the table was shown in a window of its own.
    bool viewWasCreated = false;
    /// A stored field was added before it as its foreign key.
    bool foreignKeyWasCreated = false;
    /// The information boxes that tell the success; none when only properties have changed.
    struct Message {
        QString text;
        QString title;
    };
    std::vector<Message> messages = {};
};

/// Adds the field, or changes its properties, name and type, as one `ChangeStructure`: all grids
/// are closed and opened again, so keep no pointer to a column across the call. A new name or
/// caption is carried into views and all settings. Asks nothing. Throws, for the refusals of
/// `ReviewField` too; the database is then as it was.
SavedField SaveField(const FieldDesign& field);
