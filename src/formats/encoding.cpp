#include "formats/encoding.h"

#include <QStringEncoder>

std::optional<QByteArray> ToCodePage1251(QStringView text) {
    QStringEncoder encoder("windows-1251");
    const QByteArray bytes = encoder(text);
    // The encoder drops some invisible characters without calling it an error.
    if (encoder.hasError() || bytes.size() != text.size())
        return {};
    return bytes;
}
