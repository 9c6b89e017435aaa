#include "ui/boxes/printdialog.h"

#include "util/files/fileerror.h"
#include "util/files/outputfile.h"
#include "util/messages.h"

#include <QLibrary>
#include <QPrintDialog>
#include <QPrinter>

using namespace Qt::StringLiterals;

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

bool TookPages(const QPrinter& printer) {
    if (!printer.outputFileName().isEmpty())
        return printer.printerState() != QPrinter::Error;
    // Qt sends the job through the same library, and drops its answer.
    constexpr int firstError = 0x0400;
    using LastError = int (*)();
    static const auto lastError = LastError(QLibrary(u"cups"_s, 2).resolve("cupsLastError"));
    const int status = lastError ? lastError() : 0;
    return status >= 0 && status < firstError;
}
