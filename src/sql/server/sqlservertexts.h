#pragma once

#include "data/odbc/servertexts.h"

/// Returns the texts for SQL Server 2012 and later, reached through the FreeTDS driver.
const ServerTexts& SqlServerTexts();
