#pragma once

#include "grid/opentable.h"

#include <QTimer>
#include <QWidget>

#include <memory>

class FieldPicture;
class GridControl;
class QPushButton;
class QTemporaryFile;
class TabStrip;
struct PictureField;

/// Shows the pictures of the current record, with a tab for each picture field. Only the picture of
/// the selected tab is read.
class PicturesPane : public QWidget {
    Q_OBJECT

public:
    PicturesPane(const OpenTable& table, GridControl& rows, QWidget* parent = nullptr);
    ~PicturesPane() override;

    /// Returns true when the table has a picture field that the user may see.
    bool HasPictures() const;
    /// Each tab is named after its field.
    TabStrip& Tabs() const { return *tbsPictures; }
    void ShowRecord();
    void Clear();
    /// Writes the current record's picture to a temporary file and returns its path, or an empty
    /// text when there is no picture. The file is deleted when another picture is shown. Throws
    /// when it can't be written.
    QString CurrentFile(const QString& field);
    /// Chooses whether pictures are scaled to fit the pane or shown at their own size.
    void SetScaled(bool scaled);

private:
    QStringList PictureFields() const;
    void MakeTabs();
    /// Throws when the picture can't be read.
    QByteArray Picture(const QString& field) const;
    void ShowSelected();
    bool StandsOnRecord() const;
    /// Saves the row being edited, then lets `change` write the picture of the selected tab.
    void ChangePicture(bool (FieldPicture::*change)(const PictureField&));

    const OpenTable& m_table;
    GridControl& m_rows;
    std::unique_ptr<QTemporaryFile> m_file;
    /// Runs while others have the database locked.
    QTimer m_readAgain;
    TabStrip* tbsPictures;
    FieldPicture* m_picture;
    QPushButton* cmdPictureSet;
    QPushButton* cmdPictureClear;
    QPushButton* cmdPictureView;
};
