#pragma once

#include <map>
#include <string>
#include <vector>

#include "kits/core/InitList.h"
#include "kits/pack/AIInterface.h"
#include "match/AmbientAudio.h"
#include "match/AppData.h"
#include "match/GameObj.h"
#include "match/GameVis.h"
#include "match/MatchChat.h"
#include "match/MatchUI.h"
#include "match/PerformanceRecorder.h"
#include "match/setup/GameInfo.h"
#include "match/setup/MatchEnd.h"
#include "world/GEWorld.h"

// Shared by the GameObj*.cpp files only.

constexpr std::uint8_t DefaultAIParameter = 1; // what a new computer player starts with

/// What changes in the course of a match. The next match begins with all of it anew.
struct GameObj::Course
{
    /// A player who leaves the simulation when it comes to the frame.
    struct Destruction
    {
        std::uint32_t simPlayerId;
        DropReason reason;
        std::uint32_t frame;
    };

    bool isRunning = false;

    // Loading.
    Status status = Playing;
    bool isLoadStepDue = false;
    std::uint32_t loadStart = 0; // milliseconds
    std::string counterattack;   // name of the scenario that the list of that name loads
    AppData appData;

    int campaign = -1; // index of the one that the match counts for; -1: none

    // Players by their simulation ids; 0 for none.
    std::uint32_t localPlayer = 0, pendingLocalPlayer = 0;
    bool isLocalPlayerAlive = false;

    // Stations that are gone, and why.
    std::map<StationId, DropReason> droppedStations;  // their connection broke
    std::map<StationId, DropReason> announcedReasons; // what they said before they left
    std::map<StationId, DropReason> handledStations;  // scheduled before their connection was seen to break
    std::vector<Destruction> destructions;

    bool isMatchOver = false;
    bool isQuitRequested = false, isRestartRequested = false, isStopRequested = false;
    bool isSimulationEnabled = true;
    bool isAutoPaused = false; // and goes on by itself
    bool isKickOutPending = false;
    bool isSyncErrorFound = false, isSyncErrorInitial = false;
    bool isScriptErrorShown = false, isAIErrorShown = false; // until the player resumes the game
};

struct GameObj::Data : Course
{
    Data(GameInfo& info, MatchEnd& end, GameRecorder* recorder) : info(info), end(end), recorder(recorder) {}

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
    std::vector<std::unique_ptr<GameAI>> computers; // in the order of their slots
    std::unique_ptr<GEWorld> world;
    std::unique_ptr<MatchChat> chat;
    MatchView view;
    AmbientAudio ambientAudio;
    PerformanceRecorder performance;
};
