/*
 * Sends messages through the db functions and compares what registered handlers received with what
 * Fault::TestLog recorded; further tests check Crt::Rand and how a live Mutator treats swallowed
 * fatal errors. A handler is registered as a function together with a user pointer, and each test
 * passes its own container or counter through that pointer. Handlers therefore write into objects
 * owned by the test, which have to outlive the registration. With queueing on, messages of other
 * threads wait until the main thread traces, flushes or ends the queueing.
 */
#include "kits/fault/Fault.h"

#include <algorithm>
#include <atomic>
#include <thread>
#include <vector>

#include <gtest/gtest-spi.h>
#include <gtest/gtest.h>

#include "kits/fault/Rand.h"
#include "kits/fault/TestLog.h"
#include "tests/support/Mutator.h"

namespace
{

constexpr uint32_t Art = dbChannel("ART");
// The last letter lands in the lowest byte: 'A' 0x41, 'R' 0x52 and 'T' 0x54 give 0x00415254, with
// a zero top byte for three letters.
static_assert(Art == 0x00415254);

using Lines = std::vector<std::string>;

// Copies the strings before it returns and appends them, so one container gathers the lines of
// several messages in order of delivery. The user pointer has to be a Lines.
void Keep(std::span<const std::string> lines, uint32_t, void* user)
{
    auto& kept = *static_cast<Lines*>(user);
    kept.insert(kept.end(), lines.begin(), lines.end());
}

class Messages : public testing::Test
{
protected:
    // A destructor's body runs before the members go, so the reset happens while mLog and mKept
    // still exist. Several tests end with Keep still registered on mKept.
    ~Messages() override { Fault::ResetForTest(); }
    Fault::TestLog mLog;
    Lines mKept;
};

}

TEST_F(Messages, ReachTheListenersOfTheirChannel)
{
    Lines warnings;
    dbTraceHandlerAdd(Keep, &mKept);
    dbWarningHandlerAdd(Art, Keep, &warnings);
    dbWarningHandlerAdd(Art, Keep, &warnings); // once is enough
    // One call gives four lines: "\r\n", a lone "\r" and "\n" each end a line, the empty line
    // between the two "\n" is dropped, and the final "\n" adds none.
    dbTimeStampedTracefAux("one\r\ntwo\rthree\n\nfour %d\n", 4);
    // The %s takes UTF-16 text here, and the handler still gets it as narrow text.
    dbWarningfAux(Art, "no texture %s", u"wall");
    // Nobody listens on this channel, so only the log may count the message. Neither warning may
    // show up in mKept, while the error below does: trace handlers hear errors but no warnings.
    dbWarningfAux(dbChannel("AI"), "idle");
    dbErrorfAux("broken");
    EXPECT_EQ(mKept, (Lines{"one", "two", "three", "four 4", "broken"}));
    EXPECT_EQ(warnings, Lines{"no texture wall"});
    EXPECT_EQ(mLog.Lines(Art), Lines{"no texture wall"});
    EXPECT_EQ(mLog.Count(dbChannel("AI")), 1);
    EXPECT_EQ(dbDecode4Letters(dbChannel("AI")), "AI");

    dbTraceHandlerRmv(Keep, &mKept);
    dbTracef("unheard");
    EXPECT_EQ(mKept.size(), 5u);
}

TEST_F(Messages, DoNotFillTheFileBehindTheTerminal)
{
    // The capture turns stderr into a file. 70 lines of 1 MiB are sent, and between 60 and 66 MiB
    // may arrive, so the output has to stop before the last lines.
    testing::internal::CaptureStderr();
    dbSetStderr(true);
    const std::string line(1 << 20, 'x');
    for (int i = 0; i < 70; ++i)
    {
        dbTracef("%s", line);
    }
    const size_t size = testing::internal::GetCapturedStderr().size();
    EXPECT_GT(size, 60u << 20);
    EXPECT_LT(size, 66u << 20);
}

TEST_F(Messages, OfAHandlerGoToTheLogOnly)
{
    // A lambda that becomes a plain function pointer cannot capture, hence the static counter. It
    // is set to zero in the body because a static keeps its value if the test is repeated in one
    // process.
    static int calls;
    calls = 0;
    const dbMessageHandler chatty = [](std::span<const std::string>, uint32_t, void* user) {
        ++calls;
        dbTracef("from inside");
        // Removal needs the same function and user pointer as the registration. The lambda cannot
        // name itself, so it gets its own address as the user pointer and uses it for both.
        dbTraceHandlerRmv(reinterpret_cast<dbMessageHandler>(user), user);
    };
    dbTraceHandlerAdd(chatty, reinterpret_cast<void*>(chatty));
    dbTracef("first");
    dbTracef("second");
    // A second call would mean either that "from inside" came back to the handler that sent it, or
    // that "second" still reached a handler which had removed itself.
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(mLog.Lines(), (Lines{"first", "from inside", "second"}));
}

TEST_F(Messages, OfOtherThreadsWaitWhileQueued)
{
    dbTraceHandlerAdd(Keep, &mKept);
    dbEnableQueuedMessages(true);
    // Joining at once means the message is fully handed over before the next check, so the results
    // do not depend on timing.
    const auto traceElsewhere = [](const char* text) { std::thread([&] { dbTracef(text); }).join(); };
    traceElsewhere("other 1");
    EXPECT_TRUE(mKept.empty());
    EXPECT_TRUE(mLog.Contains("other 1"));
    // A message of the main thread first delivers what is waiting, which keeps "other 1" ahead of
    // "own".
    dbTracef("own");
    EXPECT_EQ(mKept, (Lines{"other 1", "own"}));
    traceElsewhere("other 2");
    dbFlushQueuedMessages();
    EXPECT_EQ(mKept.size(), 3u);
    traceElsewhere("other 3");
    // Switching the queue off delivers "other 3"; "other 4" then reaches the handler with no flush
    // at all.
    dbEnableQueuedMessages(false);
    traceElsewhere("other 4");
    EXPECT_EQ(mKept, (Lines{"other 1", "own", "other 2", "other 3", "other 4"}));
}

TEST_F(Messages, OfManyThreadsArriveOneByOne)
{
    struct Counter
    {
        std::atomic<bool> isInside = false;
        int lines = 0;
        static void Count(std::span<const std::string> lines, uint32_t, void* user)
        {
            auto& counter = *static_cast<Counter*>(user);
            // exchange returns the former value, so true here would mean that two threads are in
            // the handler at once. The plain int below relies on that never happening.
            EXPECT_FALSE(counter.isInside.exchange(true));
            counter.lines += int(lines.size());
            counter.isInside = false;
        }
    };
    for (const bool isQueued : {false, true})
    {
        Counter counter;
        dbTraceHandlerAdd(Counter::Count, &counter);
        dbEnableQueuedMessages(isQueued);
        std::atomic<int> running = 8;
        std::vector<std::thread> threads;
        for (int number = 0; number < 8; ++number)
        {
            threads.emplace_back([&, number] {
                for (int i = 0; i < 500; ++i)
                {
                    dbTimeStampedTracefAux("thread %d line %d", number, i);
                }
                --running;
            });
        }
        while (running) // handlers come and go meanwhile
        {
            // This counter dies at the end of each pass, so once dbTraceHandlerRmv returns no
            // thread may still be calling Count with its address.
            auto passing = std::make_unique<Counter>();
            dbTraceHandlerAdd(Counter::Count, passing.get());
            dbFlushQueuedMessages();
            dbTraceHandlerRmv(Counter::Count, passing.get());
        }
        for (std::thread& thread : threads)
        {
            thread.join();
        }
        // Has to come before the removal: messages still queued are delivered here, and without
        // them the count would fall short of 8 * 500 = 4000.
        dbEnableQueuedMessages(false);
        dbTraceHandlerRmv(Counter::Count, &counter);
        EXPECT_EQ(counter.lines, 4000);
    }
    EXPECT_EQ(mLog.Count(0), 8000);
}

TEST_F(Messages, NameTheSourceOfAFatalError)
{
    dbTraceHandlerAdd(Keep, &mKept);
    // The place serves one fatal error and is then used up: "no line" below is reported without
    // file and line. The exception's text is the bare message, while handlers get it with "FATAL:
    // " and the place.
    dbLineAux("World.cpp", 12);
    try
    {
        dbFatalfAux("no %s", "ground");
    }
    catch (const dbFatalError& error)
    {
        EXPECT_EQ(error.file, "World.cpp");
        EXPECT_EQ(error.line, 12);
        EXPECT_STREQ(error.what(), "no ground");
    }
    EXPECT_THROW(dbFatal("Sky.cpp", 3, "no sky"), dbFatalError);
    EXPECT_THROW(dbFatalfAux("no line"), dbFatalError);
    EXPECT_EQ(mKept,
              (Lines{"FATAL: no ground (World.cpp:12)", "FATAL: no sky (Sky.cpp:3)", "FATAL: no line"}));
}

TEST(Rand, IsTheKnownSequence)
{
    // The reset leaves the generator where Srand(1) does; the lock test below draws the same first
    // two numbers after that call.
    Fault::ResetForTest();
    EXPECT_EQ(Crt::Rand(), 41);
    EXPECT_EQ(Crt::Rand(), 18467);
    EXPECT_EQ(Crt::Rand(), 6334);
}

TEST(Rand, ReachesBothEndsFromTwoThreads)
{
    const auto draw = [](int& low, int& high) {
        for (int i = 0; i < 500000; ++i)
        {
            const int number = Crt::Rand();
            low = std::min(low, number);
            high = std::max(high, number);
        }
    };
    // Each thread has its own slots, which are read together only after the join. The starting
    // values 9999 and 0 cannot pass the checks for 0 and RandMax by themselves.
    int lows[2] = {9999, 9999}, highs[2] = {};
    std::thread other(draw, std::ref(lows[0]), std::ref(highs[0]));
    draw(lows[1], highs[1]);
    other.join();
    EXPECT_EQ(std::min(lows[0], lows[1]), 0);
    EXPECT_EQ(std::max(highs[0], highs[1]), Crt::RandMax);
}

TEST(Rand, LockKeepsASequenceTogether)
{
    std::atomic<bool> isDone = false;
    std::thread other([&] {
        while (!isDone)
        {
            Crt::Rand();
        }
    });
    for (int i = 0; i < 1000; ++i)
    {
        // Held for the whole round, or the other thread could draw 18467 between the two calls.
        // Srand and Rand are called while holding it, so the lock has to let its owner in again.
        const Crt::RandLock lock;
        Crt::Srand(1);
        ASSERT_EQ(Crt::Rand(), 41);
        ASSERT_EQ(Crt::Rand(), 18467);
    }
    isDone = true;
    other.join();
}

TEST(Mutator, DoesNotLetAFatalErrorPassForARefusal)
{
    const Fault::TestLog log;
    // No method of it is called; the test is about what happens while one exists. load swallows
    // the exception as a caller refusing bad input would, and the error still has to surface as a
    // test failure with its text.
    const Mutator mutator;
    const auto load = [] {
        try
        {
            dbFatalfAux("no such bone");
        }
        catch (const std::exception&)
        {}
    };
    EXPECT_NONFATAL_FAILURE(load(), "no such bone");
}
