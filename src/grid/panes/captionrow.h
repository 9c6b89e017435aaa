#pragma once

#include <QWidget>

class CaptionText;
class QLabel;

/// The line above the rows: which table it is, and how many of its records are shown. Texts that
/// don't fit end in "..." and are whole in their tips.
class CaptionRow : public QWidget {
    Q_OBJECT

public:
    explicit CaptionRow(QWidget* parent = nullptr);

    QString Caption() const;
    void SetCaption(const QString& caption);
    QString TypeCaption() const;
    void SetTypeCaption(const QString& caption, const QString& tip = {});
    QString Description() const;
    void SetDescription(const QString& description);
    /// "TABLE", "VIEW" or nothing; its tip names the table.
    void SetType(const QString& type, const QString& table, bool updatable);

    struct Count {
        QString text;
        QString tip = {};
        /// Invalid: as other texts.
        QColor colour = {};
    };
    QString CountText() const;
    void SetCount(const Count& count);
    void Clear();

private:
    QLabel* picTableTypeIcon;
    CaptionText* txtTableCaption;
    CaptionText* txtTableTypeCaption;
    CaptionText* txtTableDescription;
    CaptionText* txtTotalCount;
};
