#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kits/fault/Fault.h"
#include "net/core/AsyncJob.h"
#include "net/core/Listener.h"
#include "net/features/QuickMatchInterface.h"
#include "net/features/lobby/Matchmaker.h"

namespace Net
{

class AdvertisementInternal;
class MatchInternal;
class MessageInterface;

/// The option "quickmatchpassword" is the password of the games that it hosts and joins.
class QuickMatchInternal : public QuickMatchInterface,
                           public AsyncJob,
                           private MessageListener,
                           private Matchmaker
{
public:
    static constexpr uint32_t Channel = dbChannel("QCKM");

    /// All outlive it.
    QuickMatchInternal(AdvertisementInternal& advertisements, MatchInternal& lobby,
                       MessageInterface& messages);
    ~QuickMatchInternal() override;

    void StartPolling(uint32_t matchType, const std::string& key) override;
    bool IsPolling() override { return mState != State::Stopped; }
    void StopPolling() override;

    bool Step() override;

private:
    enum class State : uint32_t
    {
        Looking,
        Hosting,
        Joining,
        InGame,
        Started,
        Stopped
    };

    /// True while the list can't be had.
    bool GetQuickMatchGames(std::vector<AdvertisementInfo>& games);
    void LookForGame();
    bool MoveToFullerGame();
    void StartWhenAllAreThere();
    void Start();
    void LeaveAbandonedGame(bool isEntered);

    void OnMessageEvent(const MessageEvent& event) override;
    void OnHostComplete(bool succeeded) override;
    void OnJoinComplete(const AdvertisementInfo& game, bool succeeded) override;
    bool OnSwapSlotRequest(const SwapRequest&) override { return false; }
    void OnStartComplete() override {}

    AdvertisementInternal& mAdvertisements;
    MatchInternal& mLobby;
    MessageInterface& mMessages;

    State mState = State::Stopped;
    std::vector<uint64_t> mTriedGames; // that could not be joined
    std::string mKey;
    uint32_t mMatchType = 255;
    bool mIsAbandoned = false; // stopped while a job hosts or joins, which goes on
};

}
