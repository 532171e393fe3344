#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "kits/pack/Fwd.h"
#include "match/MatchPeers.h"
#include "match/SimulationController.h"

class AppData;
class GameRecorder;
class GameVis;
class GEWorld;
class MatchChat;
class MatchUI;
class PerformanceRecorder;
class Player;
class World;
struct GameInfo;
struct MatchEnd;

/// What the HUD gets of the view. Null where nothing is drawn.
struct MatchView
{
    GameCameraInterface* gameCamera = nullptr;
    CameraInterface* camera = nullptr;
    CameraHitTesting* hitTesting = nullptr;
    TerrainAnimatorInterface* terrainAnimator = nullptr;
    SimVisInterface* simVis = nullptr;
};

/// The current match. The object lives as long as the application runs and is idle between matches.
///
/// StartGameObj shows the load screen. Each Update then runs one step of the load list, until the mission
/// begins; from then on each Update plays. Every way to end a match stores the reason in the MatchEnd and
/// requests a transition of the application, which calls ShutdownGameObj and so frees everything.
///
/// What lies above the match is reached through AppServices, CampaignServices, MatchUI, MatchChat, GameVis
/// and the work registered with GameObjLoader. Main thread only.
class GameObj : public LockstepClient
{
public:
    struct Data; // for the files of the match itself

    enum Status : int
    {
        Loading = 0,
        LoadingCounterattack = 1,
        Playing = 2 // also while idle
    };

    enum LeaveKind : int
    {
        QuitProgram = 0,
        StopGame = 1,
        RestartGame = 2
    };

    // A DropReason, for those who hand it over as a number.
    static constexpr int ConnectionLost = int(DropReason::ConnectionLost);
    static constexpr int Surrender = int(DropReason::Surrendered);
    static constexpr int KickedOut = int(DropReason::Kicked);
    static constexpr int OutOfSync = int(DropReason::OutOfSync);

    /// The setup of the match, how it ended, and the recorder belong to the application and outlive this. The
    /// recorder may be null. There is one GameObj at a time.
    GameObj(GameInfo& info, MatchEnd& end, GameRecorder* recorder);
    ~GameObj() override;
    GameObj(const GameObj&) = delete;
    GameObj& operator=(const GameObj&) = delete;

    static GameObj* Get(); // null when there is none

    // A match from its start to its end ---------------------------------------------------------------------

    /// Starts what the setup describes. The setup has been validated and handed to the mod; a replay has been
    /// opened. peers: only in networked matches.
    void StartGameObj(std::unique_ptr<SynchronizationInterface> synchronization,
                      std::unique_ptr<MatchPeers> peers = nullptr);

    /// One frame of the application: a step of the load, or play. Answers how many frames were simulated.
    int Update(bool isWindowActive, float seconds);

    /// Ends the match, also one that is still loading; harmless when there is none. keepCampaign: the
    /// campaign does not move on.
    void ShutdownGameObj(bool keepCampaign);

    /// Goes on in the same world with the mission of that name.
    void StartCounterattack(const std::string& scenarioName);

    /// The local player leaves: he surrenders where others play on, and what he wants comes when the match is
    /// over.
    void LeaveGame(LeaveKind kind);

    // The same without a surrender, for a match that is over.
    void StopMatch();
    void RestartMatch();

    Status GetStatus() const;
    bool IsLoading() const { return GetStatus() != Playing; }
    bool IsRunning() const; // from StartGameObj to ShutdownGameObj
    bool IsMatchOver() const;
    bool IsErrorShown() const; // of a script; until the match is resumed

    /// False while the input is disabled, and in a state that a loaded game could not resume: in a cinematic,
    /// in the middle of a mission's event, after the end.
    bool CanSave() const;

    // Time --------------------------------------------------------------------------------------------------

    /// Stops or resumes the simulation and all sounds; withMusic: the music, too.
    void SetPaused(bool isPaused, bool withMusic);

    /// As menus do it: not while people on other machines play along.
    void RequestPause(bool isPaused, bool withMusic);
    bool IsPaused() const;

    /// Ends the simulation for good; what is seen goes on.
    void HaltMatch();

    void SetSimRate(float framesPerSecond);
    float GetSimRate() const;
    void SetSimFrameCap(int frames);

    /// For cinematics: off, the world stands still while everything else goes on.
    void SetSimulationEnabled(bool isEnabled);
    bool IsSimulationEnabled() const;
    uint32_t GetCurrentFrame() const; // 0 without a world

    // Players -----------------------------------------------------------------------------------------------

    /// Null for empty slots. An index past the end is a fatal error.
    Player* GetSimPlayer(uint32_t slot) const;
    Player* GetLocalPlayer() const;                       // null: none, as in replays
    void KillSimPlayer(int reason, uint32_t simPlayerId); // reason: a DropReason

    /// Takes effect with the next Update. Of a replay: whose eyes it is seen with.
    void SetPendingLocalPlayer(uint32_t simPlayerId);

    /// A computer player gives the local player's orders. False when one does already.
    bool SwitchLocalPlayerToAI();

    /// Exchanges the local player with a computer player of this machine. False: nothing has changed.
    bool SwitchLocalPlayer(uint32_t simPlayerId);

    /// The player of a station that is gone goes on under a computer player of the target.
    void MigrateAIPlayer(uint32_t slot, StationId target, bool wasHuman);

    // Computer players in saved games.
    void WriteAIChunks(Chunky& out) const;
    void ReadAIChunks(Chunky& in);

    // Peers of a networked match ----------------------------------------------------------------------------

    /// cause: a PeerLink::Cause.
    void OnRemoteStationDisconnected(StationId station, uint64_t userId, int cause);
    void OnLocalStationDisconnected();
    void DropLocalPlayer(int reason); // a DropReason
    void OnKickedOut(bool withMessage);
    void OnLeftBehind(); // the others went on while this machine stood still
    void OnPlayerLagging(StationId station);
    void ShowSlowMachineNotice(StationId station);
    void AnnounceDroppedStation(StationId station, DropReason reason); // to the local player
    void RecordAnnouncedReason(StationId station, int reason);         // a DropReason

    /// The next Update disconnects and leaves.
    void RequestKickOut();

    // Votes about lagging stations; see MatchPeers. Without peers they answer 0 and do nothing.
    int GetLagVoteState(StationId station) const;
    int CountKickVotes(StationId station) const;
    void VoteToKick(StationId station, bool kick);
    bool IsPeerThere(StationId station) const;   // also false when this machine has left the session
    bool IsPeerWaiting(StationId station) const; // the next frame waits for his orders
    std::optional<float> GetPeerLoadProgress(uint64_t userId) const;

    // What a replay holds beside the orders -----------------------------------------------------------------

    void RecordCommand(const RecordedGameObjCommand& command);
    void RecordChatLine(const ChatLine& line);

    // Ends and errors ---------------------------------------------------------------------------------------

    void OnOutOfSync(uint32_t frame, StationId station, bool isInitialState);
    void OnFatalVeskError(const char* text);
    void OnVeskWarning(const char* text);
    void OnScriptsHalted(const char* text);
    void OnFatalAIError();

    /// Of scripts and computer players, until the player resumes the match. To be repeated when the interface
    /// begins: it comes after the first scripts.
    void ShowErrors();

    // LockstepClient.
    uint32_t GetLocalPlayerId() const override;
    void ReplayRecordedCommand(const RecordedGameObjCommand& command) override;
    void SchedulePeerForDestruction(StationId station, uint32_t frame) override;
    void OnPlaybackOver() override;
    void OnSyncError(uint32_t frame, StationId station) override;

    // What belongs to the match -----------------------------------------------------------------------------

    bool IsCampaign() const;
    bool IsSkirmish() const;
    bool IsMultiplayer() const;
    bool IsPlayback() const;

    GameInfo& GetInfo() const;
    MatchEnd& GetEnd() const;

    // Null outside a match, or until the load has come to them.
    GEWorld* GetGameWorld() const;
    World* GetWorld() const;
    SimulationController* GetController() const;
    MatchUI* GetUI() const;
    GameVis* GetVis() const;
    MatchChat* GetChat() const;
    MatchPeers* GetPeers() const;

    /// The step "UI System" brings them; at its unload they go back to null.
    void SetView(const MatchView& view);
    const MatchView& GetView() const;

    /// What a saved game holds for the load steps that come after the world.
    AppData& GetAppData() const;
    PerformanceRecorder& GetPerformanceRecorder() const;

    void StopMusic();

private:
    struct Course;

    void BeginLoadScreen();
    void LoadStep();
    void FinishLoad();
    void TryBeginMission();
    void WaitForPeers();
    void BeginMission();

    void UpdateSoundAndPause(bool isWindowActive);
    int Simulate(float seconds);

    void OnLocalPlayerDefeated();
    bool TellOfKick();
    bool TellOfAbsence();

    void GameOver();
    void ReportEarlyVictory();
    void GoOnAfterEnd();
    void DoGameOverPopup();
    void EndForLocalPlayer(DropReason reason, uint32_t endReason);
    void LeaveSession(DropReason reason);
    void PauseAfterError(bool& isErrorShown);
    int FindErrorNotice() const;
    void LeaveUnattended();
    void EndCampaignMission(bool keepCampaign);
    void LogMissionEnd();

    std::unique_ptr<Data> mData;
};
