#pragma once

#include <memory>

#include "kits/pack/HostInterfaces.h"
#include "match/MatchUI.h"

class GameLoadScreen;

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
    void OnLocalPlayerChanged(std::uint32_t simPlayerId) override;
    void ShowPauseMenu() override;
    void EnableInput(bool disable) override;
    void SetTutorialMode(bool on) override { mIsTutorial = on; }
    void ShowHudMessage(const char16_t* text) override;
    void HideHudMessage(const char16_t* text) override;
    void ShowMessageText(const char16_t* text) override;
    UIInterface* GetInterface() override { return this; }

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
    const char* GetVersionString() override;
    bool IsBindingEvent(int command, const Plat::InputEvent* event) override;
    bool IsBindingEventOfKind(int command, int kind, const Plat::InputEvent* event) override;
    bool IsBindingDown(int command) override;
    void SetFogTint(bool on) override;
    bool IsFogTintEnabled() override;
    void SetLocalTeam(int team) override { mLocalTeam = team; }
    bool IsTutorialMode() override { return mIsTutorial; }

private:
    void UpdatePauseBanner();
    void UpdateCursor();

    GameObj& mMatch;
    std::unique_ptr<GameLoadScreen> mLoadScreen;
    std::unique_ptr<GameMapInterface> mMinimap, mTacticalMap; // from Init to Shutdown
    bool mIsCursorKept = false; // its visibility, while the load screen shows it
    bool mIsReady = false;
    bool mIsPauseShown = false;
    int mInputDisabledBy = 0; // calls that are not balanced yet
    bool mIsTutorial = false;
    int mLocalTeam = 0;
};
