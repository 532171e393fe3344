#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "kits/host/Input.h"

class AppTimer;
class LuaConfig;
struct ScenarioDesc;

/// What a match asks of the application around it.
///
/// The application derives from this, and answers from its construction to its destruction.
class AppServices
{
public:
    /// Moves between menus and matches, as RequestTransition takes them.
    enum Transition : int
    {
        NoTransition = 0,
        StartGame = 1,
        StartCampaignMission = 2,
        StopGame = 3,
        LoadGame = 4,
        RestartGame = 5,
        RestartFrontEnd = 6,
        StartPlaybackGame = 7,
        StartNetworkPlayback = 8,
        QuitNetwork = 9
    };

    enum State : int
    {
        InFrontEnd = 0,
        InMatch = 1,
        InNeither = 2
    };

    /// The newest one that lives. There must be one.
    static AppServices& Get();

    AppServices();
    virtual ~AppServices();
    AppServices(const AppServices&) = delete;
    AppServices& operator=(const AppServices&) = delete;

    /// The name of the current player profile.
    virtual std::u16string GetPlayerName() const = 0;

    /// Build and time of the build, as they stand in replays and in the corner of a screen.
    virtual const char* GetBuildNumber() const = 0;

    /// Of all that decides how a match goes on: the program's simulation and the mod's files.
    virtual uint32_t GetSimulationChecksum() const = 0;

    /// Whether this machine hosts the networked match; empty without a network.
    virtual std::optional<bool> IsMatchHost() const = 0;

    virtual State GetState() const = 0;

    /// The transition in progress. During a restart, resources that are needed again may stay loaded.
    virtual int GetCurrentTransition() const = 0;
    bool IsRestarting() const
    {
        const int transition = GetCurrentTransition();
        return transition == RestartGame || transition == RestartFrontEnd;
    }

    /// Carried out early in the next frame; the last request of a frame counts.
    virtual void RequestTransition(int transition) = 0;

    /// After a campaign's mission: goes on with the next one, in the same world or in its own.
    virtual void CheckCounterAttack() = 0;

    /// Ends the program after this frame.
    virtual void Quit(int exitCode) = 0;

    /// Covers the screen until the menus are back.
    virtual void ShowRestartingForm() = 0;

    /// Reports the results and statistics of the match to the online service.
    virtual void ReportStats() = 0;

    /// Into the list of files that the option "filelog" writes.
    virtual void AddLogComment(const char* text) = 0;

    /// All that was needed for the match has been loaded.
    virtual void OnMatchLoaded() = 0;

    /// Replaces the platform's timer as the clock of the match; null brings that back.
    virtual void SetFrameTimeSource(std::unique_ptr<AppTimer> timer) = 0;

    /// False: the screens are neither updated nor drawn.
    virtual bool IsUiShown() const = 0;

    /// The menus started this match only to measure the machine.
    virtual bool IsPerformanceTest() const = 0;

    /// Nobody will go on with a match that has stood still for so long. A script has started it, the console
    /// has no timers, and there is no window, or nobody has played in it.
    virtual bool IsUnattended(float seconds) const = 0;

    /// Settings of the current player profile; null without one. They are saved with the profile.
    virtual LuaConfig* GetProfileConfig() = 0;

    /// The keys of a command of the HUD, each combination held together; any of them will do. Null for an
    /// unknown command.
    using KeyCombinations = std::vector<std::vector<Plat::InputKey>>;
    virtual const KeyCombinations* FindKeyBindings(int command) const = 0;

    /// Writes the statistics graph's channels to a file while it is on.
    virtual void SetStatGraphFileOutput(bool on) = 0;

    /// Saves the running match among those of its kind: the open campaign's, or the skirmishes. `type` is a
    /// ScenarioDesc::SaveType. False: nothing was written. `out` describes the saved game.
    virtual bool SaveGame(const std::u16string& title, uint32_t type, ScenarioDesc& out) = 0;

    /// Loads a saved game in place of the running match.
    virtual void SetScenarioRecord(const ScenarioDesc& save) = 0;

    /// Keeps the last recording under that name; one that is being made ends with that. False: nothing was
    /// written. `path` is where.
    virtual bool SaveReplay(std::string& path, const std::u16string& name) = 0;

    /// The settings of the current player profile, if there is one.
    virtual void SaveProfile() = 0;

    /// What the player chose in the options, at once: the program may never come to its orderly end. False
    /// when it can't be written.
    virtual bool SaveSettings() = 0;
};
