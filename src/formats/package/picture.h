#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

/// A picture in a form that every office program shows.
struct EmbeddedPicture {
    /// Drawings are measured in English Metric Units.
    static constexpr qint64 EmuPerInch = 914400;

    /// Keeps JPEG and PNG as they are and turns other pictures into PNG. Returns nothing when the
    /// bytes are no picture.
    static std::optional<EmbeddedPicture> FromBytes(const QByteArray& bytes);

    QByteArray bytes;
    QString extension;  ///< "png" or "jpeg".
    qint64 width = 0;   ///< In EMU, by the picture's own resolution or else 96 dpi.
    qint64 height = 0;
};
