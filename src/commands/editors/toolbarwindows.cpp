#include "commands/editors/toolbarwindows.h"

#include "commands/editors/frmtoolbar.h"
#include "ui/boxes/inputbox.h"

using namespace Qt::StringLiterals;

namespace {

QString Ask(int step, const QString& question, const QStringList& examples) {
    return InputBox({.prompt = question + u"\n\nПРИМЕРЫ:\n"_s + examples.join(u'\n'),
                     .title = u"Пользовательская кнопка (шаг %1 из 3)"_s.arg(step)})
        .trimmed();
}

void AddButton(const GridWindowCall& call) {
    ToolbarButtonRecord button{.key = {}, .command = u"OpenFile"_s};
    button.toolTipText = Ask(1, u"Введите наименование кнопки\n(всплывающую подсказку)"_s,
                             {u"Блокнот"_s, u"Калькулятор"_s, u"Запуск системы ..."_s});
    if (button.toolTipText.isEmpty())
        return;
    button.parameter = Ask(2, u"Введите путь к исполняемому файлу\n(командную строку)"_s,
                           {u"/usr/bin/gedit"_s, u"/mnt/server/Documents/Contract.doc"_s,
                            u"MyScript.sh /[qdfMain].[ID]"_s});
    if (button.parameter.isEmpty())
        return;
    button.image =
        Ask(3, u"Введите путь к файлу-иконке ICO"_s, {u"test.ico"_s, u"/home/registry/test.ico"_s});
    frmToolbar::FormOpen(call.owner, button);
}

}  // namespace

QList<GridWindow> ToolbarWindows() {
    return {
        {u"AddButton"_s, AddButton},
        {u"ToolbarSetting"_s, [](const GridWindowCall& call) { frmToolbar::FormOpen(call.owner); }},
    };
}
