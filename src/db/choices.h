#pragma once

#include <QString>
#include <QStringList>

#include <vector>

// The arguments and results of the dialogs in `Host`.

struct FileChoice {
    QString title;
    QString fileName = {};  ///< The proposed path, or a name in `folder`.
    QString folder = {};
    QString filter = {};  ///< "text|mask|text|mask"
    int filterIndex = 1;  ///< Counts from 1.
};

struct TextChoice {
    QString title;
    QString prompt;
    QString text = {};  ///< What the box holds at first.
};

struct ListChoice {
    QString title;
    QString description;
    QString label;
    QStringList items;
    QString icon = {};  ///< The key of an icon.
    /// The item that is selected at first.
    QString chosen = {};
};

struct ChecklistChoice {
    QString title;
    /// Up to three lines above the list, the first of them bold.
    QStringList descriptions;
    QStringList items;
    /// The indexes of the items that are ticked at first.
    std::vector<int> ticked = {};
    QString icon = {};  ///< The key of an icon.
    /// If not empty, a list of users is shown under the first line, with this one selected.
    QString userName = {};
    /// Enter presses Cancel instead of OK, so that a stray key destroys nothing.
    bool isDestructive = false;
};
struct Checked {
    std::vector<int> items;  ///< The indexes of the ticked items.
    QString userName = {};
};
