#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "kits/pack/DropReason.h"
#include "net/core/StationId.h"

/// This machine's place among the stations of a networked match: who is there, and how to talk to them.
///
/// Messages belong to channels of four letters (see dbChannel); they arrive whole, in order and once. Main
/// thread only.
class PeerLink
{
public:
    using Payload = std::span<const uint8_t>;

    /// Why a station is gone.
    enum class Cause
    {
        ConnectionLost = 1,
        Kicked = 3,
        Left = 4
    };

    /// What it is for the match.
    static DropReason GetReason(Cause cause);

    /// Hears from its construction to its destruction. Listeners may come and go while one is called.
    class Listener
    {
    public:
        explicit Listener(PeerLink& link);
        virtual ~Listener();
        Listener(const Listener&) = delete;
        Listener& operator=(const Listener&) = delete;

        /// Never this machine's own messages.
        virtual void OnPeerMessage(uint32_t channel, StationId sender, Payload payload) = 0;

        /// When it is the local station, the whole session is over.
        virtual void OnStationLeft(StationId station, bool isLocal, Cause cause) = 0;

    protected:
        PeerLink& mLink;
    };

    virtual ~PeerLink() = default;

    virtual bool IsConnected() const = 0;

    /// This machine stood still for so long that the others may have gone on without it, and hasn't heard any
    /// of them since. Only its own clock says so.
    virtual bool WasLeftBehind() const = 0;

    virtual StationId GetLocalStation() const = 0;
    virtual StationId GetHost() const = 0;

    /// Those that are in the session, this one included, lowest first.
    virtual std::vector<StationId> GetStations() const = 0;
    bool HasStation(StationId station) const;

    /// To everybody else. False: it doesn't go out.
    virtual bool SendToAll(uint32_t channel, Payload payload) = 0;
    virtual bool SendTo(StationId station, uint32_t channel, Payload payload) = 0;

    /// On the host: removes the station from the session. Elsewhere it has an effect only when the station is
    /// the host: this machine then treats the host as gone and ignores what it still sends.
    virtual void Kick(StationId station, const std::string& reason) = 0;

    /// Leaves the session.
    virtual void Disconnect() = 0;

protected:
    void TellMessage(uint32_t channel, StationId sender, Payload payload);
    void TellStationLeft(StationId station, bool isLocal, Cause cause);

private:
    template<class F> void Tell(F&& call);

    std::vector<Listener*> mListeners; // null: gone while the list is walked
    int mWalks = 0;
};
