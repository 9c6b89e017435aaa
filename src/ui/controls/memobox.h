#pragma once

#include <QPlainTextEdit>

/// A text box of many lines. It gives and takes lines parted by CR LF, as they are stored; Qt holds
/// LF. Tab leaves it.
class MemoBox : public QPlainTextEdit {
    Q_OBJECT
    Q_PROPERTY(QString Text READ Text WRITE SetText USER true)

public:
    explicit MemoBox(QWidget* parent = nullptr);

    QString Text() const;
    void SetText(const QString& text);
};
