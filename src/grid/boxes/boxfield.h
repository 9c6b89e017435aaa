#pragma once

#include "db/queries/lookupsource.h"
#include "grid/boxes/fieldlink.h"
#include "grid/boxes/mybox.h"
#include "ui/grid/gridsource.h"
#include "util/values/typedtext.h"

#include <QColor>

/// What a box knows of its field. It is read once, so the box does not depend on the grid's
/// columns, which a refresh may replace.
struct BoxField {
    QString table;
    QString name;
    QString caption = {};
    QString description = {};
    int type = 0;       ///< ADO type
    int maxLength = 0;  ///< 0 stands for any length.
    QString format = {};
    QString editMask = {};
    bool required = false;
    bool confidential = false;
    bool password = false;
    /// An emptied text is stored as Null, not as an empty text.
    bool emptyIsNull = false;
    /// The user may change the field, or the foreign key of a joined one, in a record that he may
    /// change.
    bool writable = false;
    LinkKind link = LinkKind::None;
    LookupSource lookup = {};
    /// Empty unless the field shows another table's record.
    ColumnJoin join = {};
    /// The colours of the grid's column. An invalid colour is the palette's.
    QColor backColor = {};
    QColor foreColor = {};

    static BoxField Of(const BoxSource& source);

    bool IsJoined() const { return !join.foreignKey.isEmpty(); }
    /// Returns the kind of editor that suits the field.
    MyBox::Type EditorType(bool onlyView) const;
    /// Returns what decides the meaning of a text that is typed into the box.
    Values::TypedField Typed() const;
};
