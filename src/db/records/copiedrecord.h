#pragma once

#include "db/records/saverecord.h"

/// A record as the clipboard holds it: "<Name>value</Name>" for each field.
class CopiedRecord {
public:
    /// Any other text gives a record without fields.
    static CopiedRecord FromText(const QString& text);

    bool IsEmpty() const { return m_values.empty(); }
    /// Returns whether the table lacks most of the fields, as when the record is of another one.
    bool IsForeignTo(const QString& table) const;

    /// Returns the values for a new record of the table. It leaves out fields that the table lacks
    /// or fills itself, that must stay unique, and that the user may not change, so these get their
    /// defaults. Throws with the reason when a value does not fit its field.
    FieldValues ValuesFor(const QString& table) const;
    /// Returns the same for a new record below another one, which `above` names by this value. What
    /// the copied record had from its own record above is left out too: the link, what a default
    /// formula works out from that, and links to other rows that belong there.
    FieldValues ValuesBelow(const QString& table, const ParentLink& above,
                            const QVariant& value) const;

private:
    FieldValues m_values;
};
