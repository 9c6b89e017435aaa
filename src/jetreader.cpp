#include "data/jetfile/readerprocess.h"

#include <QCoreApplication>

/// The program starts this one to read databases in Jet's format, so that a damaged file can't
/// crash it.
int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    return ServeReader(QCoreApplication::arguments().mid(1));
}
