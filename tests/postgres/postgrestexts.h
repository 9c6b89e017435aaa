#pragma once

#include "data/odbc/servertexts.h"

/// Returns the texts with which the server backend works on PostgreSQL. Only tests use them.
const ServerTexts& PostgresTexts();
