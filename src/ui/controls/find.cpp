/*
 * Finds the named controls of a window and gives each a kind that is independent of its exact C++
 * class. Controls walks the focus chain, and the other searches build on its result: InputControls
 * narrows it by kind and name, and FindControlByDataField takes the first control whose DataField
 * property matches. KindOf translates class names through one table.
 */
#include "ui/controls/find.h"

#include "util/text/patterns.h"

#include <QMetaObject>
#include <QTabBar>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr char fieldProperty[] = "DataField";

struct ClassKind {
    QLatin1StringView className;
    QLatin1StringView kind;
};
// Several classes can share a kind, but each class name occurs once, so the order of the rows does
// not matter.
constexpr ClassKind kinds[] = {
    {"QLineEdit"_L1, "TextBox"_L1},         {"QPlainTextEdit"_L1, "TextBox"_L1},
    {"QTextEdit"_L1, "TextBox"_L1},         {"QComboBox"_L1, "ComboBox"_L1},
    {"QListWidget"_L1, "ListBox"_L1},       {"QCheckBox"_L1, "CheckBox"_L1},
    {"QRadioButton"_L1, "OptionButton"_L1}, {"QPushButton"_L1, "CommandButton"_L1},
    {"QToolButton"_L1, "CommandButton"_L1}, {"QLabel"_L1, "Label"_L1},
    {"QGroupBox"_L1, "Frame"_L1},           {"DatePicker"_L1, "DTPicker"_L1},
    {"QProgressBar"_L1, "ProgressBar"_L1},  {"QToolBar"_L1, "Toolbar"_L1},
    {"QStatusBar"_L1, "StatusBar"_L1},      {"GridControl"_L1, "GridControl"_L1},
    {"GridColumn"_L1, "Column"_L1},
};

template <class Condition>
QWidget* FindControl(const QWidget& window, Condition condition) {
    const QList<QWidget*> controls = Controls(window);
    const auto found = std::find_if(controls.begin(), controls.end(), condition);
    return found == controls.end() ? nullptr : *found;
}

}  // namespace

QString KindOf(const QObject& object) {
    // The search goes from the object's own class up through its bases, and the nearest listed one
    // decides. ListBox is not in the table, but its base QListWidget is, so its kind is "ListBox".
    for (const QMetaObject* type = object.metaObject(); type; type = type->superClass()) {
        const QLatin1StringView name(type->className());
        const auto found =
            std::find_if(std::begin(kinds), std::end(kinds),
                         [&](const ClassKind& kind) { return kind.className == name; });
        if (found != std::end(kinds))
            return found->kind;
    }
    return QString::fromLatin1(object.metaObject()->className());
}

QList<QWidget*> Controls(const QWidget& window, const QStringList& kinds) {
    QList<QWidget*> controls;
    // The focus chain contains every widget. Its order does not change when a widget is raised,
    // while that of the parent's children does.
    for (QWidget* widget = window.nextInFocusChain(); widget && widget != &window;
         widget = widget->nextInFocusChain()) {
        // Qt gives names to some parts of its own controls.
        const QString name = widget->objectName();
        const bool isPart = name.isEmpty() || name.startsWith("qt_"_L1) ||
                            qobject_cast<QTabBar*>(widget->parentWidget());
        // The chain is a ring through the whole top-level window. If `window` is only a part of
        // that, the walk also meets widgets outside it, and these are passed over.
        if (!isPart && window.isAncestorOf(widget) &&
            (kinds.isEmpty() || kinds.contains(KindOf(*widget))))
            controls += widget;
    }
    return controls;
}

QList<QWidget*> InputControls(const QWidget& window) {
    QList<QWidget*> controls =
        Controls(window, {u"TextBox"_s, u"ComboBox"_s, u"CheckBox"_s, u"ListBox"_s,
                          u"OptionButton"_s, u"GridControl"_s});
    controls.removeIf([](const QWidget* control) {
        return IsLikeAny(control->objectName(), true, {u"txtTip"_s, u"txtCap[A-Z]*"_s});
    });
    return controls;
}

QString DataField(const QObject& control) {
    // A control without the property gives an invalid QVariant, which becomes an empty string.
    return control.property(fieldProperty).toString();
}

void SetDataField(QObject& control, const QString& field) {
    // The class need not declare the property, since Qt then adds it to the object as a dynamic
    // one.
    control.setProperty(fieldProperty, field);
}

QWidget* FindControlByDataField(const QWidget& window, const QString& field) {
    // A control without a field reads as empty too, so an empty field would match the first of
    // those.
    if (field.isEmpty())
        return nullptr;
    return FindControl(window,
                       [&](const QWidget* control) { return DataField(*control) == field; });
}
