#pragma once

#include <QPlainTextEdit>

/// A text box with several lines. `Text` and `SetText` use CR LF, as stored texts do, while Qt uses
/// LF. The Tab key moves to the next control.
class MemoBox : public QPlainTextEdit {
    Q_OBJECT
    Q_PROPERTY(QString Text READ Text WRITE SetText USER true)

public:
    explicit MemoBox(QWidget* parent = nullptr);

    QString Text() const;
    void SetText(const QString& text);
};
