#pragma once

#include "util/files/outputfile.h"

#include <QByteArray>
#include <QString>

/// Returns a value, caption or title as it may stand in a page. Control characters are dropped.
QString EscapeHtml(QStringView text);

/// Returns the page in the character set that it declares, with numeric references for characters
/// that the set lacks. A page that declares none becomes UTF-8 with a byte order mark.
QByteArray EncodeHtml(const QString& page);

/// Replaces the file in one step. Throws a FileError.
void SaveHtml(const QString& page, const OutputFile& file);
