#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "frontend/setup/SetupArbitrator.h"
#include "net/features/AdvertisementInterface.h"

/// Does for a script what browser and lobby do for a player: signs in on this machine's own account, hosts or
/// joins a game of the local network, takes a seat, and starts the match. The other players may be scripts or
/// people. The session goes on when this is deleted.
class ScriptedLobby final : public Net::AdvertisementListener, public Net::MatchListener
{
public:
    enum class State
    {
        SigningIn,
        Searching,
        Connecting,
        InLobby,
        Started, // the application's GameInfo holds the match
        Failed   // no such game, not let in, the host has gone, or a match that can't be played
    };

    // One of these three, once.
    void Host(std::u16string name, std::u16string scenario);
    void JoinByName(std::u16string name, int seconds);
    void JoinByAddress(const std::string& address); // "10.0.0.1:6200", or without the usual port

    /// In every frame.
    void Update();

    State GetState() const { return mState; }
    bool IsHost() const { return !mScenario.empty(); }

    /// The local player is ready as soon as he has a seat in that team, and that army. Team 0 is the first
    /// side.
    void ChooseSeat(const std::string& race, uint8_t team);

    int GetClientCount() const;
    bool AreAllReady() const;

    /// The host only.
    void Start();

    void OnAdvertisementEvent(const Net::AdvertisementEvent& event) override;
    void OnMatchEvent(const Net::MatchEvent& event) override;

private:
    struct Wish
    {
        uint8_t team, army;
    };

    bool SignIn();
    void Connect();
    void SetUpSeatsAndRules() const;
    bool HasWantedSeat() const;
    void Fail(const char* reason);

    State mState = State::SigningIn;
    int mSignInRequests = 0;
    std::u16string mName, mScenario;
    std::string mAddress;
    int64_t mDeadline = INT64_MAX; // of the search, in seconds
    std::optional<Wish> mWish;
    std::unique_ptr<MatchSetupHelpers::SetupArbitrator> mArbitrator; // in the lobby
};
