#pragma once

#include <optional>
#include <string>

#include "kits/core/InitList.h"
#include "match/AmbientAudio.h"
#include "match/AppData.h"
#include "match/ComputerPlayers.h"
#include "match/DepartedStations.h"
#include "match/GameObj.h"
#include "match/GameVis.h"
#include "match/MatchChat.h"
#include "match/MatchUI.h"
#include "match/PerformanceRecorder.h"
#include "match/setup/GameInfo.h"
#include "match/setup/MatchEnd.h"
#include "world/GEWorld.h"

// Shared by the GameObj*.cpp files only.

// Texts that stay until the player resumes the match.
constexpr int ScriptErrorNotice = 1754, SyncErrorNotice = 1755, InitialSyncErrorNotice = 1756,
              AIErrorNotice = 1757;
constexpr int LeftBehindNotice = 1764; // he leaves when he has read it

/// What changes in the course of a match. The next match begins with all of it anew.
struct GameObj::Course
{
    explicit Course(GameObj& match) : departed(match) {}

    bool isRunning = false;

    // Loading.
    Status status = Playing;
    bool isLoadStepDue = false;
    uint32_t loadStart = 0;    // milliseconds
    std::string counterattack; // name of the scenario that the list of that name loads
    AppData appData;

    int campaign = -1; // index of the one that the match counts for; -1: none

    // Players by their simulation ids; 0 for none.
    uint32_t localPlayer = 0, pendingLocalPlayer = 0;
    bool isLocalPlayerAlive = false;

    DepartedStations departed;

    bool isMatchOver = false;
    bool isQuitRequested = false, isRestartRequested = false;
    bool isSimulationEnabled = true;
    bool isAutoPaused = false; // and goes on by itself
    bool isKickOutPending = false;
    bool isLeftBehind = false;
    bool isSyncErrorFound = false, isSyncErrorInitial = false;
    bool isScriptErrorShown = false, isAIErrorShown = false; // until the player resumes the game
    std::optional<uint32_t> stillSince;                      // milliseconds; the player's answer is due
    std::string earlyScriptWarnings;                         // for the box, which comes with the interface
};

struct GameObj::Data : Course
{
    Data(GameObj& match, GameInfo& info, MatchEnd& end, GameRecorder* recorder)
        : Course(match), info(info), end(end), recorder(recorder), computers(match)
    {}

    GameInfo& info;
    MatchEnd& end;
    GameRecorder* recorder;
    InitList::Manager loadList{"Game Load"};
    InitList::Manager counterattackList{""};

    // What the match consists of, in the order in which it comes to be.
    std::unique_ptr<MatchPeers> peers;
    std::unique_ptr<SimulationController> controller;
    std::unique_ptr<MatchUI> ui;
    std::unique_ptr<GameVis> vis;
    ComputerPlayers computers;
    std::unique_ptr<GEWorld> world;
    std::unique_ptr<MatchChat> chat;
    MatchView view;
    AmbientAudio ambientAudio;
    PerformanceRecorder performance;
};
