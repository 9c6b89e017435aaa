#pragma once

class PictureBox;
class QAction;
class QMenu;

/// Fills a menu with the commands for a picture on screen.
void FillPictureMenu(QMenu& menu);
void DoPictureMenuCommand(const QAction& item, PictureBox& picture);
