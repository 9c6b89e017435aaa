#pragma once

#include <QWidget>

class CaptionText;
class QLabel;

/// The line above the rows, which names the table and counts its records. A text that doesn't fit
/// is cut with "..." and shown in full in its tool tip.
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
    /// Shows the icon for `type` ("TABLE", "VIEW", or empty for none), puts the internal name
    /// `table` into the caption's tool tip, and adds a note when the table is not updatable.
    void SetType(const QString& type, const QString& table, bool updatable);

    struct Count {
        QString text;
        QString tip = {};
        /// An invalid colour means the usual text colour.
        QColor colour = {};
    };
    void SetCount(const Count& count);
    void Clear();

private:
    QLabel* picTableTypeIcon;
    CaptionText* txtTableCaption;
    CaptionText* txtTableTypeCaption;
    CaptionText* txtTableDescription;
    CaptionText* txtTotalCount;
};
