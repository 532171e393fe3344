#pragma once

#include <cstdint>
#include <functional>

#include "frontend/setup/MatchStartRecord.h"
#include "kits/fault/Fault.h"
#include "net/core/Listener.h"

/// The messages between the peers of a lobby that start its match: a 32-bit kind, then the kind's data.
struct SetupMessage
{
    static constexpr uint32_t Channel = dbChannel("SMSG");

    enum Kind : uint8_t
    {
        SMT_UpdateCountDown_To_Everyone = 0, // seconds left
        SMT_StartGame_To_Everyone = 1,       // a MatchStartRecord
        SMT_CancelCountDown_To_Host = 2      // the user who asks
    };
};

namespace MatchSetupHelpers
{
/// Takes all peers of a lobby into their match together, at once or after a countdown that the host runs and
/// anybody can stop. Every peer has one while the match is being set up.
class SetupArbitrator final : public Net::MessageListener
{
public:
    static constexpr int32_t NoCountDown = -1;

    using StartCallback = std::function<void(const MatchStartRecord&)>;
    using CountDownCallback = std::function<void(int32_t secondsLeft)>;

    /// onStart is called once at most. Neither callback may delete the arbitrator.
    SetupArbitrator(StartCallback onStart, CountDownCallback onCountDown);
    ~SetupArbitrator() override;

    // Host only.
    void StartCountDown();
    void UpdateCountDown();

    /// Once a frame.
    void Tick();

    /// A client asks the host to, and is no longer ready.
    void CancelCountDown();

    /// The host, or a player whose session is gone and who plays alone.
    void StartNow();

    int32_t GetCountDown() const { return mCountDown; }
    bool IsCountingDown() const { return mCountDown != NoCountDown; }
    bool HasStarted() const { return mHasStarted; }

    void OnMessageEvent(const Net::MessageEvent& event) override;

private:
    friend void MatchSetup(SetupArbitrator& arbitrator);

    void Announce(int32_t secondsLeft);
    void Start(const MatchStartRecord& record);

    StartCallback mOnStart;
    CountDownCallback mOnCountDown;
    int32_t mCountDown = NoCountDown;      // clients only mirror the host's
    int64_t mLastTick = 0, mStartTime = 0; // seconds since 1970
    bool mHasStarted = false;
};

/// Makes the start record, sends it and starts here. Does nothing on a connected client.
void MatchSetup(SetupArbitrator& arbitrator);

/// Spreads the computer players of the application's GameInfo evenly over the stations of the match.
void BuildStartPlayers(std::vector<MatchStartRecord::Station>& stations);
}
