#pragma once

#include <memory>
#include <string>

#include "app/FrameStatistics.h"
#include "app/FrontEnd.h"
#include "app/config/InputActions.h"
#include "app/config/PlayerProfileMan.h"
#include "kits/core/InitList.h"
#include "kits/core/Random.h"
#include "kits/core/StatGraph.h"
#include "kits/host/App.h"
#include "kits/host/Time.h"
#include "match/GameObj.h"
#include "match/lockstep/NetStats.h"
#include "match/replay/GameRecorder.h"
#include "match/setup/AppServices.h"
#include "match/setup/GameInfo.h"
#include "match/setup/MatchEnd.h"

class FilePathLogger;
class RenderProxy;

/// Hands the profiles' notifications to the application.
class AppProfileObserver final : public PlayerProfileMan::Observer
{
public:
    std::function<bool()> onActivated;
    std::function<void()> onSaving, onReleased;

    bool OnProfileActivated() override { return !onActivated || onActivated(); }
    void OnProfileSaving() override
    {
        if (onSaving)
        {
            onSaving();
        }
    }
    void OnProfileReleased() override
    {
        if (onReleased)
        {
            onReleased();
        }
    }
};

/// All that belongs to the application as a whole. Menus, matches and scripts read and write it.
struct GameAppData
{
    using State = AppServices::State;
    static constexpr State InFrontEnd = AppServices::InFrontEnd, InMatch = AppServices::InMatch;
    static constexpr State InNeither = AppServices::InNeither; // before the first start, and in between

    static constexpr int NoEdition = 6;

    GameAppData();
    ~GameAppData();
    GameAppData(const GameAppData&) = delete;
    GameAppData& operator=(const GameAppData&) = delete;

    /// The living one; null before the application is made.
    static GameAppData* Get();

    // Start-up steps; StartupSteps.h says what runs when.
    InitList::Manager globalInit{"GlobalInit"};
    InitList::Manager loadDevicesInit{"LoadDevicesInit"};
    InitList::Manager modLoadInit{"ModLoadInit"};
    InitList::Manager frontEndInit{"FrontEndInit"};
    InitList::Manager profileInit{"ProfileInit"};
    bool modLoadInitLoaded = false;

    std::unique_ptr<StatGraph::Sink> statGraphRenderer, statGraphFile;
    bool statGraphFileRegistered = false;

    AppProfileObserver profileObserver;
    std::unique_ptr<NetStats> netStats;

    bool devMode = false; // the option "dev"
    bool releaseBuild = false;
    bool firstFrameAfterLoad = false; // a match has just finished loading

    std::unique_ptr<FrontEnd> frontEnd;
    std::unique_ptr<GameRecorder> recorder;
    std::unique_ptr<RenderProxy> renderProxy;
    std::unique_ptr<GameObj> gameObj;
    GameInfo gameInfo; // the setup of the match that runs or comes next
    MatchEnd gameEnd;

    int pendingTransition = 0, currentTransition = 0; // see GameApp::RequestTransition
    std::unique_ptr<ScenarioDesc> pendingScenario;    // the saved game that the next transition loads
    bool loadOptionPending = true;                    // the option "load" has not been looked at
    std::u16string playbackPath;                      // of the last replay
    InputActionTable inputActions = CreateInputActionTable();

    bool keepRunning = false;
    int exitCode = 0;
    bool isFailureTold = false; // the player has seen a message
    bool restartRequested = false;
    bool forceActive = false; // the option "forceactive"
    int restartMode = 0;      // GameApp::RestartMode

    Plat::Timer timer;
    float fixedFrameRate = 0;                  // frames per second of the game's time; 0: the clock's
    std::unique_ptr<AppTimer> frameTimeSource; // a cinematic's own time

    bool renderUi = true; // screens are updated and drawn
    bool renderWorld = true;
    uint32_t renderedFrames = 0;
    bool frontEndScreen = true; // the menus don't cover the screen: it is cleared first

    Random random{4};
    FilePathLogger* fileLogger = nullptr; // with the option "filelog"
    bool lastFrameActive = false;
    float keyboardIdleTime = 0, mouseIdleTime = 0; // seconds since the last event
    bool hasPlayerActed = false;                   // has pressed a key or a button

    std::unique_ptr<FrameStatistics> statistics;
    bool showPerformance = false; // how smoothly the match runs, as debug text

    int feBackgroundEdition = NoEdition; // whose background the menus show
    bool onlineLoginAttempted = false;   // once per run, like the next
    bool networkStartedDuringLoad = false;

    State state = InNeither;
};
