#pragma once

#include "grid/opentable.h"
#include "ui/controls/picturebox.h"

#include <QWidget>

class GridControl;
class QPushButton;
class TabStrip;

/// The pictures of the current record, a tab for each field that holds one. Only the one that is
/// looked at is read.
class PicturesPane : public QWidget {
    Q_OBJECT

public:
    PicturesPane(const OpenTable& table, GridControl& rows, QWidget* parent = nullptr);
    ~PicturesPane() override;

    /// The table has such fields, and the user may see one.
    bool HasPictures() const;
    void ShowRecord();
    void Clear();
    /// A file with the picture of the current record; empty when it has none. It goes when another
    /// record is shown.
    QString CurrentFile(const QString& field);
    /// Fitted into their room, else at their own size.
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
