#pragma once

#include <QStringList>

namespace Demo {

/// Returns the reports of the menu in their order, each as it is stored.
QStringList ReportTexts();

}  // namespace Demo
