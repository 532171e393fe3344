#pragma once
// A whole match of the demo game through the game object, as the application drives it.

#include "LocalMatch.h"
#include "kits/fault/TestLog.h"
#include "kits/host/Options.h"
#include "kits/host/Time.h"
#include "match/AppData.h"
#include "match/GameObj.h"
#include "match/setup/MatchEnd.h"
#include "tests/match/NullMatchUI.h"
#include "tests/support/NullAppServices.h"

#include <gtest/gtest.h>

#include <atomic>
#include <map>

/// A clock for loading: it runs on by itself when somebody waits for it. Any thread.
class ImpatientClock : public Plat::Time::Clock
{
public:
    ImpatientClock() { Plat::Time::SetClock(this); }
    ~ImpatientClock() override { Plat::Time::SetClock(nullptr); }
    int64_t MonotonicMicroseconds() override { return mNow += 20000; }
    int64_t UnixMicroseconds() override { return 1'700'000'000'000'000 + mNow; }
    void Sleep(unsigned) override {}

private:
    std::atomic<int64_t> mNow = 0;
};

/// Notes what the match asks of the application.
class NotedApp : public NullAppServices
{
public:
    State GetState() const override { return InMatch; }
    int GetCurrentTransition() const override { return current; }
    void RequestTransition(int transition) override { transitions.push_back(transition); }
    void Quit(int) override { ++quits; }
    const KeyCombinations* FindKeyBindings(int command) const override
    {
        const auto place = keys.find(command);
        return place != keys.end() ? &place->second : nullptr;
    }

    std::vector<int> transitions;
    int quits = 0, current = NoTransition;
    std::map<int, KeyCombinations> keys;
};

class DemoMatch
{
public:
    DemoMatch()
    {
        TestGame::Get();
        NullMatchUI::Register();
        Plat::Options::Set("pressanykey");
        SetUp();
    }
    ~DemoMatch() { Plat::Options::Remove("pressanykey"); }

    /// The demo's map with the local player against a computer.
    void SetUp()
    {
        info = MakeSkirmish();
        info.scenario = WorldManager::Get()->GetScenarioDesc("2p_demo", true, -1);
        ASSERT_FALSE(info.scenario.IsNull());
        info.SetDefaultOptions();
        info.SetWinConditions({1, 2});
    }

    void Start()
    {
        FillModSetup();
        game.StartGameObj(std::make_unique<EchoSynchronization>());
    }
    void FillModSetup()
    {
        ModInterface::i()->SetupBegin(true);
        info.ApplyToModSetup();
        ModInterface::i()->SetupEnd();
    }

    /// Loads until the mission begins. Answers the number of frames that it took.
    int Load()
    {
        int frames = 0;
        while (game.IsLoading() && frames < 1000)
        {
            EXPECT_EQ(game.Update(true, Frame), 0);
            ++frames;
        }
        return frames;
    }

    /// The checksum after each simulated frame; ends with the match.
    std::vector<uint32_t> Play(int frames)
    {
        std::vector<uint32_t> checksums;
        for (int i = 0; i < frames && !game.IsMatchOver(); ++i)
        {
            if (game.Update(true, Frame) > 0)
            {
                checksums.push_back(game.GetWorld()->ComputeChecksum());
            }
        }
        return checksums;
    }

    bool Save(ScenarioDesc& save)
    {
        return WorldManager::Get()->SaveGame(
            u"Halfway", info.scenario, ScenarioDesc::PlayerSave, "Save:", *game.GetGameWorld(),
            [&](Chunky& out) { AppData::SaveGameInfo(out, info); },
            [&](Chunky& out, GEWorld&) { AppData::SaveAppState(out, game); }, save);
    }

    static constexpr float Frame = World::FrameSeconds;

    ImpatientClock clock;
    NotedApp app;
    GameInfo info;
    MatchEnd end;
    GameRecorder recorder;
    GameObj game{info, end, &recorder};
};
