/*
 * Checks that the start of the renderer can be undone completely, that hooks run in order while
 * they remove one another, and that memory statistics count animation keys. ModelServices starts
 * everything first, and the first test stops and restarts parts of it underneath.
 */
#include "renderanim/startup/Init.h"

#include <gtest/gtest.h>

#include "renderanim/FrameHooks.h"
#include "renderanim/MemoryStatsCollector.h"
#include "renderanim/anim/AnimLoaders.h"
#include "renderanim/light/LightManager.h"
#include "renderanim/texture/DataRoot.h"
#include "tests/renderanim/model/TestModels.h"

namespace
{
using namespace ra;

void ExpectNothingRuns()
{
    EXPECT_TRUE(AnimLoaders::GetLoaders().empty());
    EXPECT_EQ(GetFrameHooks(), nullptr);
    EXPECT_EQ(GetDataRoot(), "");
    EXPECT_EQ(dca::CommandBPDatabase::Instance()->FindFunction("set_team_colour"), nullptr);
}

TEST(ModelInit, StopsWhatItStartedAlsoWhenItFailsHalfWay)
{
    const ModelServices services;
    EXPECT_FALSE(Init::Setup("Data:")) << "runs already";
    EXPECT_EQ(AnimLoaders::GetLoaders().size(), 6u);
    Init::Shutdown();
    ExpectNothingRuns();

    // A light manager that exists already makes Setup() fail on its way. It must take back its own
    // steps and leave this one alone.
    ASSERT_TRUE(LightManager::Create());
    EXPECT_FALSE(Init::Setup("Data:"));
    ExpectNothingRuns();
    EXPECT_NE(LightManager::Instance(), nullptr) << "it is another's";
    LightManager::Destroy();
    // Started again, so that the destructor of the services finds it running.
    EXPECT_TRUE(Init::Setup("Data:"));
}

TEST(FrameHooks, RunInOrderAndMayRemoveEachOther)
{
    // Static, because the hooks are lambdas without captures.
    static FrameHooks hooks;
    static std::string text;
    static char first = 'a', second = 'b', third = 'c';
    for (char* letter : {&first, &second, &third})
    {
        hooks.Add([](void* user) { text += *static_cast<char*>(user); }, letter);
    }
    hooks.Add([](void*, float seconds) { hooks.Remove(seconds > 1 ? &second : nullptr); }, &first);
    hooks.Add([](void*, float) { text += "timed "; }, &second);
    hooks.AddStatistic(
        "hooked", [](void*) { return text += "asked ", 1.f; }, &second);
    for (const float seconds : {1.f, 2.f})
    {
        hooks.RunFrameHooks(seconds);
        hooks.SubmitFrameStatistics();
        hooks.RunFrameHooksUntimed();
    }
    // At 1 second all three letters run. At 2 the timed hook of a removes b with its timed hook
    // and its statistic, which leaves "ac".
    EXPECT_EQ(std::exchange(text, ""), "timed asked abcac");
    EXPECT_TRUE(StatGraph::GetChannelNames().empty());
    hooks.Remove(&first);
    hooks.Remove(&third);
}

TEST(MemoryStats, AnAnimationCountsItsKeys)
{
    // Both names have five letters, so the difference in bytes comes from the keys.
    KeyFramedAnim empty("empty", 1), full("full!", 1);
    AddRamp(full, "x", 0, 1);
    MemoryStatsCollector collector;
    collector.CollectMemoryStats("", empty);
    collector.CollectMemoryStats("", full);
    EXPECT_GE(collector.GetRecords()[1].bytes, collector.GetRecords()[0].bytes + 4 * sizeof(float));
    EXPECT_EQ(collector.GetNames(), (std::set<std::string>{"empty", "full!"}));
}
}
