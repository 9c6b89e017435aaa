/*
 * Logs a skipped step under a category of its own, so that these lines can be filtered apart from
 * others.
 */
#include "util/log.h"

#include <QLoggingCategory>

#include <string_view>

namespace {

Q_LOGGING_CATEGORY(skipped, "orlanda.skipped")

}  // namespace

void LogSkippedStep(int errorNumber, const std::source_location& place) {
    const std::string_view path = place.file_name();
    // Without a slash, npos + 1 is 0 and the whole name stays. The tail of the path keeps its
    // terminating null, which "%s" needs.
    const char* file = path.substr(path.rfind('/') + 1).data();
    qCInfo(skipped, "%s:%u: error %d", file, unsigned(place.line()), errorNumber);
}
