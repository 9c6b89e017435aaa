/*
 * Turns picture bytes into PNG or JPEG with a display size in EMU. PNG and JPEG input is passed on
 * untouched, while other formats are decoded and encoded again as PNG. The size is computed from
 * the pixels and the resolution in the input's header, which is read from the original bytes even
 * after a conversion.
 */
#include "formats/package/picture.h"

#include <QBuffer>
#include <QImage>
#include <QImageReader>
#include <QtEndian>

using namespace Qt::StringLiterals;

namespace {

constexpr double InchesPerMeter = 39.3701;
constexpr double DefaultDpi = 96;

/// Reads the resolution from the header, since QImage invents one where the file has none.
QSizeF StoredDpi(const QByteArray& bytes, const QByteArray& format) {
    const char* data = bytes.constData();
    if (format == "png") {
        // The search ends at the pixel data, where the same four letters could occur by chance.
        const qsizetype at = bytes.left(bytes.indexOf("IDAT")).indexOf("pHYs");
        if (at >= 0 && at + 12 < bytes.size() && data[at + 12] == 1)
            return QSizeF(qFromBigEndian<quint32>(data + at + 4),
                          qFromBigEndian<quint32>(data + at + 8)) /
                   InchesPerMeter;
    } else if (format == "jpeg" && bytes.size() > 18 && bytes.mid(6, 4) == "JFIF") {
        // Unit 1 is dots per inch and 2 dots per centimetre; others give zero, which ToEmu
        // replaces by the default.
        const double unitsPerInch = data[13] == 1 ? 1 : data[13] == 2 ? 2.54 : 0;
        return QSizeF(qFromBigEndian<quint16>(data + 14), qFromBigEndian<quint16>(data + 16)) *
               unitsPerInch;
    } else if (format == "bmp" && bytes.size() > 46) {
        return QSizeF(qFromLittleEndian<qint32>(data + 38), qFromLittleEndian<qint32>(data + 42)) /
               InchesPerMeter;
    }
    return {};
}

qint64 ToEmu(int pixels, double dpi) {
    // Rounding undoes the metric detour: 2835 dots per metre are 72.009 dpi and count as 72, so
    // 144 pixels become 1828800 EMU.
    const bool plausible = dpi >= 10 && dpi <= 10000;
    return qRound64(double(pixels) * EmbeddedPicture::EmuPerInch /
                    (plausible ? qRound(dpi) : DefaultDpi));
}

}  // namespace

std::optional<EmbeddedPicture> EmbeddedPicture::FromBytes(const QByteArray& bytes) {
    QBuffer input;
    input.setData(bytes);
    QImageReader reader(&input);
    const QByteArray format = reader.format();
    EmbeddedPicture picture{bytes, QString::fromLatin1(format)};
    QSize pixels = reader.size();
    if (format != "png" && format != "jpeg") {
        const QImage image = reader.read();
        QBuffer output;
        if (!image.save(&output, "png"))
            return {};
        picture = {output.data(), u"png"_s};
        pixels = image.size();
    }
    if (pixels.isEmpty())
        return {};
    const QSizeF dpi = StoredDpi(bytes, format);
    picture.width = ToEmu(pixels.width(), dpi.width());
    picture.height = ToEmu(pixels.height(), dpi.height());
    return picture;
}
