#pragma once

#include <QStringView>

#include <span>

/// What the text of a field points to. Settings store the number, so a new kind stands last, before
/// the number of kinds.
enum class LinkKind { None, File, Web, Email, Phone, Other, Count };

/// How the program names and shows a kind of link.
struct LinkLook {
    QStringView name;  ///< In the list that an administrator chooses from.
    QStringView tip;   ///< On the button that opens the link.
    QStringView icon;

    /// Returns the looks of all kinds, in the order of their numbers.
    static std::span<const LinkLook> All();
    static const LinkLook& Of(LinkKind kind) { return All()[size_t(kind)]; }
};

/// Returns the kind with the stored number. One beyond the last is the last.
LinkKind LinkKindFromNumber(qint64 number);
