/*
 * Maps a name to its engine; all names but "MS Access" give SqlServer.
 */
#include "sql/engine.h"

Engine EngineNamed(QStringView name) {
    return name == EngineName(Engine::File) ? Engine::File : Engine::SqlServer;
}
