#pragma once

class QFileDialog;

/// Makes the dialog show a small preview of each picture file.
void ShowThumbnails(QFileDialog& dialog);
