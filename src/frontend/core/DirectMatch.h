#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>

#include "app/FeatureNetwork.h"
#include "match/SessionLink.h"

struct GameInfo;

/// A networked match without a lobby: one machine hosts, the others join at its address or, on the same
/// network, by the match's name; everybody introduces his player, and the host begins when he likes. It is
/// the application's network while it lives.
class DirectMatch final : public FeatureNetwork
{
public:
    struct Player
    {
        std::u16string name;
        std::string race;
        std::uint32_t team = 0;

        bool operator==(const Player&) const = default;
    };

    /// The network manager must outlive it.
    DirectMatch();
    ~DirectMatch() override;

    bool Host(const std::string& name);

    /// "10.0.0.1:6200", or "10.0.0.1" with the usual port
    bool Join(const std::string& address);

    /// Gives up after so many seconds.
    void JoinByName(const std::string& name, int seconds);

    void Update() override;
    bool IsHost() const { return mLink.IsHost(); }
    bool IsConnected() const { return mLink.IsConnected(); }

    /// There is no such match, or its host has gone before it began.
    bool HasFailed() const { return mHasFailed || mLink.HasFailed(); }

    /// Tells the others who plays here.
    void Introduce(const Player& player);

    /// Without this machine.
    int GetClientCount() const;
    bool AreAllReady() const;

    /// The host only: gives the players their slots, in the order in which they came. False: they don't fit.
    bool AssignPlayers(GameInfo& info);

    /// The host only: the match begins with this setup, on all machines.
    bool SendSetup(const GameInfo& info);

    /// What the host has sent, made over for this machine. False as long as there is nothing.
    bool TakeSetup(GameInfo& info);

    Match JoinMatch(GameObj& match) override;
    bool IsLocalNetworkMatch() const override { return true; }

private:
    class Listener;

    void OnIntroduction(StationId sender, ByteReader& in);
    void OnSetup(ByteReader& in);

    SessionLink mLink;
    std::unique_ptr<Listener> mListener;
    std::map<StationId, Player> mPlayers; // who have introduced themselves
    std::unique_ptr<GameInfo> mSetup;     // from the host, until it is taken
    StationId mHost = StationId::None;    // who can begin
    std::int64_t mSearchEnd = INT64_MAX;  // seconds
    bool mHasFailed = false;
};
