# Most of a file's compile time goes into the headers of Qt and the standard library, so these are
# compiled once. Headers of the project stay out: changing one would rebuild everything.

set(core_headers
    <QDateTime> <QDir> <QFile> <QHash> <QMap> <QObject> <QRegularExpression> <QStringList>
    <QVariant> <algorithm> <functional> <map> <memory> <optional> <ranges> <vector>)
set(widgets_headers
    ${core_headers} <QApplication> <QBoxLayout> <QComboBox> <QKeyEvent> <QLabel> <QLineEdit>
    <QMenu> <QMessageBox> <QPainter> <QPointer> <QPushButton> <QTableView> <QTimer> <QToolBar>)

function(add_precompiled_headers name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "HEADERS;LIBRARIES")
  set(source ${CMAKE_BINARY_DIR}/precompiled.cpp)
  file(CONFIGURE OUTPUT ${source} CONTENT "")
  add_library(precompiled-${name} OBJECT EXCLUDE_FROM_ALL ${source})
  set_target_properties(precompiled-${name} PROPERTIES AUTOMOC OFF)
  target_link_libraries(precompiled-${name} PRIVATE ${arg_LIBRARIES})
  target_precompile_headers(precompiled-${name} PRIVATE ${arg_HEADERS})
endfunction()

function(use_precompiled_headers target name)
  target_precompile_headers(${target} REUSE_FROM precompiled-${name})
endfunction()

add_precompiled_headers(core HEADERS ${core_headers} LIBRARIES Qt6::Core)
add_precompiled_headers(gui HEADERS ${core_headers} LIBRARIES Qt6::Gui)
add_precompiled_headers(widgets HEADERS ${widgets_headers} LIBRARIES Qt6::Widgets)
