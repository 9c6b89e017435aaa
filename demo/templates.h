#pragma once

#include "demo/tableplan.h"

class Package;

namespace Demo {

/// A document that one button of a table's toolbar makes. All of a table's are also its packet.
struct DocumentPlan {
    QStringView table;
    QStringView caption;
    QStringView image;
    /// The template's name in the templates folder.
    QStringView file;
    /// Names the document, without the extension.
    QStringView nameFormula;

    bool IsWord() const { return file.endsWith(u".docx"); }
    QString FileFormula() const;
};
std::vector<DocumentPlan> DocumentsOf(const TablePlan& plan);

/// Returns the table's packet in its stored form. A single document makes no packet.
QString PacketText(const TablePlan& plan);

/// Writes the templates into the folder, which is made. Files that are there stay as they are.
void WriteTemplates(const QString& folder);

// The templates, all on the practice's letterhead.

/// For a conclusion, or for the examination that it belongs to.
Package VisitConclusion();
/// For a patient, with his diagnoses and all his conclusions.
Package CardConclusion();
/// For one examination.
Package VisitInvoice();
/// For a patient, with all his examinations and what is still to be paid.
Package CardInvoice();

}  // namespace Demo
