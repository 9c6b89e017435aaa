#pragma once

#include <QString>

#include <functional>

class GridColumn;

/// What the text of a field points to. The numbers are stored in the setting "LinkButtons".
enum class LinkKind { None, File, Web, Email, Phone, Other };

LinkKind LinkKindOf(const GridColumn& column);

/// Returns whether the field holds a colour number, which is chosen in the colour dialog.
bool IsColorField(const QString& field);

/// A field's value that is about to be followed.
struct FieldLink {
    QString field;
    QString value;
    LinkKind kind = LinkKind::File;
    /// Asked before a file or a colour is chosen for the field. It shows its own refusal.
    std::function<bool()> mayWrite;
    /// Receives the chosen file or colour.
    std::function<void(const QString& text)> write;
};

/// Opens the file, folder, web page, new e-mail or call that the value names. For an empty file
/// link and for a colour field it lets the user choose a value. Returns false when the link could
/// not be opened; the user has been shown why.
bool OpenFieldLink(const FieldLink& link);
