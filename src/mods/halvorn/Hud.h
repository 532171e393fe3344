#pragma once

#include <optional>
#include <set>

#include "kits/pack/GuiInterface.h"
#include "kits/pack/HostInterfaces.h"
#include "mods/halvorn/Alerts.h"
#include "mods/halvorn/Banners.h"
#include "mods/halvorn/Battlefield.h"
#include "mods/halvorn/ChatPanel.h"
#include "mods/halvorn/CommandPacer.h"
#include "mods/halvorn/HudPanels.h"
#include "mods/halvorn/Losses.h"
#include "mods/halvorn/MapPanel.h"
#include "mods/halvorn/PropDamage.h"
#include "mods/halvorn/ScriptLibraries.h"
#include "mods/halvorn/Selection.h"
#include "mods/halvorn/Sight.h"
#include "mods/halvorn/Territory.h"

namespace Halvorn
{
class Simulation;
struct Services;

/// What the HUD knows of the running match. The next one begins with all of it anew, also in the same world.
class HudCourse
{
protected:
    HudContext mContext;
    uint32_t mLocalPlayerId = 0;
    bool mIsStarted = false, mIsVisible = true, mIsInputDisabled = false, mCanSwitchPlayers = false;
    bool mIsCinematicShown = false, mIsWorldAlone = false;
    bool mIsAttackMoveNext = false, mIsLargeMapShown = false;
    std::vector<uint32_t> mArmedPlayers;  // ids of those who had forces when last seen
    std::set<uint32_t> mLeavers;          // ids; the simulation hears of them some frames later
    bool mIsEscapeDown = false;           // pressed while nothing lay over the HUD
    std::optional<size_t> mRecalledGroup; // by the last key press, while a second one counts as a double one
    float mSecondsToDoublePress = 0;
    float mWindowAspect = 0; // when the widgets were placed
    Banners mBanners;
    std::u16string mWatchedLine;           // of the banners: whose view a recording shows
    std::optional<bool> mIsOutsideUnknown; // as the map was last told
    bool mWasFogShown = false;
    Territory mTerritory;
    Alerts mAlerts;
    Losses mLosses;
    std::optional<float> mSecondsToLeave; // while the question stands
};

/// What the player has found, chosen and looked at. It lasts as long as the world: a counterattack goes on
/// with it.
class HudMemory
{
protected:
    Selection mSelection;
    Sight mSight;
    uint32_t mViewerId = 0; // the player who has chosen where the camera looks; 0: nobody yet
};

/// What the local player sees and commands during a match. The parts of the screen belong to classes of their
/// own; here stands what they share: the selection, the orders, and what the keys do. It lives as long as the
/// world.
class Hud final : public DLLGuiInterface, private HudSkipSink, private HudCourse, private HudMemory
{
public:
    static constexpr const char* ScreenName = "halvorn_hud";

    /// After so long without an answer to the question at the end the match is left.
    static constexpr float LeaveSeconds = 30;

    static constexpr MathPrim::PackedColour GoalColour = 0xFFFFD040;

    /// Letters for the squads that can be made, in their order.
    static constexpr char BuildKeys[] = {'Q', 'W'};

    Hud(Simulation&, const Services&);

    void RegisterLibraries(LuaConfig& console) override { mConsole.RegisterFunctions(console); }
    void UnregisterLibraries(LuaConfig& console) override { mConsole.UnregisterFunctions(console); }

    /// The HUD looks at the world anew each frame, so it needs no word of single things.
    void OnEntityCreated(Entity*) override {}
    void OnSquadCreated(Squad*) override {}

    HudSelection* GetSelection() override { return &mSelection; }
    HudSkipSink* GetSkipSink() override { return this; }
    void StartHUD() override;
    const char* GetCursorName() override;
    void Init(Player* local, const HudContext*) override;
    void Shutdown() override;
    void OnLocalPlayerChanged(Player*) override;
    void Update(float frameSeconds) override;
    void SetInputDisabled(bool off, bool) override { mIsInputDisabled = off; }
    void SetPlayerSwitchingInPlayback(bool on) override { mCanSwitchPlayers = on; }

    void SetPlayerDropped(uint32_t id, int reason) override;
    void ShowSlowMachineNotice(uint32_t id, bool local) override;
    void SaveState(Chunky& out) override;
    void OnLocalGameOver() override;
    void RestoreState(Chunky& in) override;
    void ShowMessage(const char16_t* text) override { mBanners.Show(text ? text : u""); }
    void HideMessage(const char16_t* text) override { mBanners.Hide(text ? text : u""); }
    void ShowMessageText(const char16_t* text) override { mBanners.ShowNotice(text ? text : u""); }

    void ShowHud(bool on, int) override;

    /// For screenshots: neither the HUD nor the fog of war.
    void ShowWorldAlone(bool on);

    // What the player's hands do. Without a living local player nothing happens.

    /// add: to those that are selected. Those that are selected already are taken out then.
    void Select(const std::vector<Entity*>&, bool add);

    /// A right click: squads attack an enemy and go anywhere else. A selected building sends what it makes
    /// there.
    void OrderTo(Math::Vector2f place, Entity* target, bool append);
    /// An attack, when a player's own thing is pointed at. A house is not what one means there.
    void AttackMove(Math::Vector2f place, Entity* target, bool append);
    void Stop();

    /// By the selected building, or the first that can.
    void Produce(uint8_t index);
    void CancelProduction(uint8_t index); // the last of them

    /// The next left click says where to. Taking it and cancelling it answer whether it was so.
    void PrepareAttackMove();
    bool TakeAttackMove() { return std::exchange(mIsAttackMoveNext, false); }
    bool CancelAttackMove() { return TakeAttackMove(); }

    void LookAt(const Math::Vector3f& place);
    void ToggleLargeMap();
    void ShowMenu();

    /// At the end. The question stands as long as at first.
    void SaveReplay();

    /// The answer to the question at the end; also given when the time is up.
    void Leave();

    // What the parts of the screen show.

    std::vector<Entity*> GetSelectedEntities() const;
    Entity* GetProducer() const; // null: nothing can be made
    std::u16string GetBannerText() const { return mBanners.GetText(); }
    bool IsVisible() const { return mIsStarted && mIsVisible && !mIsCinematicShown; }
    bool IsCinematicWaiting() const;         // paused, until a key is pressed
    std::u16string GetCinematicHint() const; // why, and what to do; else empty
    bool IsMission() const;
    bool IsCampaignOpen() const; // after the mission comes the next one, or this one again
    bool CanCommand() const { return mContext.commands; } // not in a recording
    bool HasSupplies() const;
    bool HasVictoryPoints() const;
    Direction::Goal GetGoal() const; // none once the match is over
    const Sight& GetSight() const { return mSight; }
    const Alerts& GetAlerts() const { return mAlerts; }
    const Losses& GetLosses() const { return mLosses; }
    bool IsEnemy(const Entity&) const; // one that can be attacked
    MathPrim::PackedColour GetSideColour(const Player* owner) const;

    /// Empty until the game is over for the local player.
    std::u16string GetResultText() const;
    std::u16string GetReasonText() const; // of the result; missions tell theirs as they go
    bool HasWon() const;
    float GetSecondsToLeave() const { return mSecondsToLeave.value_or(0); }

    static bool IsShiftHeld(const Plat::InputEvent&);

private:
    void OnStarted(int) override {}
    void OnSkipped(int) override {}
    Player* GetLocalPlayer() const;
    Player* GetSelector() const;  // null when he can't select
    Player* GetCommander() const; // null when he can't give orders

    void OpenScreen();
    void CloseScreen();
    void PlaceWidgets();
    void WatchPlayers(World&, const Player& local);
    void OnForcesLost(const Player&, bool isLocal);
    void WatchCinematics();
    void ResumeCinematic();
    void ShowSight();
    void ShowTerritory();
    bool OnKey(const Plat::InputEvent&);
    bool OnEscape();
    bool PressKey(const Plat::InputEvent&);
    void UseGroup(size_t number, const Plat::InputEvent&);
    void SelectHome();
    void WatchNextPlayer();
    void Acknowledge(Math::Vector2f place, bool isAttack);
    void Refuse(int text);

    Simulation& mSimulation;
    const Services& mServices;
    PropDamage mPropDamage;
    CommandPacer mCommands;
    Battlefield mBattlefield{*this};
    MapPanel mMinimap{*this, "minimap", false}, mLargeMap{*this, "tactical_map", true};
    HudPanels mPanels{*this};
    ChatPanel mChat;
    HudLibrary mConsole;
};
}
