#pragma once

#include <string>
#include <vector>

#include "gameui/LoadScreenTeams.h"
#include "kits/panel/Widgets.h"
#include "net/core/Listener.h"
#include "net/features/ChatInterface.h"

class GameObj;
struct ScenarioDesc;

/// What the player sees and hears while a match loads: the name of the map, a picture, a tip and the
/// progress; then the button that begins the match.
class GameLoadScreen : private Net::ChatListener
{
public:
    static constexpr const char* ScreenName = "GameLoadScreen";

    /// Loads the screen. Without its file everything but the picture still works.
    explicit GameLoadScreen(GameObj& match);
    ~GameLoadScreen();
    GameLoadScreen(const GameLoadScreen&) = delete;
    GameLoadScreen& operator=(const GameLoadScreen&) = delete;

    void SetProgress(float fraction);
    void SetMessage(const LocString& text);

    /// The others are still loading.
    void SetWaitingForPlayers();

    /// Shows the start button. Networked and scripted matches begin at once.
    void SetLoaded();

    /// Until the player begins; without the screen's file he couldn't.
    bool IsWaiting() const { return mIsWaiting; }

    /// Hands the chat of the match what was whispered to the player during the load.
    void DeliverWhispers();

    /// The music to load by: that of the scenario, when it has one.
    static std::string GetMusic(const ScenarioDesc& scenario);

private:
    void OnActivate(bool isActive);
    bool OnInput(const Plat::InputEvent& event);
    void OnUpdate();
    void OnChatEvent(const Net::ChatEvent& event) override;

    bool IsSinglePlayer() const;
    void ShowScenario();
    void ShowTip();
    void HideProgress();
    void StartMusic();
    void StopMusic();

    GameObj& mMatch;
    UI::Button mStart;
    UI::TextLabel mWaitingForPlayers, mMessage, mLoading, mMissionTitle, mMapName, mTip;
    UI::GenericWidget mMapGroup, mPicture;
    LoadScreenTeams mTeams;
    UI::ProgressBar mProgress;
    std::vector<Net::ChatLine> mPendingWhispers;
    bool mIsWaiting = true;
    bool mIsLoaded = false;
    bool mIsMusicStarted = false;
};
