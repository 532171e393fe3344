#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "kits/phrase/Localizer.h"
#include "net/core/Listener.h"

class UIFrontEnd;

/// Keeps what the online service tells while the player is in a match, for when he is back in the menus.
class FEAppListener final : Net::LeaderboardListener, Net::AccountListener, Net::ChatListener
{
public:
    ~FEAppListener() override;

    /// From the mod's setup, once: it isn't to be had during a match.
    void FillRaceNames();

    /// Hands the notifications to the online widget, and leads to the login when the account was used
    /// elsewhere.
    void Flush(UIFrontEnd& frontEnd);

private:
    void OnLeaderboardEvent(const Net::LeaderboardEvent& event) override;
    void OnAccountEvent(const Net::AccountEvent& event) override;
    void OnChatEvent(const Net::ChatEvent& event) override;

    std::vector<LocString> mNotifications; // the oldest first
    bool mIsLoggedOutElsewhere = false;
    std::map<std::uint8_t, LocString> mRaceNames; // by the id of the race
};
