#pragma once

#include <optional>

#include "kits/pack/GuiInterface.h"
#include "kits/pack/HostInterfaces.h"
#include "mods/halvorn/Banners.h"
#include "mods/halvorn/Battlefield.h"
#include "mods/halvorn/ScriptLibraries.h"
#include "mods/halvorn/Selection.h"

namespace Halvorn
{
class Simulation;

/// What the local player sees and commands during a match: the world, selection, orders, banners, and the
/// question at the end.
class Hud final : public DLLGuiInterface, private HudSkipSink
{
public:
    /// A question at the end that nobody answers is answered by leaving.
    static constexpr float LeaveSeconds = 30;

    explicit Hud(Simulation&);

    void RegisterLibraries(LuaConfig& console) override { mConsole.RegisterFunctions(console); }
    void UnregisterLibraries(LuaConfig& console) override { mConsole.UnregisterFunctions(console); }

    /// The HUD looks at the world anew each frame, so it needs no word of single things.
    void OnEntityCreated(Entity*) override {}
    void OnSquadCreated(Squad*) override {}

    HudSelection* GetSelection() override { return &mSelection; }
    HudSkipSink* GetSkipSink() override { return this; }
    void StartHUD() override;
    const char* GetCursorName() override { return nullptr; }
    void Init(Player* local, const HudContext*) override;
    void Shutdown() override;
    void OnLocalPlayerChanged(Player*) override;
    void Update(float frameSeconds) override;
    void SetInputDisabled(bool off, bool) override { mIsInputDisabled = off; }
    void SetPlayerSwitchingInPlayback(bool on) override { mCanSwitchPlayers = on; }

    void SetPlayerDropped(uint32_t id, int reason) override;
    void ShowSlowMachineNotice(uint32_t id, bool local) override;
    void SaveState(Chunky& out) override { mSelection.Save(out); }
    void OnLocalGameOver() override;
    void RestoreState(Chunky& in) override { mSelection.Load(in); }
    void ShowMessage(const char16_t* text) override { mBanners.Show(text ? text : u""); }
    void HideMessage(const char16_t* text) override { mBanners.Hide(text ? text : u""); }
    void ShowMessageText(const char16_t* text) override { mBanners.ShowNotice(text ? text : u""); }
    void ShowHud(bool on, int) override;

    // What the player's hands do. Without a living local player nothing happens.

    void Select(const std::vector<Entity*>&, bool add);

    /// A right click: squads attack an enemy and go anywhere else. A selected building sends what it makes
    /// there.
    void OrderTo(Math::Vector2f place, Entity* target, bool append);
    void AttackMove(Math::Vector2f place, bool append);
    void Stop();
    void Produce(uint8_t index);

    std::vector<Entity*> GetSelectedEntities() const;
    std::u16string GetBannerText() const { return mBanners.GetText(); }
    bool IsVisible() const { return mIsStarted && mIsVisible; }

    /// Empty until the game is over for the local player.
    std::u16string GetResultText() const;

    /// The answer to the question at the end; also given when the time is up.
    void Leave();

private:
    void OnStarted(int) override {}
    void OnSkipped(int) override {}
    Player* GetLocalPlayer() const;
    Player* GetCommander() const; // null when he can't give orders

    Simulation& mSimulation;
    HudContext mContext;
    uint32_t mLocalPlayerId = 0;
    bool mIsStarted = false, mIsVisible = true, mIsInputDisabled = false, mCanSwitchPlayers = false;
    Selection mSelection;
    Banners mBanners;
    Battlefield mBattlefield{*this};
    std::optional<float> mSecondsToLeave; // while the question stands
    HudLibrary mConsole;
};
}
