#pragma once

#include <vector>

#include "match/lockstep/PeerLink.h"
#include "net/core/AsyncJob.h"
#include "net/core/Listener.h"

namespace Net
{
class MatchInterface;
class MessageInterface;
class NetworkManager;
}

/// The stations of a match that a lobby has set up. It hears of them within the network manager's update.
class LobbyLink : public PeerLink,
                  private Net::MatchListener,
                  private Net::MessageListener,
                  public Net::AsyncJob
{
public:
    /// The manager must outlive the link, and its lobby must be connected. `stations`: all that take part in
    /// the match. Those that have left since are reported with the next update. Messages of other stations
    /// are ignored, and the lobby takes in no more.
    LobbyLink(Net::NetworkManager& network, std::vector<StationId> stations);
    ~LobbyLink() override;

    bool IsConnected() const override;
    bool WasLeftBehind() const override;
    StationId GetLocalStation() const override { return mLocalStation; }
    StationId GetHost() const override { return mHost; }
    std::vector<StationId> GetStations() const override { return mStations; }
    bool SendToAll(uint32_t channel, Payload payload) override;
    bool SendTo(StationId station, uint32_t channel, Payload payload) override;
    void Kick(StationId station, const std::string& reason) override;
    void Disconnect() override;

private:
    bool Step() override;
    void OnMatchEvent(const Net::MatchEvent& event) override;
    void OnMessageEvent(const Net::MessageEvent& event) override;
    void Remove(StationId station, Cause cause);

    Net::MatchInterface& mLobby;
    Net::MessageInterface& mMessages;
    std::vector<StationId> mStations;
    StationId mLocalStation = StationId::None, mHost = StationId::None;
    bool mIsLeaving = false;
};
