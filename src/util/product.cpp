/*
 * Defines the version text, which the build passes in as a macro.
 */
#include "util/product.h"

// It is set before any dynamic initialisation, so static objects elsewhere can read it.
constinit const QLatin1StringView ProductVersion{ORLANDA_VERSION};
