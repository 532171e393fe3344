#pragma once

#include <cstdint>
#include <exception>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "app/FrontEnd.h"
#include "frontend/core/startup/AppRestartingForm.h"
#include "frontend/setup/ScriptedLobby.h"
#include "kits/fault/Fault.h"
#include "kits/host/Time.h"
#include "kits/script/LuaBinding.h"
#include "match/setup/GameInfo.h"

/// Sets a match up from a Lua script, without any screen: for tests, measurements and replays that run by
/// themselves. The option "Init" names the script.
///
///     function SCRIPT_Before() SetGameSkirmishMP("2p_demo") return true end   -- which match
///     function SCRIPT_Connect() ... SetPlayerReady(0) end                     -- who plays
///     function SCRIPT_GameStart() end                                         -- may be left out
///
/// In a networked match SCRIPT_Connect runs again and again until the host calls StartMultiplayer: see
/// docs/network.md.
///
/// What goes wrong ends the program, and its exit code tells what: see ExitCode. The functions of the script
/// stand in ScriptedFrontEnd2Functions.cpp.
class ScriptedFrontEnd2 final : public FrontEnd
{
public:
    enum class Phase
    {
        Created,
        Initialised, // the script has been read
        Before,      // SCRIPT_Before runs, or nothing came after it
        Connect,     // SCRIPT_Connect runs
        GameStart,   // the match was asked for
        After        // the match is over
    };

    /// The program's exit codes; a shell sees them modulo 256.
    enum ExitCode : int
    {
        Finished = 0,
        ModLoadFailed = 4,
        InitialiseFailed = -2, // no such script, an error in it, or no player profile
        BeforeFailed = -4,     // SCRIPT_Before is missing, has failed or gave no answer
        BeforeRefused = -5,    // it answered false
        NoProfile = -6,
        NothingSetUp = -7,  // no kind of game was chosen, or no scenario
        NoConnection = -7,  // the networked match can't be hosted, found or played, or its host has gone
        ConnectFailed = -8, // SCRIPT_Connect is missing or has failed
        SetupInvalid = -9,
        StartInvalid = -14, // SCRIPT_GameStart has spoilt the setup
        MatchFailed = -15,  // the match can't be loaded, or an error has ended it
        ModSetupFailed = -18,
        TeamsInvalid = -20
    };

    explicit ScriptedFrontEnd2(std::string scriptPath);
    ~ScriptedFrontEnd2() override;

    /// Always true: a failure ends the program with the next update, so that its exit code arrives.
    bool Begin(int startType, const FrontEndStartData& data) override;
    void End(bool forMatch) override;
    void Update(bool isActive, float seconds) override;
    void Quit() override { RequestExit(Finished); }
    void ShowRestartingForm() override { AppRestartingForm::ShowStill(); }
    void ShowStartFailure(int32_t reason) override;
    void ShowMatchFailure(const std::u16string& text) override;

    Phase GetPhase() const { return mPhase; }

private:
    using Scenarios = std::vector<ScenarioDesc>;

    void RequestExit(int exitCode);

    /// Who has played in the window reads why, and goes on; else the program ends.
    void EndAfterFailure(const std::u16string& text);

    /// When neither the match nor its scripts have asked for anything else.
    void GoOnAfterMatch();

    // A match, step by step. Each asks for the exit when it answers false.
    bool Initialize();
    bool LoadScript();
    bool SelectAnyProfile();
    bool RunBefore();
    bool OnConnect();
    void StartMatch();

    /// From now on this is a networked match.
    ScriptedLobby& EnterNetwork();

    /// Once in a while until it begins.
    void UpdateLobby();

    /// Runs a function of the script. False when there is none or when it fails; with an answer to give, also
    /// when it gives none.
    bool CallHook(const char* name, bool* answer);

    // The functions of the script.
    void RegisterLuaFunctions();
    void RegisterProfileFunctions();
    void RegisterScenarioFunctions();
    void RegisterCampaignFunctions();
    void RegisterGameFunctions();
    void RegisterOptionFunctions();
    void RegisterPlayerFunctions();
    void RegisterPlayerQueries();
    void RegisterNetworkFunctions();
    void RegisterAccountFunctions();
    void RegisterProgramFunctions();

    /// An error inside a function is traced with the function's name; Lua adds file and line.
    template<class F> void Bind(const char* name, F function)
    {
        BindFunction(name, std::function{std::move(function)});
    }
    template<class R, class... A> void BindFunction(const char* name, std::function<R(A...)> function)
    {
        mBindings.push_back(LuaBinding::MakeObj(mScript, name, [name, function](A... arguments) -> R {
            try
            {
                return function(arguments...);
            }
            catch (const LuaBinding::Exception&)
            {
                dbTimeStampedTracefAux("SFE -- error in function %s", name);
                throw;
            }
        }));
    }
    template<class... A> [[noreturn]] static void RaiseScriptError(const char* format, const A&... arguments)
    {
        LuaBinding::RaiseError(std::string("scripted front-end - ") + format, arguments...);
    }

    // When a function may be called.
    void RequireBefore() const;
    void RequireAfterBefore() const;
    void RequirePlayerSetup() const;
    void RequireConnect() const;

    static GameInfo& GetInfo();
    static bool IsNetworkSetup() { return GetInfo().gameType == GameInfo::Multiplayer; }
    static uint32_t GetSlotCount();
    static GameInfo::PlayerSlot& GetSlot(int index);
    static GameInfo::PlayerSlot& GetLocalSlot(int index);
    static const GameInfo::PlayerSlot& GetTakenSlot(int index, const char* what);
    static uint32_t GetOptionId(const char* code);

    static const ScenarioDesc* FindScenario(const Scenarios& list, std::string_view name);
    void SetUpSkirmish(const char* scenarioName);
    void SetUpCampaignGame(const char* scenarioName);
    void SetUpSavedGame(const char* name);
    void SetUpHost(const char* scenarioName, const char* sessionName);
    void SetUpPlayback(const char* name);
    static void SetUpMap(uint32_t gameType, const ScenarioDesc& scenario, std::u16string_view matchName,
                         const char16_t* playerName);
    static void AddWinCondition(const char* name);
    static void RunConsoleCommand(const std::string& command);

    /// Keeps a text until the next one, for the script to take.
    const char* Keep(std::string text);

    std::string mScriptPath;
    LuaConfig mScript{"ScriptedFrontEnd2", true};
    std::vector<LuaBinding::Obj> mBindings; // go before the script's state
    Scenarios mMultiplayer, mSinglePlayer;
    Phase mPhase = Phase::Created;
    bool mIsExitRequested = false;
    int mExitCode = Finished;
    bool mIsInLobby = false; // a networked match is being set up
    std::unique_ptr<ScriptedLobby> mLobby;
    Plat::Timer mLobbyTimer;
    bool mIsModSetupOpen = false;
    std::string mText;
};

class ScriptedFrontEnd2Factory final : public FrontEndFactory
{
public:
    /// The script's path on the disk; empty: what the option "Init" says when the front end is made.
    explicit ScriptedFrontEnd2Factory(std::string scriptPath = {}) : mScriptPath(std::move(scriptPath)) {}
    std::unique_ptr<FrontEnd> Create() override;

private:
    std::string mScriptPath;
};
