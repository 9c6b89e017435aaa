#pragma once

#include "data/jetfile/jetconversion.h"
#include "data/jetfile/jetquery.h"

class Connection;
class JetLosses;

/// Creates the queries that can be understood as views and notes them in the conversion. A column
/// whose formula can't be understood becomes Null, so that the others can be seen.
void CreateJetViews(std::vector<JetQuery> queries, Connection& to, JetConversion& conversion,
                    JetLosses& losses);
