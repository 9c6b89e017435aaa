#pragma once

#include <QStringView>

/// What a database runs on. Settings and connection strings know the engines by these names.
enum class Engine { File, SqlServer };

inline constexpr QStringView EngineName(Engine engine) {
    return engine == Engine::SqlServer ? u"MS SQL" : u"MS Access";
}
