#pragma once

#include <cstdint>
#include <string>

/// How the last match ended.
struct MatchEnd
{
    enum Reason : uint32_t
    {
        NotStarted = 0,
        InProgress = 1,
        GameOver = 2,
        Aborted = 3,
        ConnectionLost = 4,
        LobbyConnectionLost = 5,
        KickedOut = 6,
        SyncError = 7,
        ConnectionLostWhileLoading = 8,
        LobbyConnectionLostWhileLoading = 9,
        SyncErrorWhileLoading = 10,
        LoadingFailed = 11
    };

    /// What a campaign goes on with in the same world after a victory.
    enum FollowUp : uint32_t
    {
        NoFollowUp = 0,
        NextMission = 1,
        LaterMission = 2
    };

    uint32_t reason = NotStarted;
    std::u16string message; // why it could not go on, for the menus
    bool won = false;
    uint32_t followUp = NoFollowUp;
    int followUpMission = -1;    // index in the campaign
    bool showNextSandmap = true; // the campaign map moves on to the next mission
};
