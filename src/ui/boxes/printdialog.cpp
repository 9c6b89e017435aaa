#include "ui/boxes/printdialog.h"

#include "util/files/fileerror.h"
#include "util/files/outputfile.h"
#include "util/messages.h"

#include <QPrintDialog>
#include <QPrinter>

bool ChoosePrinter(QPrinter& printer, QWidget* window) {
    if (QPrintDialog(&printer, window).exec() != QDialog::Accepted)
        return false;
    if (printer.outputFileName().isEmpty())
        return true;
    try {
        // The dialog has asked already whether to replace the file.
        printer.setOutputFileName(OutputFile::Own(printer.outputFileName()).Path());
        return true;
    } catch (const FileError& error) {
        Messages::Installed().ShowMessage(error.Text(), Messages::Icon::Warning);
        return false;
    }
}
