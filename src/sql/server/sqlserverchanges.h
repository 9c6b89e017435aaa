/*
 * Offers the texts and functions with which SQL Server tables are altered.
 */
#pragma once

#include "data/odbc/changetexts.h"

ChangeTexts SqlServerChangeTexts();
