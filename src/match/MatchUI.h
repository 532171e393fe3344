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
class MatchUI
{
public:
    /// As the message box numbers them.
    enum Buttons : int
    {
        YesButton = 1,
        AcceptButton = 4
    };

    virtual ~MatchUI() = default;

    // The load screen. It lives from Show to Dismiss, and may come again for a counterattack.

    virtual void ShowLoadScreen() = 0;
    virtual void SetLoadProgress(float fraction) = 0;
    virtual void ShowWaitingForPeers() = 0;

    /// The player may begin.
    virtual void SetLoaded() = 0;

    /// True until the player starts the mission; always false where no key is asked for.
    virtual bool IsWaitingForPlayer() const = 0;

    /// Private messages received during the load move to the chat.
    virtual void DismissLoadScreen() = 0;

    // The match.

    /// When the world, its players and the camera are there.
    virtual void Init() = 0;
    virtual void Shutdown() = 0;

    /// From Init to Shutdown. Outside, banners and boxes don't show.
    virtual bool IsReady() const = 0;
    virtual void Update(float seconds) = 0;
    virtual void OnLocalPlayerChanged(uint32_t simPlayerId) = 0;

    virtual void ShowPauseMenu() = 0;

    /// Calls count: the HUD gets its input back when the last one that took it away gives it back.
    virtual void BlockInput(bool isBlocked) = 0;
    virtual bool IsInputDisabled() const = 0; // as the last call of BlockInput asked
    virtual void SetTutorialMode(bool) = 0;

    /// One of the six sections of the tutorial's menu, from 0. tick: the picture that marks it; "" for none.
    virtual void SetTutorialButton(int section, bool isEnabled, const LocString& text, const LocString& help,
                                   const char* tick, const LuaConfig::RefFunction& onPressed) = 0;

    /// A banner that stays until it is hidden.
    virtual void ShowHudMessage(const char16_t*) = 0;
    virtual void HideHudMessage(const char16_t*) = 0;

    /// A line that goes by itself.
    virtual void ShowMessageText(const char16_t*) = 0;

    /// False when there is no box to show it. onClosed may be empty.
    virtual bool ShowMessageBox(const LocString& title, const LocString& text, Buttons,
                                std::function<void()> onClosed) = 0;

    /// Lets the local player vote about a lagging one.
    virtual void AddPlayerToVoteOn(StationId from, StationId lagging) = 0;
    virtual void RefreshLagVotes() = 0; // after votes and complaints, and when a station has left

    /// What the HUD holds; null without an interface.
    virtual UIInterface* GetInterface() = 0;

    using Factory = std::unique_ptr<MatchUI> (*)(GameObj&);

    /// Before the first match is made.
    static void Register(Factory factory);
    static std::unique_ptr<MatchUI> Create(GameObj& match); // never null
};
