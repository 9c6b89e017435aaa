#pragma once

#include <QString>

class CallingForm;
struct BoxField;

/// Links the form's record to the one whose name was typed into the box of a joined field: the only
/// record with that name, or else the only one whose name begins so. Returns why there is none, or
/// an empty text.
QString LinkToTypedName(const BoxField& field, CallingForm& form, const QString& name);
