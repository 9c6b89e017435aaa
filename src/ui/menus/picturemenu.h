#pragma once

class PictureBox;
class QAction;
class QMenu;

/// Fills a menu with what a user can do with a shown picture.
void FillPictureMenu(QMenu& menu);
void DoPictureMenuCommand(const QAction& item, PictureBox& picture);
