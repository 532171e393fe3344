#pragma once

#include <memory>

#include "kits/pack/HostInterfaces.h"
#include "match/MatchUI.h"

class GameLoadScreen;
class TeamColours;

/// The interface of one match: the program's own screens, and the bridge to the HUD, which belongs to the
/// mod.
class GameUI final : public MatchUI, public UIInterface
{
public:
    explicit GameUI(GameObj& match);
    ~GameUI() override;

    /// From now on matches have an interface.
    static void Register();

    void ShowLoadScreen() override;
    void SetLoadProgress(float fraction) override;
    void ShowWaitingForPeers() override;
    void SetLoaded() override;
    bool IsWaitingForPlayer() const override;
    void DismissLoadScreen() override;

    void Init() override;
    void Shutdown() override;
    bool IsReady() const override { return mIsReady; }
    void Update(float seconds) override;
    void OnLocalPlayerChanged(uint32_t simPlayerId) override;
    void ShowPauseMenu() override;
    void BlockInput(bool isBlocked) override { EnableInput(isBlocked); }
    void EnableInput(bool disable);
    bool IsInputDisabled() const override { return mIsInputDisabled; }
    void SetTutorialMode(bool on) override { mIsTutorial = on; }
    void SetTutorialButton(int section, bool isEnabled, const LocString& text, const LocString& help,
                           const char* tick, const LuaConfig::RefFunction& onPressed) override;
    void ShowHudMessage(const char16_t* text) override;
    void HideHudMessage(const char16_t* text) override;
    void ShowMessageText(const char16_t* text) override;
    bool ShowMessageBox(const LocString& title, const LocString& text, Buttons buttons,
                        std::function<void()> onClosed) override;
    void AddPlayerToVoteOn(StationId from, StationId lagging) override;
    void RefreshLagVotes() override;
    UIInterface* GetInterface() override { return this; }

    // For the dialogs.

    GameObj& GetMatch() { return mMatch; }
    void ApplyTeamColours(); // as the settings say
    void Ask(const LocString& question, std::function<void()> onYes);
    void Tell(const LocString& title, const LocString& text);

    /// A notice that can be turned off. The callback gets whether it was accepted and whether the player
    /// wants to see it again. False: too many are open.
    bool ShowNotice(const LocString& title, const LocString& text, bool canDecline, int id,
                    std::function<void(bool isAccepted, bool isTicked, int id)> onAnswer);

    // What the HUD asks for.

    /// Escape skips a cinematic.
    bool OnInputEvent(const Plat::InputEvent& event) override;
    GameMapInterface* GetMinimap() override { return mMinimap.get(); }
    GameMapInterface* GetTacticalMap() override { return mTacticalMap.get(); }
    SimVisInterface* GetSimVis() override;
    AppChatInterface* GetChat() override;
    void SetSimPause(bool isPaused, bool withMusic) override;
    bool IsSimPaused() override;
    bool IsNISSimulationEnabled() override;
    void SetSimRate(float framesPerSecond) override;
    float GetSimRate() override;
    void Reserved() override {}
    void ShowSaveReplayPrompt() override;
    void ShowLoadMenu() override;
    void LeaveGame(bool counterAttack) override;
    void QuitToFrontEnd() override;
    int FindPlayerSlot(int simPlayer) override;
    std::optional<MathPrim::PackedColour> FindPlayerColour(uint32_t simPlayer) override;
    const char* GetVersionString() override;
    bool IsBindingEvent(int command, const Plat::InputEvent* event) override;
    bool IsBindingEventOfKind(int command, int kind, const Plat::InputEvent* event) override;
    bool IsBindingDown(int command) override;
    void SetFogTint(bool on) override;
    bool IsFogTintEnabled() override;

    /// The match is seen as that simulation player from the next frame on.
    void SetLocalTeam(int simPlayer) override;
    bool IsTutorialMode() override { return mIsTutorial; }

private:
    struct Dialogs;

    void AskToWriteAgain();
    void UpdatePauseBanner();
    void UpdateCursor();

    GameObj& mMatch;
    std::unique_ptr<GameLoadScreen> mLoadScreen;
    std::unique_ptr<GameMapInterface> mMinimap, mTacticalMap; // from Init to Shutdown
    std::unique_ptr<Dialogs> mDialogs;                        // from Init to Shutdown
    std::unique_ptr<TeamColours> mColours;
    bool mIsCursorKept = false; // the load screen shows the cursor and restores it
    bool mIsReady = false;
    bool mIsPauseShown = false;
    bool mIsInputDisabled = false; // as the last call of EnableInput asked
    int mInputDisableDepth = 0;    // calls that are not balanced yet
    bool mIsTutorial = false;
    bool mIsOver = false; // the match, at the last update
};
