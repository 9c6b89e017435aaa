#pragma once

#include <QWidget>

class MemoBox;

/// What an administrator wants the users of a table to know, beside the filters.
class GridTip : public QWidget {
    Q_OBJECT

public:
    explicit GridTip(QWidget* parent = nullptr);

    QString Text() const;
    void SetText(const QString& text);

Q_SIGNALS:
    /// The user has closed it.
    void Closed();

private:
    MemoBox* txtGridTip;
};
