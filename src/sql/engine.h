#pragma once

#include <QStringView>

/// The kind of database. `EngineName` returns the name that settings and connection strings use.
enum class Engine { File, SqlServer };

inline constexpr QStringView EngineName(Engine engine) {
    return engine == Engine::SqlServer ? u"MS SQL" : u"MS Access";
}
