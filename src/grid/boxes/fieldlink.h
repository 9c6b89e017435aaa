#pragma once

#include "util/files/linkkind.h"

#include <QIcon>
#include <QString>

#include <functional>

class GridColumn;

LinkKind LinkKindOf(const GridColumn& column);
/// Returns the picture for the button that opens such a link.
QIcon LinkIcon(LinkKind kind);
/// Puts "http://" in front of an address that names no protocol.
QString FullWebAddress(const QString& address);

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
