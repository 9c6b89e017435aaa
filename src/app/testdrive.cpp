/*
 * Starts a half-second timer whose context is the main window, so nothing runs if that window is
 * destroyed first.
 */
#include "app/testdrive.h"

#include "app/frmmain.h"
#include "util/files/outputfile.h"

#include <QTimer>

void DriveForTest() {
    const QString picture = qEnvironmentVariable("ORLANDA_TEST");
    if (picture.isEmpty())
        return;
    // The events of the start run first.
    QTimer::singleShot(500, &MainWindow(), [picture] {
        MainWindow().grab().save(OutputFile::Own(picture).Path());
        MainWindow().close();
    });
}
