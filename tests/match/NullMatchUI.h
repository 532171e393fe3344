/*
 * Takes every call that a match makes to its UI and does nothing, so that matches run in tests
 * without a screen. Only the text of a message box is kept, for tests to read.
 */
#pragma once

#include "match/MatchUI.h"

/// For matches without screens: shows nothing and waits for no key.
class NullMatchUI : public MatchUI
{
public:
    // Replaces whatever maker was registered before; PeerMatch uses this to take its own UI back.
    static void Register()
    {
        MatchUI::Register(
            [](GameObj&) -> std::unique_ptr<MatchUI> { return std::make_unique<NullMatchUI>(); });
    }

    void ShowLoadScreen() override {}
    void SetLoadProgress(float) override {}
    void ShowWaitingForPeers() override {}
    void SetLoaded() override {}
    bool IsWaitingForPlayer() const override { return false; }
    void DismissLoadScreen() override {}
    void Init() override {}
    void Shutdown() override {}
    bool IsReady() const override { return false; }
    void Update(float) override {}
    void OnLocalPlayerChanged(uint32_t) override {}
    void ShowPauseMenu() override {}
    void BlockInput(bool) override {}
    bool IsInputDisabled() const override { return false; }
    void SetTutorialMode(bool) override {}
    void SetTutorialButton(int, bool, const LocString&, const LocString&, const char*,
                           const LuaConfig::RefFunction&) override
    {}
    void ShowHudMessage(const char16_t*) override {}
    void HideHudMessage(const char16_t*) override {}
    void ShowMessageText(const char16_t*) override {}
    // Answers false at once and drops the function it is given, so nothing that hangs on a button
    // ever runs.
    bool ShowMessageBox(const LocString&, const LocString& text, Buttons, std::function<void()>) override
    {
        lastMessage = text.str();
        return false;
    }
    void AddPlayerToVoteOn(StationId, StationId) override {}
    void RefreshLagVotes() override {}
    UIInterface* GetInterface() override { return nullptr; }

    // Static, since the match makes the object itself. It outlasts the match, so clear it before a
    // test that expects no text.
    static inline std::u16string lastMessage; // in a box
};
