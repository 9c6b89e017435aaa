#pragma once

#include "data/jet/queryparser.h"

namespace Jet {

// Each reads on behind its first word.
Statement ReadCreate(QueryParser& in);
Statement ReadAlter(QueryParser& in);
Statement ReadDrop(QueryParser& in);

}  // namespace Jet
