#pragma once

#include "demo/tableplan.h"

namespace Demo {

/// Returns the toolbar of a table in its stored form. Buttons that it doesn't name stay as they
/// are designed.
QString ToolbarText(const TablePlan& plan);

}  // namespace Demo
