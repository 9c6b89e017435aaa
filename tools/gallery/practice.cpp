/*
 * Makes sample material in a given folder: a database with one table of 200 rows, and a picture of
 * two curved rows of rounded blocks. All values are computed from loop counters, so repeated runs
 * give the same content. The database stays open on the caller's connection.
 */
#include "data/connection.h"
#include "data/dbfile.h"
#include "gallery.h"

#include <QImage>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

const QStringList surnames = {
    u"Абрамова"_s, u"Ёлкина"_s,  u"Ильина"_s,         u"Константинопольская"_s,
    u"Миронова"_s, u"Петрова"_s, u"Рождественская"_s, u"Яшина"_s};
const QStringList names = {u"Анна Павловна"_s, u"Вера Игоревна"_s, u"Мария Александровна"_s,
                           u"Ольга Сергеевна"_s, u"Татьяна Львовна"_s};
const QStringList towns = {u"Бежецк"_s, u"Вышний Волочёк"_s, u"Ржев"_s, u"Тверь"_s, u"Торжок"_s};

}  // namespace

void MakePractice(Connection& database, const QString& folder) {
    const QString path = folder + u"/gallery.db"_s;
    DbFile::Create(path);
    database.Open(path);
    Transaction whole(database);
    database.Execute(
        u"CREATE TABLE tblMain (ID AutoIncrement PRIMARY KEY, FIO TEXT(100), City TEXT(50), "
        u"Born DATETIME, Debt DOUBLE, Active YESNO)"_s);
    for (int i = 0; i < 200; ++i) {
        // Remainders spread the values: i = 4 gives surname 4, name 28 % 5 = 3, town 12 % 5 = 2,
        // the date 5/5/1944, debt 1000 and Active -1. Days stop at 28 so that they fit February
        // too. Names and towns both depend on i % 5, so a town has 40 rows but eight different
        // full names.
        database.Execute(
            u"INSERT INTO tblMain (FIO, City, Born, Debt, Active) "
            u"VALUES ('%1 %2', '%3', #%4/%5/%6#, %7, %8)"_s
                .arg(surnames[i % surnames.size()], names[i * 7 % names.size()],
                     towns[i * 3 % towns.size()])
                .arg(1 + i % 12)
                .arg(1 + i % 28)
                .arg(1940 + i % 70)
                .arg(i % 4 ? 0 : i * 250)
                .arg(i % 5 ? -1 : 0));
    }
    whole.Commit();
}

QString MakePicture(const QString& folder) {
    QImage image(480, 240, QImage::Format_RGB32);
    image.fill(QColor(18, 24, 32));
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    for (int tooth = 0; tooth < 16; ++tooth) {
        // A parabola, 0 for teeth 7 and 8 and 28 for teeth 0 and 15. The upper row thus sinks from
        // y 50 to 78 at its ends, and the lower one rises from 130 to 121.
        const int curve = (tooth - 8) * (tooth - 7) / 2;
        for (const int y : {50 + curve, 130 - curve / 3}) {
            painter.setBrush(QColor(150 + tooth % 3 * 20, 170, 190));
            painter.drawRoundedRect(20 + tooth * 28, y, 22, 62, 9, 14);
        }
    }
    painter.end();
    const QString path = folder + u"/снимок.png"_s;
    image.save(path);
    return path;
}
