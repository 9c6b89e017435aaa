#include "ui/boxes/frmmsgbox.h"

#include "ui/looks/fonts.h"
#include "ui/windows/formposition.h"
#include "util/text/replace.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QStyle>

using namespace Qt::StringLiterals;

frmMsgBox::Answer frmMsgBox::FormOpen(const Options& options) {
    auto* window = new frmMsgBox(options);
    const FormPositionOptions place = {
        .key = options.caption, .defaultWidth = options.width, .defaultHeight = options.height};
    if (options.keepSizeAndPosition)
        LoadFormPosition(*window, place);
    else
        CenterForm(*window, place);
    Answer answer = {.text = options.message};
    if (window->OpenModal()) {
        answer = {.ok = true,
                  .dontAskAgain = window->chkCheckBox->isChecked(),
                  .text = ReplaceLineBreaks(window->Text(), u"\r\n"_s)};
        window->Unload();
    }
    return answer;
}

frmMsgBox::frmMsgBox(const Options& options) : m_options(options) {
    setWindowTitle(options.caption);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(m_options.question ? MakeQuestion() : MakeText(), 1);
    rows->addLayout(MakeButtons());
}

QWidget* frmMsgBox::MakeText() {
    txtMessage = new QPlainTextEdit(m_options.message, this);
    txtMessage->setAccessibleName(m_options.caption);
    txtMessage->setTabChangesFocus(true);
    if (!m_options.messageFont.isEmpty())
        txtMessage->setFont(MakeFont(m_options.messageFont, 0));
    return txtMessage;
}

QWidget* frmMsgBox::MakeQuestion() {
    auto* picture = new QLabel;
    picture->setPixmap(style()->standardIcon(QStyle::SP_MessageBoxQuestion).pixmap(32, 32));
    auto* text = new QLabel(m_options.message);
    text->setTextFormat(Qt::PlainText);
    text->setWordWrap(true);
    text->setTextInteractionFlags(Qt::TextSelectableByMouse);
    auto* question = new QWidget;
    auto* columns = new QHBoxLayout(question);
    columns->addWidget(picture);
    columns->addWidget(text, 1);
    return question;
}

QLayout* frmMsgBox::MakeButtons() {
    auto* row = new QHBoxLayout;
    const auto add = [&](const QString& caption, const char* name, auto press) {
        auto* button = new QPushButton(caption);
        button->setObjectName(QLatin1StringView(name));
        connect(button, &QPushButton::clicked, this, press);
        row->addWidget(button);
        return button;
    };
    chkCheckBox = new QCheckBox(u"Больше не спрашивать"_s, this);
    chkCheckBox->setVisible(m_options.showCheckBox);
    row->addWidget(chkCheckBox);
    row->addStretch();
    QPushButton* ok = add(u"OK"_s, "cmdOK", [this] { hide(); });
    QPushButton* cancel = nullptr;
    if (m_options.question || m_options.showCancelButton)
        cancel = add(u"Отмена"_s, "cmdCancel", [this] { Unload(); });
    if (!m_options.question && m_options.showDefaultButton)
        add(u"По умолчанию"_s, "cmdDefault",
            [this] { txtMessage->setPlainText(m_options.defaultText); });
    if (!m_options.question && m_options.showClearButton)
        add(u"Очистить"_s, "cmdClear", [this] { txtMessage->clear(); });
    const bool centred = m_options.question || row->count() == 3;
    if (centred)
        row->addStretch();
    if (!m_options.showCancelButton) {
        SetDefaultButton(ok);
        SetCancelButton(cancel);
        ok->setFocus();
    }
    return row;
}

QString frmMsgBox::Text() const {
    return txtMessage ? txtMessage->toPlainText() : m_options.message;
}

void frmMsgBox::Unloading() {
    if (m_options.keepSizeAndPosition)
        SaveFormPosition(*this, {.key = m_options.caption});
}
