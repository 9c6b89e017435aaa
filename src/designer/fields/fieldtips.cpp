/*
 * Builds the tips that explain formats, input masks, formulas and joins in the field dialog. Three
 * of them are text; the fourth is a picture that is painted on request, so it follows the palette
 * and the pixel ratio of the moment. The two tables in it come from one drawing function, which
 * returns the cell of the key so that a line can connect the keys.
 */
#include "designer/fields/fieldtips.h"

#include <QApplication>
#include <QPainter>
#include <QToolTip>

using namespace Qt::StringLiterals;

namespace {

constexpr int rowHeight = 24;
constexpr int tableWidth = 170;

/// Draws a heading and three fields, of which the one in `keyRow` is marked. Returns that cell.
QRect DrawTable(QPainter& painter, QPoint corner, const QStringList& rows, int keyRow) {
    // Row 0 is the heading. The key row is tested first, so its highlight wins over the other
    // colours. The returned cell has the same geometry as the drawn one, which lets the caller
    // attach the line to it.
    const QPalette palette = QApplication::palette();
    const auto cellOf = [&](int row) {
        return QRect(corner + QPoint(0, row * rowHeight), QSize(tableWidth, rowHeight));
    };
    for (int row = 0; row < rows.size(); ++row) {
        painter.setPen(palette.color(QPalette::Dark));
        painter.setBrush(row == keyRow ? palette.highlight()
                         : row == 0    ? palette.button()
                                       : palette.base());
        painter.drawRect(cellOf(row));
        painter.setPen(palette.color(row == keyRow ? QPalette::HighlightedText : QPalette::Text));
        painter.drawText(cellOf(row).adjusted(6, 0, 0, 0), Qt::AlignVCenter, rows[row]);
    }
    return cellOf(keyRow);
}

QPixmap JoinPicture() {
    const QRect all(0, 0, 410, 190);
    // The picture has more real pixels on a dense screen: at a ratio of 2 it is 820 by 380. Once
    // the ratio is set, the painter still works in the 410 by 190 coordinates used below.
    QPixmap picture(all.size() * qApp->devicePixelRatio());
    picture.setDevicePixelRatio(qApp->devicePixelRatio());
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    // The key is in row 3, whose cell starts at 4 + 3 * 24 = 76 and ends at 99. The explanation
    // below therefore starts at 99 + 12 = 111. A further row would push it down and leave it less
    // room.
    const QRect from = DrawTable(
        painter, {0, 4}, {u"Эта таблица"_s, u"ID"_s, u"ClientNameCalc"_s, u"ClientID"_s}, 3);
    const QRect to = DrawTable(painter, {all.right() - tableWidth, 4},
                               {u"Другая таблица"_s, u"ID"_s, u"ClientName"_s, u"Phone"_s}, 1);
    // Smoothing is switched on after the tables are drawn, so it affects the slanting line but not
    // the straight borders.
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(QApplication::palette().highlight(), 2));
    painter.drawLine(from.right(), from.center().y(), to.left(), to.center().y());
    // The background is transparent, so the text takes the colour that is meant for tool tips.
    painter.setPen(QToolTip::palette().color(QPalette::ToolTipText));
    painter.drawText(
        all.adjusted(0, from.bottom() + 12, 0, 0), Qt::TextWordWrap,
        u"Поле внешнего ключа ClientID хранит ключ ID записи другой таблицы. По этой связи ее поле ClientName выводится в этой таблице как ClientNameCalc."_s);
    return picture;
}

}  // namespace

Tip FormatTip(QPoint place) {
    // Tabs line up the second column: short samples are followed by two, longer ones by one. A
    // changed sample may need another number of tabs.
    const QStringList lines = {
        u"••• Форматы числовых полей •••"_s,
        u"Основной\t\t3 456,79"_s,
        u"Денежный\t\t3 456,79р."_s,
        u"Процентный\t123,00%  (данные умножаются на 100)"_s,
        u"###,###0.000\t3 456,123 (три знака после запятой)"_s,
        u"••• Форматы полей даты и времени •••"_s,
        u"dd.MM.yyyy\t\t31.12.2007"_s,
        u"dd.MM.yyyy HH:mm\t31.12.2007 23:59"_s,
        u"dd.MM.yyyy, ddd\t31.12.2007, Пн"_s,
        u"dd.MM.yyyy, dddd\t31.12.2007, понедельник"_s,
        u"HH:mm\t\t23:59"_s,
        u"HH:mm:ss\t\t23:59:59"_s,
        u"dd.MM.yy\t\t31.12.07 (не рекомендуется: век неясен)"_s,
    };
    return {.place = place,
            .text = lines.join(u"\r\n"),
            .header = u"ПРИМЕРЫ ФОРМАТОВ ПОЛЕЙ"_s,
            .size = {520, 330}};
}

Tip EditMaskTip(QPoint place) {
    // An empty entry becomes a blank line. The doubled backslash shows as a single one.
    const QStringList lines = {
        u"#      Вводится цифра"_s,
        u"?      Вводится любой символ"_s,
        u"\\      Следующий спецсимвол рассматривается как символ"_s,
        u"Остальные знаки подставляются сами: их можно не вводить."_s,
        {},
        u"Проверяет, но ничего не подставляет маска со знаками:"_s,
        u"*      Любое количество символов или цифр"_s,
        u"[  ]   Диапазон символов или вне диапазона [!  ]"_s,
        {},
        u"Примеры:"_s,
        u"(###) ###-##-##"_s,
        u"ПФР ###-###-###-##"_s,
        u"[А-Я][а-я][а-я]*"_s,
    };
    return {.place = place,
            .text = lines.join(u"\r\n"),
            .header = u"СИНТАКСИС МАСОК ВВОДА"_s,
            .size = {460, 330}};
}

Tip FieldFormulaTip(QPoint place) {
    // The place and the examples come from the shared formula tip; the heading, footer and size
    // are replaced for fields.
    Tip tip = FormulaExamples(place);
    tip.header = u"ПРИМЕРЫ ФОРМУЛ ВЫЧИСЛЯЕМЫХ ПОЛЕЙ"_s;
    tip.footer = u"Поля пишут их внутренними именами, дроби — с точкой: Price * 0.9"_s;
    tip.size = {520, 330};
    return tip;
}

Tip JoinTip(QPoint place) {
    return {
        .place = place, .header = u"ДОБАВЛЕНИЕ ПОЛЯ ИЗ ДРУГОЙ ТАБЛИЦЫ"_s, .picture = JoinPicture()};
}
