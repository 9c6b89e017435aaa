#pragma once

#include "data/jetfile/jetconversion.h"

#include <functional>

class JetFile;

/// Copies all tables and views into an empty database. Runs in the reader's process.
JetConversion CopyJetFile(JetFile& from, const QString& target,
                          const std::function<void(int percent, const QString& table)>& progress);
