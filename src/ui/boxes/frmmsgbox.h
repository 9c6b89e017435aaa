#pragma once

#include "ui/windows/appwindow.h"

class QCheckBox;
class QPlainTextEdit;

/// Shows a long message, a text that the user can edit, or a question that he can switch off.
class frmMsgBox : public AppWindow {
    Q_OBJECT

public:
    struct Options {
        QString caption;
        QString message;
        int width = 5745;  ///< In twips.
        int height = 2895;
        bool keepSizeAndPosition = false;  ///< They are stored under the caption.
        /// If set, Enter inserts a line break and Esc does not close the window.
        bool showCancelButton = false;
        bool showDefaultButton = false;  ///< The button inserts `defaultText`.
        bool showClearButton = false;
        QString defaultText = {};
        /// Shows the buttons OK and Cancel below a text that can't be edited.
        bool question = false;
        bool showCheckBox = false;  ///< "Больше не спрашивать"
        QString messageFont = {};
    };
    struct Answer {
        bool ok = false;
        bool dontAskAgain = false;
        QString text;  ///< The edited text with CR LF, or the message when the user cancelled.
    };
    static Answer FormOpen(const Options& options);

protected:
    void Unloading() override;

private:
    explicit frmMsgBox(const Options& options);
    QWidget* MakeText();
    QWidget* MakeQuestion();
    QLayout* MakeButtons();
    QString Text() const;

    const Options m_options;
    QPlainTextEdit* txtMessage = nullptr;  ///< Null in a question.
    QCheckBox* chkCheckBox = nullptr;
};
