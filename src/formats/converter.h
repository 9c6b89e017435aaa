#pragma once

#include "formats/package/package.h"

#include <QTemporaryDir>

#include <chrono>
#include <optional>
#include <vector>

// The old formats .doc and .xls are read and written through LibreOffice, which is optional. All
// failures, its absence included, are thrown as FileError. The window is repainted meanwhile.

/// How long LibreOffice may work without finishing a file.
inline constexpr std::chrono::milliseconds ConverterPatience = std::chrono::seconds(90);

/// Opens a file of the new format or, whatever it is called, of the old one. Converting takes
/// seconds, so open a template once and copy the package for each document.
Package OpenOfficeFile(const QString& path, PackageKind kind,
                       std::chrono::milliseconds patience = ConverterPatience);

/// Saves the documents of one run, each in the format that its name asks for. Those named .doc or
/// .xls appear only with `Finish`, which converts up to 200 of them in one start of LibreOffice.
class OfficeFileSaver {
public:
    explicit OfficeFileSaver(PackageKind kind,
                             std::chrono::milliseconds patience = ConverterPatience);

    void Save(const Package& package, const OutputFile& file);
    /// When a conversion fails, none of the waiting files is written.
    void Finish();

private:
    PackageKind m_kind;
    std::chrono::milliseconds m_patience;
    std::optional<QTemporaryDir> m_folder;
    std::vector<OutputFile> m_waiting;
};

/// Saves one document in the format that its name asks for.
void SaveOfficeFile(const Package& package, PackageKind kind, const OutputFile& file);
