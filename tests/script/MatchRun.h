/*
 * Runs the whole program inside a test, brings it into a match and advances it frame by frame.
 * Each of the three ways to start fills the shared GameInfo and then goes through StartMatch,
 * which requests the transition and runs frames until the match is played. Run and Ask execute Lua
 * in the global console state and return what its callbacks gathered in one string, while
 * GetMissionScript reaches the separate script state of the current world. That needs a world, so
 * a start must have succeeded first.
 */
#pragma once

#include <gtest/gtest.h>

#include "tests/app/RunningApp.h"
#include "tests/kits/vault/TempFolder.h"

#include "app/GameAppData.h"
#include "gamevis/MatchVisuals.h"
#include "kits/script/LuaBinding.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "match/campaign/CampaignManager.h"
#include "match/campaign/CampaignState.h"
#include "script/Libraries.h"
#include "world/WorldManager.h"

/// The program without display or sound, and with a new player. One frame of the program is one
/// of the simulation.
class MatchRun
{
public:
    explicit MatchRun(std::initializer_list<const char*> options = {"dev"})
    {
        // Set before the program is built, so that what it keeps under this path, such as the new
        // profile, goes to the temporary folder.
        setenv("XDG_DATA_HOME", mUser.path.c_str(), 1);
        GameLua::RegisterLibraries();
        MatchVisuals::Register();
        mRun.emplace(options);
        Plat::Options::Set("pressanykey");
        Plat::Options::Set("fastload");
        mRun->frontEnd.isLoadingMod = true;
        EXPECT_TRUE(mRun->Start());
        PlayerProfileMan::Get()->CreateProfile(u"Anton");
        EXPECT_TRUE(PlayerProfileMan::Get()->SelectProfile(u"Anton", "OstraHvn"));
        // The callbacks keep a pointer to this object, so it must not move while the program
        // lives.
        const auto print = [this](const char* text) { mPrinted += std::string(text) + '\n'; };
        GlobalLua::GetState()->SetOnPrint(print);
        GlobalLua::GetState()->SetOnAlert(print);
    }
    ~MatchRun()
    {
        // Ended by hand: members die in reverse order, so mPrinted would otherwise go before the
        // program whose callbacks write to it.
        mRun.reset();
        unsetenv("XDG_DATA_HOME");
    }

    RunningApp* operator->() { return &*mRun; }
    GameObj& GetMatch() { return *GameObj::Get(); }
    GameInfo& GetSetup() { return GameAppData::Get()->gameInfo; }

    /// A mission of the campaign, as if all before it had been won.
    bool StartMission(const char* name, int difficulty = 0)
    {
        const ScenarioDesc scenario = WorldManager::Get()->GetScenarioDesc(name, false, -1);
        if (!CampaignState::Get()->SetCampaignForScenario(scenario))
        {
            return false;
        }
        GetSetup().SetupFromScenario(scenario);
        GetSetup().campaignDifficulty = difficulty;
        return StartMatch();
    }

    /// One that belongs to no campaign.
    bool StartScenario(const char* name)
    {
        GetSetup().SetupFromScenario(WorldManager::Get()->GetScenarioDesc(name, false, -1));
        return StartMatch();
    }

    /// Against a computer player; on larger maps two teams.
    bool StartSkirmish(const char* map = "2p_demo", uint32_t human = 0, uint32_t difficulty = 0)
    {
        GetSetup().SetupFromScenario(WorldManager::Get()->GetScenarioDesc(map, true, -1));
        GetSetup().gameType = GameInfo::Skirmish;
        // Swapped before races and teams are given out, as these follow the index: human 1 plays
        // axis in team 1.
        std::swap(GetSetup().GetPlayer(0), GetSetup().GetPlayer(human));
        for (uint32_t i = 0; i < GetSetup().GetPlayerCount(); ++i)
        {
            GetSetup().GetPlayer(i).raceName = i % 2 ? "axis" : "allies";
            GetSetup().GetPlayer(i).team = i % 2;
            if (GetSetup().GetPlayer(i).type == GameInfo::LocalComputer)
            {
                GetSetup().GetPlayer(i).aiDifficulty = difficulty;
            }
        }
        return StartMatch();
    }

    /// False when the match isn't played after so many frames.
    bool RunUntilPlaying()
    {
        for (int i = 0; i < 1000 && !(GetMatch().IsRunning() && !GetMatch().IsLoading()); ++i)
        {
            mRun->RunFrame(World::FrameSeconds);
        }
        return GetMatch().IsRunning() && !GetMatch().IsLoading();
    }

    void Play(int frames)
    {
        for (int i = 0; i < frames; ++i)
        {
            mRun->RunFrame(World::FrameSeconds);
        }
    }

    /// False when it goes on after so many frames.
    bool PlayToTheEnd(int frames)
    {
        for (int i = 0; i < frames && !GetMatch().IsMatchOver(); ++i)
        {
            mRun->RunFrame(World::FrameSeconds);
        }
        return GetMatch().IsMatchOver();
    }

    LuaConfig& GetMissionScript() { return *World::Current()->GetSimManager().GetVesk()->GetState(); }

    /// What the console prints, errors included.
    std::string Run(const std::string& code)
    {
        // Cleared first, so the answer holds only what this code prints.
        mPrinted.clear();
        GlobalLua::GetState()->RunString(code, false);
        return mPrinted;
    }

    std::string Ask(const std::string& expression) { return Run("print(" + expression + ")"); }

private:
    bool StartMatch()
    {
        // The same seed for each match makes two runs comparable.
        GetSetup().randomSeed = 7;
        mRun->app->RequestTransition(GameApp::RestartGame);
        // Lets the request take effect. Without this frame, a match still running from before
        // would satisfy RunUntilPlaying at once.
        mRun->RunFrame(World::FrameSeconds);
        return RunUntilPlaying();
    }

    TempFolder mUser;
    std::optional<RunningApp> mRun;
    std::string mPrinted;
};
