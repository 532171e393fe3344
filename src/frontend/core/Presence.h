#pragma once

#include <cstdint>
#include <functional>

#include "kits/phrase/Localizer.h"

/// The player's activity as his friends see it. Sends changes to the service at most every ten seconds.
class Presence
{
public:
    enum Status : int32_t
    {
        Unknown = -1,
        Offline = 0,
        Online = 1,
        BrowsingGames = 2,
        InOnlineLobby = 3,
        ReadingNews = 4,
        ReadingStatistics = 5,
        InMenus = 6,
        Chatting = 7,
        PlayingOnline = 8,
        LookingAtMedals = 9,
        LookingAtSavedGames = 10,
        InAutomatch = 11,
        InFullLocalLobby = 12,
        InLocalLobby = 13,
        PlayingCampaign = 14,
        PlayingAutomatch = 15,
        PlayingAlone = 16,
        PlayingLocally = 17
    };

    explicit Presence(std::function<void(Status)> send) : mSend(std::move(send)) {}

    /// Empty for a number that is no status.
    static LocString GetText(int32_t status);

    void Set(Status status) { mStatus = status; }
    void Send();
    void SendIfDue();

private:
    static constexpr int64_t Pause = 10; // seconds

    std::function<void(Status)> mSend;
    Status mStatus = Unknown, mSent = Unknown;
    int64_t mSentAt = 0; // seconds since 1970
};
