#pragma once

#include "data/odbc/servertexts.h"

// These return an error with the reason in Russian, followed by the messages of the server and the
// driver.

DbError LoginError(const OdbcFailure& failure, const ServerLogin& login, const ServerTexts& texts);
DbError StatementError(const OdbcFailure& failure, const ServerTexts& texts);
