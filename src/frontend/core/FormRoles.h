#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kits/panel/Widgets.h"
#include "net/core/UserId.h"

// What forms ask of the forms of other folders. A form takes a role by deriving from it, and is found by the
// name of its screen:
//
//     if (auto* lobby = frontEnd.FindForm<GameSetupRole>("OnlineGameSetup"))

/// "OnlineGameSetup", "AutoMatch", "OstraOnlineChat": where the player types what he says, and reads.
class ChatEntryRole
{
public:
    virtual UI::EditText& GetChatEntry() = 0;
    virtual void AddSystemMessage(const LocString& text) = 0;

protected:
    ~ChatEntryRole() = default;
};

/// "OnlineGameSetup".
class GameSetupRole
{
public:
    /// MatchCategory of the game that is about to be hosted.
    virtual void SetMatchCategory(int mode) = 0;

    /// Tells the match of the local player's army and rewards.
    virtual void SendLocalPreferences() = 0;

protected:
    ~GameSetupRole() = default;
};

/// "OnlineSelectGame".
class GameListRole
{
public:
    // Beside the game modes.
    static constexpr int AllGames = 747, AllOperations = 777;

    virtual void SelectGameType(int gameType) = 0;

protected:
    ~GameListRole() = default;
};

/// "AutoMatch".
class AutoMatchRole
{
public:
    enum SetupMode : int
    {
        PlayNow = 0,
        JoinParty = 1, // whose invitation was accepted
        InviteToParty = 2
    };

    virtual void BeginAutomatchSetup(SetupMode mode, const std::vector<UserId>& invitees) = 0;
    virtual void CancelAutoMatching() = 0;
    virtual bool CanChangeSearch() const = 0;
    virtual bool CanInterruptAutomatch() const = 0;

    /// The form shows how its search is going.
    virtual bool IsSearchShown() const = 0;

    /// The type of match for the smallest arranged teams that have room for so many; 1 when there is none.
    virtual int SmallestTeamMatchType(uint32_t teamSize) const = 0;

    virtual void OnCustomizeArmyChanged() = 0;

protected:
    ~AutoMatchRole() = default;
};

/// "OnlineWidget".
class NotificationRole
{
public:
    /// One line. Earlier notifications are shown first.
    virtual void AddNotification(const LocString& text) = 0;
    virtual void OpenFriendsList() = 0;

protected:
    ~NotificationRole() = default;
};

/// "Achievements".
class RewardsRole
{
public:
    virtual void ActivateEarnedRewards() = 0;

    /// Turns to the page of the rewards. Selecting the tab is the caller's business.
    virtual void ShowRewards() = 0;

protected:
    ~RewardsRole() = default;
};

/// "OstraOnlineStatsPopup".
class PlayerStatsRole
{
public:
    virtual void SetPlayer(const std::u16string& name, uint32_t page) = 0;
    virtual uint32_t GetPage() const = 0;

protected:
    ~PlayerStatsRole() = default;
};

/// "TeamStatsPopup".
class TeamStatsRole
{
public:
    virtual void SetTeam(uint64_t teamKey) = 0;

protected:
    ~TeamStatsRole() = default;
};
