/*
 * Checks which other box a choice made in the patient box would be copied to, going by captions.
 * Each case puts one box behind two fixed ones and turns the answer of FindNamesakes into a word:
 * fills, overwrites, or a dash for none.
 */
#include "grid/boxes/callingform.h"

#include "util/values/adotype.h"
#include "util/values_print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(Namesakes, AreWhatTheUserWouldTypeAgain) {
    // Stands for the chosen record: it offers Ржев under any caption but Другое, where it has
    // nothing to give.
    const auto chosen = [](const QString& caption) -> std::optional<QString> {
        return caption == u"Другое" ? std::nullopt : std::optional(u"Ржев"_s);
    };
    // Bears the matching caption but stands ahead of the patient box; the cases with a dash would
    // fail if it were found.
    const FieldBox before{.dataField = u"Region"_s, .caption = u"Город"_s};
    const FieldBox patient{.dataField = u"PatientID"_s, .caption = u"Пациент"_s};
    // A zero counts as empty and is filled, Тверь is overwritten, and an equal Ржев needs no copy.
    // CityCalc is passed over without a foreign key, but with PatientID as its key it is filled
    // even though it holds Тверь.
    const struct {
        FieldBox box;
        QString copied;
    } cases[] = {
        {{.dataField = u"City"_s, .caption = u"Город"_s}, u"fills"_s},
        {{.dataField = u"City"_s, .caption = u"Город"_s, .value = 0}, u"fills"_s},
        {{.dataField = u"City"_s, .caption = u"Город"_s, .value = u"Тверь"_s}, u"overwrites"_s},
        {{.dataField = u"City"_s, .caption = u"Город"_s, .value = u"Ржев"_s}, u"-"_s},
        {{.dataField = u"City"_s, .caption = u"Другое"_s}, u"-"_s},
        {{.dataField = u"City"_s, .caption = u"Город"_s, .enabled = false}, u"-"_s},
        {{.dataField = u"City"_s, .caption = u"Город"_s, .type = Ado::Boolean}, u"-"_s},
        {{.dataField = u"AddTime"_s, .caption = u"Город"_s}, u"-"_s},
        {{.dataField = u"CityCalc"_s, .caption = u"Город"_s}, u"-"_s},
        {{.dataField = u"CityCalc"_s,
          .caption = u"Город"_s,
          .value = u"Тверь"_s,
          .foreignKey = u"PatientID"_s},
         u"fills"_s},
    };
    for (const auto& [box, copied] : cases) {
        const QList<Namesake> found =
            FindNamesakes({before, patient, box}, patient.dataField, chosen);
        const QString result = found.isEmpty()            ? u"-"_s
                               : found.first().overwrites ? u"overwrites"_s
                                                          : u"fills"_s;
        EXPECT_EQ(result, copied) << box.dataField.toStdString() << " "
                                  << box.value.toString().toStdString();
        EXPECT_LE(found.size(), 1);
    }
}
