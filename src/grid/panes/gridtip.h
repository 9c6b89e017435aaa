#pragma once

#include <QWidget>

class MemoBox;

/// A read-only box beside the filters that shows the administrator's note about the table.
class GridTip : public QWidget {
    Q_OBJECT

public:
    explicit GridTip(QWidget* parent = nullptr);

    QString Text() const;
    void SetText(const QString& text);

Q_SIGNALS:
    /// Emitted when the user clicks the close button. The owner hides the box.
    void Closed();

private:
    MemoBox* txtGridTip;
};
