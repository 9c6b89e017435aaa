#include "ui/controls/namebox.h"

#include "util/text/listedtexts.h"

#include <QCompleter>
#include <QLineEdit>

NameBox::NameBox(QWidget* parent) : ComboBox(Editable, parent) {
    auto* completer = new QCompleter(model(), this);
    completer->setCompletionMode(QCompleter::InlineCompletion);
    completer->setCaseSensitivity(Qt::CaseInsensitive);
    setCompleter(completer);
    connect(lineEdit(), &QLineEdit::editingFinished, this, [this] {
        if (const QString item = Item(); item != Text())
            SetText(item);
    });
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
    SetText(item.isEmpty() ? name : item);
}
