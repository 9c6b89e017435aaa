#pragma once

#include "grid/opentable.h"
#include "ui/controls/picturebox.h"

#include <QWidget>

class GridControl;
class QPushButton;
class TabStrip;

/// Shows the pictures of the current record, with a tab for each picture field. Only the picture of
/// the selected tab is read.
class PicturesPane : public QWidget {
    Q_OBJECT

public:
    PicturesPane(const OpenTable& table, GridControl& rows, QWidget* parent = nullptr);
    ~PicturesPane() override;

    /// Returns true when the table has a picture field that the user may see.
    bool HasPictures() const;
    void ShowRecord();
    void Clear();
    /// Writes the current record's picture to a temporary file and returns its path, or an empty
    /// text when there is no picture. The file is deleted when another picture is shown.
    QString CurrentFile(const QString& field);
    /// Chooses whether pictures are scaled to fit the pane or shown at their own size.
    void SetScaled(bool scaled);

private:
    QStringList PictureFields() const;
    void MakeTabs();
    QByteArray Picture(const QString& field) const;
    void ShowSelected();
    void DropFile();

    const OpenTable& m_table;
    GridControl& m_rows;
    PictureBox::Fit m_fit = PictureBox::Fit::OwnSize;
    QString m_file;
    TabStrip* tbsPictures;
    PictureBox* picPicture;
    QPushButton* cmdPictureView;
};
