/*
 * Checks texts that are stored as an id with arguments and become words only when somebody reads
 * them, in the language set at that moment. Make builds such a text, possibly with others inside
 * it, and Read turns it into a LocString and tells whether it was whole. The fixture supplies a
 * small English and a small German file, and the tests switch between them with Setup. The last
 * test feeds Read with input that is damaged or grows without bound.
 */
#include "kits/phrase/LateText.h"

#include <gtest/gtest.h>

#include "kits/fault/TestLog.h"
#include "kits/fault/Utf.h"
#include "tests/kits/vault/TempFolder.h"
#include "tests/support/Mutator.h"

namespace
{
struct Read
{
    std::string text;
    bool isWhole;

    bool operator==(const Read&) const = default;
};

Read ReadLate(std::u16string_view late)
{
    LocString text;
    const bool isWhole = LateText::Read(late, text);
    return {Fault::ToNarrow(text.str()), isWhole};
}

class LateTexts : public testing::Test
{
protected:
    LateTexts()
    {
        // Text 6 has its places in the opposite order in German, which shows that arguments go by
        // number and not by position. Text 7 uses its argument twice, so each nesting doubles the
        // length.
        mFiles.Write("text/english/all.txt", "5 Day\n6 %1WHO% holds %2PLACE%\n7 %1A%%1A%\n");
        mFiles.Write("text/german/all.txt", "5 Tag\n6 %2PLACE% gehört %1WHO%\n");
        Localizer::Setup("english");
    }
    ~LateTexts() override { Localizer::Shutdown(); }

    Fault::TestLog mLog;
    TempFolder mFiles;
    // Must stay below mFiles, whose path it takes when it is initialised.
    TempAlias mData{"data", "test", mFiles.path};
};
}

TEST_F(LateTexts, AreReadInTheLanguageOfTheirReader)
{
    const std::u16string day = LateText::Make(5), held = LateText::Make(6, {u"Anton", day}),
                         joined = u"1. " + held + u", 2. " + day;
    // The late texts are made once, under English, and read under both languages. Without any
    // arguments the places stay visible and the text counts as whole; with too few, the gap is
    // empty and it doesn't. Text 9 is in neither file, so its number and arguments appear instead.
    const std::tuple<std::u16string, Read, Read> cases[] = {
        {day, {"Day", true}, {"Tag", true}},
        {u"$5", {"Day", true}, {"Tag", true}},
        {u"Day", {"Day", true}, {"Day", true}},
        {held, {"Anton holds Day", true}, {"Tag gehört Anton", true}},
        {joined, {"1. Anton holds Day, 2. Day", true}, {"1. Tag gehört Anton, 2. Tag", true}},
        {LateText::Make(6), {"%1WHO% holds %2PLACE%", true}, {"%2PLACE% gehört %1WHO%", true}},
        {LateText::Make(6, {u"Anton"}), {"Anton holds ", false}, {" gehört Anton", false}},
        {LateText::Make(9, {u"a", u"b"}), {"$9 a b", false}, {"$9 a b", false}},
    };
    for (const auto& [late, english, german] : cases)
    {
        Localizer::Setup("english");
        EXPECT_EQ(ReadLate(late), english) << english.text;
        Localizer::Setup("german");
        EXPECT_EQ(ReadLate(late), german) << german.text;
    }
}

TEST_F(LateTexts, AreMadeOfTextsThatHaveAnId)
{
    const LocString english = Localizer::GetString(5), missing = Localizer::GetString(8);
    Localizer::Setup("german");
    EXPECT_EQ(LateText::Make(english), LateText::Make(Localizer::GetString(5)));
    EXPECT_EQ(LateText::Make(missing), LateText::Make(8));
    EXPECT_EQ(LateText::Make(LocString(u"Anton")), u"Anton");
    EXPECT_TRUE(LateText::Make(LocString()).empty());
}

// Scripts may cut them, and a map's script may be anybody's.
TEST_F(LateTexts, ThatAreDamagedOrEndlessComeToAnEnd)
{
    std::u16string doubled = u"ab";
    for (int i = 0; i < 90; ++i)
    {
        // Only the wrapping grows here. Written out, 90 doublings of two letters would be 2^91
        // letters, so Read has to give up early.
        doubled = LateText::Make(7, {doubled});
    }
    LocString text;
    EXPECT_FALSE(LateText::Read(doubled, text));
    EXPECT_LE(text.size(), 10'000u);

    std::u16string many;
    for (int i = 0; i < 3000; ++i)
    {
        many += LateText::Make(6).str().substr(0, 2) + u'\x1F'; // each within the one before
    }
    EXPECT_FALSE(LateText::Read(many, text));

    Mutator mutator;
    const std::string sample = Fault::ToNarrow(LateText::Make(6, {u"Anton", LateText::Make(5)}).str());
    for (int round = 0; round < Mutator::Rounds(2000); ++round)
    {
        // The result is ignored, since a mutated text may still be whole. Only the length is
        // bounded.
        LateText::Read(Fault::ToWide(mutator.MutateText(sample)), text);
        EXPECT_LE(text.size(), 100'000u);
    }
}
