#pragma once

#include <QString>
#include <QStringList>

#include <vector>

// What the user is asked to choose (see `Host`).

struct FileChoice {
    QString title;
    QString fileName = {};  ///< proposed; a path, or a name in the folder
    QString folder = {};
    QString filter = {};  ///< "text|mask|text|mask"
    int filterIndex = 1;  ///< from 1
};

struct ListChoice {
    QString title;
    QString description;
    QString label;
    QStringList items;
    QString icon = {};  ///< by its key
    /// What the list shows at first.
    QString chosen = {};
};

struct ChecklistChoice {
    QString title;
    /// Up to three lines above the list, the first of them bold.
    QStringList descriptions;
    QStringList items;
    /// Places in the list, from 0: ticked at first.
    std::vector<int> ticked = {};
    QString icon = {};  ///< by its key
    /// Not empty: a list of the users, in which this one is chosen, stands under the first line.
    QString userName = {};
    /// Enter presses Cancel instead of OK, so that a stray key destroys nothing.
    bool isDestructive = false;
};
struct Checked {
    std::vector<int> items;  ///< places in the list, from 0
    QString userName = {};
};
