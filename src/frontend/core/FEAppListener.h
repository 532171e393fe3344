#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "kits/phrase/Localizer.h"
#include "net/core/Listener.h"

class UIFrontEnd;

/// Keeps the online service's notifications during a match, and shows them in the menus after it.
class FEAppListener final : Net::LeaderboardListener, Net::AccountListener, Net::ChatListener
{
public:
    ~FEAppListener() override;

    /// Reads them from the mod's setup, once: there is none during a match.
    void FillRaceNames();

    /// Passes the notifications on to the online widget, and opens the login screen when the account was used
    /// elsewhere.
    void Flush(UIFrontEnd& frontEnd);

private:
    void OnLeaderboardEvent(const Net::LeaderboardEvent& event) override;
    void OnAccountEvent(const Net::AccountEvent& event) override;
    void OnChatEvent(const Net::ChatEvent& event) override;

    std::vector<LocString> mNotifications; // the oldest first
    bool mIsLoggedOutElsewhere = false;
    std::map<uint8_t, LocString> mRaceNames; // by the id of the race
};
