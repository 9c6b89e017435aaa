#pragma once

#include <QStringList>

#include <functional>
#include <initializer_list>

class AppWindow;
class ComboBox;
class QBoxLayout;
class QCheckBox;
class QDialogButtonBox;
class QLabel;
class QPushButton;
class QWidget;

// These create the usual parts of dialogs.

/// Returns the label of a control, named after it. The control gets the same tool tip.
QLabel* LabelFor(QWidget* control, const QString& text, const QString& tip = {});
/// Returns the label of an input that must be filled: bold, in the colour of required fields.
QLabel* MainLabelFor(QWidget* control, const QString& text, const QString& tip = {});
/// Returns a label that looks like a link and calls `open` with the place below it on the screen.
QLabel* LinkLabel(const char* name, const QString& text, const std::function<void(QPoint)>& open);
QCheckBox* MakeCheckBox(const char* name, const QString& text, const QString& tip = {});
/// Returns a square button with a picture in place of a text.
QPushButton* MakePictureButton(const char* name, const QString& iconKey, const QString& tip);

/// The row of buttons at the bottom of a dialog.
struct DialogButtons {
    QDialogButtonBox* box;
    QPushButton* ok;
    QPushButton* cancel;

    /// Adds the button "cmdApply" and returns it.
    QPushButton* AddApply() const;
};
/// Returns the buttons "cmdOK" and "cmdCancel". The latter, and Esc with it, unloads the window.
DialogButtons MakeOkAndCancel(AppWindow& window);

/// Returns a layout with the control below its heading. `aside` is placed at the right end of the
/// heading.
QBoxLayout* Headed(QWidget* heading, QWidget* control, QWidget* aside = nullptr);

/// Sets a tool tip that is wrapped instead of running across the screen.
void SetTip(QWidget* control, const QString& tip);
void SetBold(QWidget* control, bool bold = true);
/// Gives an input a light yellow background, which warns that changing it alters the table itself.
void MarkAsStructural(QWidget* control, bool marked = true);
void SetEnabled(std::initializer_list<QWidget*> controls, bool enabled);
/// Replaces the items of an editable combo box and keeps its text. The list becomes wide enough for
/// them.
void Offer(ComboBox* box, const QStringList& items);
