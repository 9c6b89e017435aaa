#include "ui/controls/namebox.h"

#include "util/text/listedtexts.h"

#include <QCompleter>
#include <QKeyEvent>
#include <QLineEdit>

NameBox::NameBox(QWidget* parent) : ComboBox(Editable, parent) {
    auto* completer = new QCompleter(model(), this);
    completer->setCompletionMode(QCompleter::InlineCompletion);
    completer->setCaseSensitivity(Qt::CaseInsensitive);
    setCompleter(completer);
    connect(lineEdit(), &QLineEdit::editingFinished, this, [this] {
        if (const QString item = Item(); item != Text())
            Show(item);
    });
}

void NameBox::keyPressEvent(QKeyEvent* event) {
    // Enter would only accept a proposed ending, and not reach the OK button.
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        lineEdit()->deselect();
    ComboBox::keyPressEvent(event);
}

QString NameBox::FindItem(const QString& text) const {
    QStringList items;
    for (const ListEntry& entry : Entries())
        items += entry.text;
    return FindNamedItem(items, text);
}

QString NameBox::Item() const {
    const QString item = FindItem(Text());
    return item.isEmpty() ? Text() : item;
}

QString NameBox::Name() const {
    const QString item = FindItem(Text());
    return item.isEmpty() ? Text().trimmed() : NameInItem(item);
}

void NameBox::SetName(const QString& name) {
    const QString item = FindItem(name);
    Show(item.isEmpty() ? name : item);
}

void NameBox::Show(const QString& text) {
    // Otherwise the open list would mark the item that was chosen before.
    setCurrentIndex(findText(text, Qt::MatchExactly | Qt::MatchCaseSensitive));
    if (Text() != text)
        SetText(text);
}
