/*
 * Checks the text formats in which totals, colours, visibility rules, triggers, permissions and
 * form tabs are stored. The first test takes each format through writing and reading, with values
 * that contain the characters used as separators. The second adds a field to a layout of tabs and
 * compares the resulting text. Neither needs a database.
 */
#include "db/permissionrules.h"
#include "db/settings/colourrule.h"
#include "db/settings/formtabs.h"
#include "db/settings/totalslines.h"
#include "db/settings/trigger.h"
#include "db/settings/visibilityrule.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(StoredFormats, ReadBackWhatWasWritten) {
    // The second formula has a bar inside it; a reader that split at each bar would cut it in two.
    const TotalsLines totals = {{u"Сумма"_s, u"Сумма"_s}, {u"Цена"_s, u"Формула: 'a|b'"_s}};
    EXPECT_EQ(TotalsFromText(TotalsToText(totals)), totals);

    const ColourRules colours = {{u"BackColor"_s, 255, u"Город"_s, u"="_s, u"a|b"_s}};
    EXPECT_EQ(ColourRulesFromText(ColourRulesToText(colours)), colours);

    const VisibilityRules shown = {{u"Kind"_s, u"="_s, u"a~b"_s, {u"Name"_s, u"Phone"_s}}};
    EXPECT_EQ(VisibilityRulesFromText(VisibilityRulesToText(shown)), shown);

    // The first statement has a line break, quotes and 400 Cyrillic letters, so neither length nor
    // line ends may damage it. The second trigger is switched off and has no field, which must
    // also be read back.
    const Triggers triggers = {
        {.when = Trigger::When::FieldUpdate,
         .field = u"Price"_s,
         .sql = u"UPDATE tblMain\r\nSET Note = '%1' WHERE ID = <ID>"_s.arg(QString(400, u'я'))},
        {.turnOn = false, .operation = Trigger::Operation::OpenFile, .sql = u"<File>"_s}};
    EXPECT_EQ(TriggersFromText(TriggersToText(triggers)), triggers);
    EXPECT_TRUE(TriggersToText({}).isEmpty());

    // Permissions are tested the other way round, from text to rules and back to the same text.
    // The value a|b again holds a bar.
    const QString fields = u"tblMain|City|NO\rqdfMain|Phone|RO"_s;
    const QString records = u"tblMain|City|=|a|b|NO"_s;
    const PermissionRules rules = PermissionRules::FromText(fields, records);
    EXPECT_TRUE(rules.FieldRulesToText() == fields);
    EXPECT_TRUE(rules.RecordRulesToText() == records);
}

TEST(FormTabs, ANewFieldGetsATabWithoutTakingOthersOffTheirs) {
    // An empty second text means that the layout must come back unchanged. This is so without a
    // complete group, with a star that takes in the remaining fields, and when New is already
    // listed. Otherwise the field goes to the last group, whether that is empty or has names, and
    // the line separator in use is kept.
    const struct {
        QString before, after;
    } layouts[] = {
        {u"Left|120\rGroup1Fields|Name"_s, {}},
        {u"Group1Caption|А\rTop|1"_s, {}},
        {u"Group1Caption|А\rGroup1Fields|Name\rGroup2Caption|Б\rGroup2Fields|*"_s, {}},
        {u"Group1Caption|А\rGroup1Fields|Other New"_s, {}},
        {u"Group1Caption|А\rGroup1Fields|Name, City\rGroup2Caption|Б\rGroup2Fields|"_s,
         u"Group1Caption|А\rGroup1Fields|Name, City\rGroup2Caption|Б\rGroup2Fields|New"_s},
        // A name after a pattern would spoil the pattern.
        {u"Group1Caption|А~Group1Fields|*Pic~Group2Caption|Б~Group2Fields|Name"_s,
         u"Group1Caption|А~Group1Fields|*Pic~Group2Caption|Б~Group2Fields|Name New"_s},
    };
    for (const auto& [before, after] : layouts)
        EXPECT_EQ(WithFormField(before, u"New"_s), after.isEmpty() ? before : after);
}
