/*
 * Checks a dictionary that turns texts into 32-bit keys and back. The key comes from the text
 * alone unless its value is already taken by another text, so the tests pin actual values. GetKey
 * adds a text that is new, while FindKey only looks. Most tests use a dictionary of their own,
 * since Instance is shared by the whole program; the last one fills a single dictionary from many
 * threads.
 */
#include "kits/core/Dictionary.h"

#include "kits/fault/Fault.h"
#include "kits/fault/TestLog.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>
#include <vector>

namespace
{
// Runs during static initialisation, so Instance has to work before main and before any set order
// among source files.
const Dictionary::Key MadeBeforeMain = Dictionary::Instance().GetKey("made before main");

std::string NumberedName(int number)
{
    return "name " + std::to_string(number);
}
}

TEST(Dictionary, KeysNeverChangeBetweenRuns)
{
    Dictionary names;
    // Written out as numbers so that a change to the computation is noticed, even one that is
    // consistent within a run.
    const std::pair<const char*, uint32_t> cases[] = {
        {"", 0xBD49D10D}, {"a", 0x29EEC818}, {"on", 0xB8ED05D9}};
    for (const auto& [text, value] : cases)
    {
        EXPECT_EQ(names.GetKey(text).value, value) << text;
        EXPECT_STREQ(names.GetString({value}), text);
    }
    EXPECT_NE(names.GetKey("On"), names.GetKey("on"));
    EXPECT_STREQ(Dictionary::Instance().GetString(MadeBeforeMain), "made before main");
}

TEST(Dictionary, LookingUpMakesNoName)
{
    Dictionary names;
    Dictionary::Key found;
    EXPECT_FALSE(names.FindKey("tank", found));
    // The invalid key is no entry, so looking it up by value fails as well.
    EXPECT_FALSE(names.FindKey(Dictionary::Key::INVALID.value, found));

    const Dictionary::Key tank = names.GetKey("tank");
    ASSERT_TRUE(names.FindKey("tank", found));
    EXPECT_EQ(found, tank);
    EXPECT_TRUE(names.FindKey(tank.value, found));
    EXPECT_FALSE(Dictionary::Instance().FindKey("tank", found)); // a name space of its own

    EXPECT_STREQ(names.GetString(Dictionary::Key::INVALID), "");
    // The two interfaces differ: for an invalid key this one gives a null pointer, the class an
    // empty string.
    EXPECT_EQ(dca::GetString(dca::Key::INVALID), nullptr);
    EXPECT_STREQ(dca::GetString(dca::GetKey("moving")), "moving");
}

TEST(Dictionary, TextsWithTheSameValueGetTwoKeys)
{
    Fault::TestLog log;
    Dictionary names;
    const char* const texts[] = {"unit_74274", "unit_103141"};
    const Dictionary::Key first = names.GetKey(texts[0]);
    const Dictionary::Key second = names.GetKey(texts[1]);

    EXPECT_EQ(first.value, 0x92D37723);
    // The value is taken, so the second text gets the next one. Which text is moved thus depends
    // on the order in which they are added.
    EXPECT_EQ(second.value, first.value + 1);
    // A repeated request must compare texts and not stop at the first equal value; it also adds no
    // second log entry.
    EXPECT_EQ(names.GetKey(texts[1]), second);
    EXPECT_STREQ(names.GetString(first), texts[0]);
    EXPECT_STREQ(names.GetString(second), texts[1]);
    EXPECT_EQ(log.Count(dbChannel("INV")), 1);
}

TEST(Dictionary, ThreadsAgreeOnNamesTheyAllMake)
{
    constexpr int Threads = 8;
    constexpr int Names = 10000;
    Dictionary names;
    // Sized beforehand, so that each thread writes only to its own row and needs no lock.
    std::vector<std::vector<Dictionary::Key>> keys(Threads, std::vector<Dictionary::Key>(Names));
    std::vector<std::thread> threads;
    for (int t = 0; t < Threads; ++t)
    {
        threads.emplace_back([&, t] {
            for (int i = 0; i < Names; ++i)
            {
                // Threads from opposite ends add different names at first and later meet names the
                // others have made.
                const int number = t % 2 ? i : Names - 1 - i; // half of them from the other end
                const Dictionary::Key key = names.GetKey(NumberedName(number));
                keys[t][number] = key;
                if (names.GetString(key) != NumberedName(number))
                {
                    ADD_FAILURE() << "lost " << number;
                }
            }
        });
    }
    for (std::thread& thread : threads)
    {
        thread.join();
    }
    for (int t = 1; t < Threads; ++t)
    {
        EXPECT_EQ(keys[t], keys[0]);
    }
}
