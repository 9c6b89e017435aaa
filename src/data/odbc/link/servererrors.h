#pragma once

#include "data/odbc/servertexts.h"

// These put the reason in Russian before the words of the server or the driver.

DbError LoginError(const OdbcFailure& failure, const ServerLogin& login, const ServerTexts& texts);
DbError StatementError(const OdbcFailure& failure, const ServerTexts& texts);
