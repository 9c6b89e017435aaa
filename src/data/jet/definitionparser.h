#pragma once

#include "data/jet/queryparser.h"

namespace Jet {

// Each function reads the statement from its second word on.
Statement ReadCreate(QueryParser& in);
Statement ReadAlter(QueryParser& in);
Statement ReadDrop(QueryParser& in);

}  // namespace Jet
