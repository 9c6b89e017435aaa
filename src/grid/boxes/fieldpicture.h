#pragma once

#include "ui/controls/picturebox.h"

#include <QFrame>
#include <QVariant>

#include <memory>

class QTemporaryFile;

/// The picture field of one record.
struct PictureField {
    QString table;
    QString field;
    QVariant key;
};

/// Shows the picture that a field holds, and lets the user replace it, clear it and open it in
/// another program. It always shows what is stored: a write that fails is reported and changes
/// nothing.
class FieldPicture : public QFrame {
    Q_OBJECT

public:
    explicit FieldPicture(QWidget* parent = nullptr);
    ~FieldPicture() override;

    PictureBox& Box() const { return *picPicture; }
    /// Also true for bytes that can't be shown as a picture.
    bool HasData() const { return !m_data.isEmpty(); }
    void SetScaled(bool scaled);

    void ShowFieldPicture(const QByteArray& data);
    /// Asks for a file and stores it. Returns whether the record was changed.
    bool ChooseFieldPicture(const PictureField& place);
    /// Asks first when a picture is shown. Returns whether the record was changed.
    bool ClearFieldPicture(const PictureField& place);
    /// Opens a temporary copy, which is deleted when another picture is shown.
    void OpenFieldPicture();

private:
    bool Store(const PictureField& place, const QByteArray& data);

    PictureBox* const picPicture;
    PictureBox::Fit m_fit = PictureBox::Fit::OwnSize;
    QByteArray m_data;
    std::unique_ptr<QTemporaryFile> m_file;
};

/// Writes a picture into a new file of the data folder, which is deleted with the returned object.
/// Throws when it can't be written whole.
std::unique_ptr<QTemporaryFile> SaveBlobToFile(const QByteArray& data);

/// Shows the menu that sets where and how the pictures of a table are chosen.
void ShowPictureChooserMenu(const QString& table, QWidget& button);
