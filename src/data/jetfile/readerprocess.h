#pragma once

#include <QStringList>

/// The work of the program that reads Jet files for this one. It gets the task from its arguments
/// and answers with lines of JSON. Returns the exit code.
int ServeReader(const QStringList& arguments);

// The tasks, and the names in the answers.
namespace ReaderWords {
using namespace Qt::StringLiterals;

constexpr QLatin1StringView program = "orlanda-jetreader"_L1;
constexpr QLatin1StringView summary = "summary"_L1;
constexpr QLatin1StringView copy = "copy"_L1;

constexpr QLatin1StringView percent = "percent"_L1;
constexpr QLatin1StringView table = "table"_L1;
constexpr QLatin1StringView error = "error"_L1;
constexpr QLatin1StringView result = "result"_L1;
constexpr QLatin1StringView tables = "tables"_L1;
constexpr QLatin1StringView owner = "owner"_L1;
}  // namespace ReaderWords
