#pragma once

#include "ui/windows/appwindow.h"

class QCheckBox;
class QPlainTextEdit;

/// A message that may be long, a text to be edited, or a question that can be switched off.
class frmMsgBox : public AppWindow {
    Q_OBJECT

public:
    struct Options {
        QString caption;
        QString message;
        int width = 5745;  ///< Twips.
        int height = 2895;
        bool keepSizeAndPosition = false;  ///< Remembered under the caption.
        /// With it Enter starts a new line and Esc closes nothing.
        bool showCancelButton = false;
        bool showDefaultButton = false;  ///< Puts the default text in.
        bool showClearButton = false;
        QString defaultText = {};
        /// OK and Cancel under a text that can't be edited.
        bool question = false;
        bool showCheckBox = false;  ///< "Больше не спрашивать"
        QString messageFont = {};
    };
    struct Answer {
        bool ok = false;
        bool dontAskAgain = false;
        QString text;  ///< As edited, with CR LF; the message itself when cancelled.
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
    QPlainTextEdit* txtMessage = nullptr;  ///< Not in a question.
    QCheckBox* chkCheckBox = nullptr;
};
