#pragma once

#include "util/values/typedtext.h"

class QKeyEvent;

/// Returns true when the key types a character that no value of the field holds, and says so in the
/// status line. Nothing else is judged while a text is typed.
bool RefusesKey(const Values::TypedField& field, const QKeyEvent& key);
