#pragma once

#include <memory>
#include <string>

#include "app/FrontEnd.h"
#include "app/GameAppData.h"
#include "app/config/BuildInfo.h"
#include "kits/host/App.h"
#include "kits/host/Input.h"
#include "match/setup/AppServices.h"

/// The program. It starts and stops all services in the order of its start-up lists, and gives every frame to
/// the menus or to the match, to the screens, the network, the visuals and the sound. Main thread only.
class GameApp final : public Plat::App::Application, public AppServices
{
public:
    /// What the process ends with. Zero is a normal end.
    enum ExitCode : int
    {
        GlobalInitFailed = 1,
        DevicesFailed = 2,
        FrontEndFailed = 3,
        ModFailed = 4,
        FirstModSetupFailed = -18, // while the program loads
        ScreensFailed = -22,
        ModSetupFailed = -24 // later
    };

    /// What has changed, and so what the next run begins with.
    enum RestartMode : int
    {
        AsAtStart = 0,
        DeviceChanged = 1, // asks whether the player sees it
        SettingsChanged = 2,
        WithoutMovies = 3
    };

    /// The game and its additions, in the order in which they are counted.
    static constexpr const char* Editions[] = {"hvn", "kyv1", "kyv2", "dlc1", "dlc2", "dlc3"};

    enum CommandLineLoad : int
    {
        NothingToLoad = 0,
        LoadStarted = 1,
        LoadFailed = 2
    };

    /// No frame moves the game by more seconds than this, however long it took.
    static constexpr float MaxFrameTime = 0.2f;

    GameApp();
    ~GameApp() override;

    static GameApp* Get(); // null when there is none

    /// Before the first run: the menus, and what runs the script that the option "Init" names in their
    /// place.
    void SetFrontEnds(std::unique_ptr<FrontEndFactory> menus, std::unique_ptr<FrontEndFactory> scripted);

    // What the main loop calls.

    const char* GetGuid() override { return "{7C1B6E52-94A3-4D0F-B6E8-2F5D3A90C471}"; }
    const char* GetName() override { return "Halvorn"; }
    int Init() override;
    int Shutdown() override;
    int StartRun() override;
    bool StopRun() override;
    bool Update() override;
    bool SleepWhenInactive() override;
    bool RunWhenInactive() override { return mData->forceActive; }
    bool IsRestartRequested() override { return mData->restartRequested; }
    void ClearRestart() override { mData->restartRequested = false; }

    /// Ends the run after this frame and starts another, as a RestartMode says.
    void RequestRestart(int mode) override;

    /// The script of the option "Init" is done: the next run, and all after it, have the menus.
    void RestartWithMenus();

    // Between menus and matches. See AppServices::Transition.

    void Quit(int exitCode) override;
    void RequestTransition(int transition) override { mData->pendingTransition = transition; }
    int GetCurrentTransition() const override { return mData->currentTransition; }
    State GetState() const override { return State(mData->state); }
    void ShowRestartingForm() override;

    /// The match once more, or the menus.
    void RequestFrontEndRestart();

    /// Goes on with the campaign: with a mission that the menus have chosen, or after a won one.
    void CheckCounterAttack() override;

    // Replays and saved games.

    /// False, and nothing has changed, when the replay can't be played.
    bool StartPlayback(const std::u16string& path, bool requestStart = true);

    bool SaveReplay(std::string& path, const std::u16string& name) override;
    bool SaveGame(const std::u16string& title, uint32_t type, ScenarioDesc& out) override;

    void SetScenarioRecord(const ScenarioDesc& save) override;

    /// Makes the saved game the next match and asks for its start. False, and nothing has changed, when it
    /// can't be read.
    bool StartSavedGame(const ScenarioDesc& save);

    /// Loads the saved game that the option "load" names, at the first start of the menus.
    CommandLineLoad LoadFromCommandLine();

    /// Tries to reach the online service, once per run.
    void StartNetworkDuringLoad();

    /// Logs in once per run, if the player wants that.
    void InitOnlineLogin();

    /// Whose background the menus show, by chance.
    int ChooseFEBackground();
    static int FindEditionIndex(std::string_view name); // the number of editions for an unknown one

    /// The scenarios and campaigns of the active mod. The front end loads them while it starts.
    bool LoadModLoadInit();
    void UnloadModLoadInit();

    /// Writes the statistics graph's channels to a file while it is on.
    void SetStatGraphFileOutput(bool on) override;

    /// 0 or less: off.
    void SetFixedFrameRate(float framesPerSecond);

    /// Into the list of files of the option "filelog".
    void AddLogComment(const char* text) override;

    /// Frames before this one, in which the device may not be drawn to.
    void ApplyPendingDeviceReset();

    // What a match asks for.

    std::u16string GetPlayerName() const override;
    const char* GetBuildNumber() const override { return BuildInfo::Number; }
    uint32_t GetSimulationChecksum() const override;
    std::optional<bool> IsMatchHost() const override;
    void ReportStats() override;
    void OnMatchLoaded() override { mData->firstFrameAfterLoad = true; }
    void SetFrameTimeSource(std::unique_ptr<AppTimer> timer) override;
    bool IsUiShown() const override { return mData->renderUi; }
    bool IsPerformanceTest() const override
    {
        return mData->frontEnd && mData->frontEnd->IsPerformanceTest();
    }
    bool IsUnattended(float seconds) const override;
    LuaConfig* GetProfileConfig() override;
    void SaveProfile() override;
    bool SaveSettings() override;
    const KeyCombinations* FindKeyBindings(int command) const override;

private:
    friend class StartupSteps;

    bool InitGlobal();
    bool StartDevices();
    bool StartFrontEnd();
    void ShutFrontEnd();
    void StopDevices();

    void ProcessTransition();
    void StartGameByType();
    bool StartGameObj();
    void GoOnWithCampaign();
    void EndCampaign();
    void TransitionGameStop();
    void TransitionGameLoad();
    void TransitionRestart();
    void TransitionRestartFE();
    void TransitionNetworkQuit();
    ScenarioDesc FindRestartScenario() const;
    void EndRecordings();
    void LeaveMatch(bool keepCampaign);
    void LeaveForMenus(int startType, const ScenarioDesc* savedGame = nullptr);
    void FailStart(int32_t reason);
    static void BlankScreen();

    bool OnInput(const Plat::InputEvent& event, bool taken);
    void OnConsoleShown(bool isShown);
    bool OnProfileSelected();
    void OnProfileReleased();

    bool IsFrameActive() const;
    float GetGameDelta(float frameTime) const;

    /// Gives the number of the simulation's frames.
    int UpdateMatch(bool isActive, float seconds, FrameStatistics::Sections& sections);
    void UpdateDebugTools(bool isActive);
    void UpdateNetwork(float frameTime);
    void DrawPerformance() const;
    void UpdateSound(float frameTime);
    void RenderFrame(float frameTime);
    void CheckDeviceWhileInactive();
    bool IsMatchRunning() const;

    std::unique_ptr<GameAppData> mData;
    std::unique_ptr<FrontEndFactory> mMenus, mScriptedFrontEnd;
    Plat::Timer mSinceStart;
    bool mIsFirstFrame = true;
    bool mIsScriptDone = false;
    bool mIsDeviceResetPending = false;
};
