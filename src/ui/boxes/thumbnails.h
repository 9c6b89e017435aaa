#pragma once

class QFileDialog;

/// Shows the picture files of a dialog by small pictures of themselves.
void ShowThumbnails(QFileDialog& dialog);
