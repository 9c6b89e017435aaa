#include "app/producttexts.h"

#include "util/product.h"
#include "util/values/clock.h"

using namespace Qt::StringLiterals;

QString ProductDescShort() {
    return u"Учет пациентов, осмотров и заключений"_s;
}

QString ProductDescFull() {
    return u"Программа ведет записи медицинской практики: пациентов, осмотры и заключения, а также "
           "любые другие таблицы, которые понадобятся. Таблицы, их поля, формы, отчеты и меню "
           "настраиваются без программирования, записи быстро находятся, фильтруются и "
           "группируются, документы создаются по шаблонам. Несколько человек могут работать с "
           "одной базой данных одновременно."_s;
}

// In 2026 the line shows "2026", in 2028 "2026–2028". A clock set to an earlier year also gives
// just "2026", never a range that runs backwards.
QString ProductCopyright() {
    constexpr int firstYear = 2026;
    const int year = Values::Today().date().year();
    const QString years =
        year > firstYear ? u"%1–%2"_s.arg(firstYear).arg(year) : QString::number(firstYear);
    return u"© %1 %2"_s.arg(years, ProductMaker.toString());
}
