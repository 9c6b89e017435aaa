#include "util/files/keyedlist.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

std::string TextOf(const KeyedList<>& list) {
    return DictionaryToText(list, u"="_s, u" "_s).toStdString();
}

}  // namespace

TEST(KeyedList, TheFirstValueStaysUnlessSet) {
    KeyedList list;
    EXPECT_TRUE(list.Add(u"Ёлка"_s, u"1"_s));
    EXPECT_TRUE(list.Add(u"a"_s, u"2"_s));
    EXPECT_FALSE(list.Add(u"ёЛКА"_s, u"3"_s));
    EXPECT_EQ(TextOf(list), "Ёлка=1 a=2");
    list.Set(u"ёлка"_s, u"3"_s);
    EXPECT_EQ(TextOf(list), "Ёлка=3 a=2");
    EXPECT_EQ(list.Value(u"A"_s), u"2"_s);
    EXPECT_FALSE(list.Contains(u"Елка"_s));
    EXPECT_EQ(list.Value(u"b"_s, u"none"_s), u"none"_s);
}

TEST(KeyedList, LetterCaseCountsWhenAsked) {
    KeyedList<int> list(Qt::CaseSensitive);
    EXPECT_TRUE(list.Add(u"Имя"_s, 1));
    EXPECT_TRUE(list.Add(u"имя"_s, 2));
    EXPECT_EQ(list.Value(u"имя"_s), 2);
    EXPECT_FALSE(list.Contains(u"ИМЯ"_s));
}

TEST(KeyedList, NamesAreFoundAfterARemoval) {
    KeyedList<int> list;
    for (int i = 0; i < 5000; ++i)
        list.Add(u"Setting%1"_s.arg(i), i);
    EXPECT_TRUE(list.Remove(u"setting1"_s));
    EXPECT_FALSE(list.Remove(u"setting1"_s));
    EXPECT_TRUE(list.Add(u"Setting1"_s, -1));
    EXPECT_EQ(list.Count(), 5000);
    for (const auto& [key, value] : list)
        EXPECT_EQ(list.Value(key), value);
    EXPECT_EQ(std::prev(list.end())->value, -1) << "added last";
}

TEST(KeyedList, ATextIsMergedIntoIt) {
    const struct {
        const char *name, *text, *expected;
    } cases[] = {
        {"waves", "b|3~ c |4|5~", "a=1 b=3 c=4|5"},
        {"lines", "B|3\r\nc| 4\rd", "a=1 b=3 c= 4 d="},
        {"a comma belongs to the value", "c|Ржев, Ленина 5; 2", "a=1 b=2 c=Ржев, Ленина 5; 2"},
        {"empty", "", "a=1 b=2"},
    };
    for (const auto& c : cases) {
        KeyedList list;
        list.Add(u"a"_s, u"1"_s);
        list.Add(u"b"_s, u"2"_s);
        TextToDictionary(list, QString::fromUtf8(c.text));
        EXPECT_EQ(TextOf(list), c.expected) << c.name;
    }
}
