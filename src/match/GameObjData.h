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

struct GameObj::Data
{
    /// A player who leaves the simulation when it comes to the frame.
    struct Destruction
    {
        std::uint32_t simPlayerId;
        int reason;
        std::uint32_t frame;
    };

    Data(GameInfo& info, MatchEnd& end, GameRecorder* recorder) : info(info), end(end), recorder(recorder) {}

    GameInfo& info;
    MatchEnd& end;
    GameRecorder* recorder;

    // Loading.
    InitList::Manager loadList{"Game Load"};
    InitList::Manager counterattackList{""};
    Status status = Playing;
    bool isRunning = false;
    bool isLoadStepDue = false;
    std::uint32_t loadStart = 0; // milliseconds
    int campaign = -1;           // index of the one that the match counts for; -1: none
    std::string counterattack;   // name of the scenario that the second list loads

    // What the match consists of, in the order in which it comes to be.
    std::unique_ptr<MatchPeers> peers;
    std::unique_ptr<SimulationController> controller;
    std::unique_ptr<MatchUI> ui;
    std::unique_ptr<GameVis> vis;
    std::vector<std::unique_ptr<GameAI>> computers; // in the order of their slots
    std::unique_ptr<GEWorld> world;
    std::unique_ptr<MatchChat> chat;
    MatchView view;
    AppData appData;
    AmbientAudio ambientAudio;
    PerformanceRecorder performance;

    // Players by their simulation ids; 0 for none.
    std::uint32_t localPlayer = 0, pendingLocalPlayer = 0;
    bool isLocalPlayerAlive = false;

    // Stations that are gone, and why.
    std::map<StationId, int> droppedStations;  // their connection broke
    std::map<StationId, int> announcedReasons; // what they said before they left
    std::map<StationId, int> handledStations;  // scheduled before their connection was seen to break
    std::vector<Destruction> destructions;

    bool isMatchOver = false;
    bool isQuitRequested = false, isRestartRequested = false;
    bool isSimulationEnabled = true;
    bool isAutoPaused = false; // and goes on by itself
    bool isKickOutPending = false;
    bool isSyncErrorFound = false, isSyncErrorInitial = false;
    bool isScriptErrorShown = false, isAIErrorShown = false; // until the player resumes the game
};
