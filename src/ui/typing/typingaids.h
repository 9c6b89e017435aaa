#pragma once

#include "util/values/typedtext.h"

class QKeyEvent;

/// Returns true when the key types a character that the field's mask has no place for, and says so
/// in the status line. Nothing else is judged while a text is typed.
bool RefusesKey(const Values::TypedField& field, const QKeyEvent& key);
