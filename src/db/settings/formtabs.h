#pragma once

#include "util/files/keyedlist.h"

#include <QStringList>

// The tabs of a record form. Its layout gives each tab a caption and says which fields it holds:
// "Group1Caption|Карта~Group1Fields|LastName, Phone". A form without tabs holds all fields.

QStringList FormTabCaptions(const KeyedList<>& layout);
/// Returns names of fields, or one pattern such as "*".
QString FormTabFields(const KeyedList<>& layout, int tab);
/// Returns the last tab that asks for the field, 0 without tabs, and -1 when no tab does.
int FindFormTab(const KeyedList<>& layout, const QString& field);

// These take a layout in its stored form.

/// Returns the layout with the field at the end of the tab that names the fewest fields, where
/// there is most room. One that shows the field already is returned as it is.
QString WithFormField(const QString& layout, const QString& field);
/// Returns the caption of the tab that shows the field, or an empty text for a form without tabs.
QString FormTabWith(const QString& layout, const QString& field);
