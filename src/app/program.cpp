/*
 * Creates the shared state on first use and returns the same object afterwards.
 */
#include "app/program.h"

Program& Program::Instance() {
    static Program program;
    return program;
}
