#pragma once

#include <QPlainTextEdit>
#include <QTextOption>

/// Returns how to break the lines of a text. Qt looks for the end of a word anew on every line,
/// which takes minutes in a huge one.
QTextOption::WrapMode WrapModeFor(const QString& text);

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
