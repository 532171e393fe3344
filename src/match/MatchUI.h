#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "kits/phrase/Localizer.h"
#include "kits/script/LuaConfig.h"
#include "net/core/StationId.h"

class GameObj;
class UIInterface;

/// The screens of one match as the match itself sees them: load screen, dialogs, banners, and the way to the
/// HUD. Texts are wanted for the call only.
///
/// Whoever makes the screens derives from this. Without anybody a match runs without an interface and waits
/// for no key.
class MatchUI
{
public:
    enum Buttons : int
    {
        OkButton = 1,
        LeaveButton = 4
    };

    virtual ~MatchUI() = default;

    // The load screen. It lives from Show to Dismiss, and may come again for a counterattack.

    virtual void ShowLoadScreen() {}
    virtual void SetLoadProgress(float /*fraction*/) {}
    virtual void ShowWaitingForPeers() {}

    /// The player may begin.
    virtual void SetLoaded() {}

    /// Until the player begins; false where nobody is asked.
    virtual bool IsWaitingForPlayer() const { return false; }

    /// What was whispered while loading goes to the chat.
    virtual void DismissLoadScreen() {}

    // The match.

    /// When the world, its players and the camera are there.
    virtual void Init() {}
    virtual void Shutdown() {}

    /// From Init to Shutdown. Outside, banners and boxes don't show.
    virtual bool IsReady() const { return false; }
    virtual void Update(float /*seconds*/) {}
    virtual void OnLocalPlayerChanged(std::uint32_t /*simPlayerId*/) {}

    virtual void ShowPauseMenu() {}

    /// Calls count: the HUD gets its input back when the last one that took it away gives it back.
    virtual void EnableInput(bool /*disable*/) {}
    virtual void SetTutorialMode(bool) {}

    /// One of the six sections of the tutorial's menu, from 0. tick: the picture that marks it; "" for none.
    virtual void SetTutorialButton(int /*section*/, bool /*isEnabled*/, const LocString& /*text*/,
                                   const LocString& /*help*/, const char* /*tick*/,
                                   const LuaConfig::RefFunction& /*onPressed*/)
    {}

    /// A banner that stays until it is hidden.
    virtual void ShowHudMessage(const char16_t*) {}
    virtual void HideHudMessage(const char16_t*) {}

    /// A line that goes by itself.
    virtual void ShowMessageText(const char16_t*) {}

    /// False when there is no box to show it. onClosed may be empty.
    virtual bool ShowMessageBox(const LocString& /*title*/, const LocString& /*text*/, Buttons,
                                std::function<void()> /*onClosed*/)
    {
        return false;
    }

    /// The local player may now vote against a player who holds up everybody.
    virtual void AddPlayerToVoteOn(StationId /*from*/, StationId /*lagging*/) {}
    virtual void RefreshLagVotes() {}

    /// What the HUD holds; null without an interface.
    virtual UIInterface* GetInterface() { return nullptr; }

    using Factory = std::unique_ptr<MatchUI> (*)(GameObj&);

    /// Null: matches have no interface.
    static void Register(Factory factory);
    static std::unique_ptr<MatchUI> Create(GameObj& match); // never null
};
